interface Narrowing {
  eq: (column: 'branch_id', value: string) => this
  is: (column: 'branch_id', value: null) => this
}

/** The rows of one store, or with null those of head office, which have no store. */
export const inScope = <Query extends Narrowing>(query: Query, branchId: string | null): Query =>
  branchId ? query.eq('branch_id', branchId) : query.is('branch_id', null)
