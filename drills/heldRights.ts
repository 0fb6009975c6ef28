/** A row as the database holds it. */
export type Row = Record<string, unknown>

/** What was written, by whichever road. */
export interface Change {
  table: string
  was: Row | null
  is: Row | null
}

/** Nobody makes somebody into more than he is himself. */
const RANKS = ['customer_admin', 'franchisee_admin', 'regional_manager', 'branch_manager']
const rankOf = (role: unknown) => RANKS.indexOf(String(role)) + 1 || RANKS.length + 1

/**
 * Who holds what, kept beside the database from what was written there: whether the backend judges rights well can't be
 * found out by asking it.
 */
export function heldRights() {
  const rows = new Map<unknown, Row & { table: string }>()
  const of = (person: string, table: string) =>
    [...rows.values()].filter((row) => row.table === table && row.user_id === person)
  const roleOf = (person: string) => of(person, 'user_roles')[0]?.role
  /** What names no branch holds for all of the company. */
  const reaches = (row: Row, { customer_id, branch_id = null }: Row) =>
    (row.customer_id === customer_id || row.customer_id === null) &&
    (row.branch_id === branch_id || row.branch_id === null)

  const worksAt = (person: string, place: Row) =>
    of(person, 'user_assignments').some((row) => reaches(row, place))
  const isManager = (person: string) => rankOf(roleOf(person)) <= RANKS.length
  const holds = (person: string, permission: unknown, place: Row) =>
    worksAt(person, place) &&
    (rankOf(roleOf(person)) <= 2 ||
      of(person, 'user_permissions').some((row) => row.permission === permission && reaches(row, place)))

  return {
    note({ table, was, is }: Change): void {
      if (!/^user_(roles|assignments|permissions)$/.test(table)) return
      if (was) rows.delete(was.id)
      if (is) rows.set(is.id, { ...is, table })
    },
    isManager,
    /** Whether somebody may give, or take, what this row says. */
    mayGive(person: string, { table, was, is }: Change): boolean {
      return [was, is].every((row) => {
        if (!row) return true
        if (table === 'user_permissions') return holds(person, row.permission, row)
        if (table === 'user_assignments') return holds(person, 'manage_users', row)
        const mine = rankOf(roleOf(person))
        return mine < rankOf(row.role) || mine === 1
      })
    },
  }
}

export type HeldRights = ReturnType<typeof heldRights>
