interface Narrowing<Column extends string> {
  eq: (column: Column, value: string) => this
  is: (column: Column, value: null) => this
}

/** The rows of one store, or with null those of head office, which have no store. */
export const inScope = <Query extends Narrowing<'branch_id'>>(
  query: Query,
  branchId: string | null,
): Query => (branchId ? query.eq('branch_id', branchId) : query.is('branch_id', null))

/** The same for what hangs on an employee, read with `employee:hr_employees!inner(...)`: it moves along with him. */
export const ofEmployeesInScope = <Query extends Narrowing<'employee.branch_id'>>(
  query: Query,
  branchId: string | null,
): Query => (branchId ? query.eq('employee.branch_id', branchId) : query.is('employee.branch_id', null))
