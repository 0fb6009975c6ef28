/*
 * Reads the branches, franchisees and terminals the portal dialog offers, and holds the rules for
 * searching, grouping and naming them. The reads go page by page until complete and return plain
 * rows; the other functions work on those rows without touching the backend.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

export interface Named {
  id: string
  name: string
}

export interface BranchChoice extends Named {
  code: string
  /** Who runs it, where that isn't the company itself. */
  franchisee_id: string | null
  franchisees: Named | null
  customers: Named
}

/** Of one company, or of all: then for a search by name. */
export const readBranches = (tenantId?: string): Promise<BranchChoice[]> =>
  readAllPages((from, to) => {
    // Names can repeat, so the id settles the order; without it a row could be skipped or doubled
    // between pages. The inner join leaves out branches whose company can't be read.
    const branches = backendClient
      .from('branches')
      .select('id, name, code, franchisee_id, franchisees(id, name), customers!inner(id, name)')
      .eq('is_active', true)
      .order('name')
      .order('id')
      .range(from, to)
    // Into a demonstration leads the company that trains there.
    return tenantId ? branches.eq('customer_id', tenantId) : branches.eq('is_demo', false)
  })

export const readFranchisees = (tenantId: string): Promise<Named[]> =>
  readAllPages((from, to) =>
    backendClient
      .from('franchisees')
      .select('id, name')
      .eq('customer_id', tenantId)
      .eq('is_active', true)
      .order('name')
      .order('id')
      .range(from, to),
  )

/**
 * Not filtered by activity, so switched-off terminals are listed too and show as disabled.
 */
export const readTerminals = (branchId: string) =>
  readAllPages((from, to) =>
    backendClient
      .from('terminals')
      .select('id, terminal_code, is_active, last_activity')
      .eq('branch_id', branchId)
      .order('terminal_code')
      .order('id')
      .range(from, to),
  )

export type TerminalChoice = Awaited<ReturnType<typeof readTerminals>>[number]

export const fullName = ({ name, customers }: BranchChoice): string => `${customers.name}\\${name}`

/**
 * Matches anywhere in "company\branch", whatever the case; an empty search matches every branch.
 */
export function searchBranches(branches: readonly BranchChoice[], search: string): BranchChoice[] {
  const wanted = search.toLowerCase()
  return branches.filter((branch) => fullName(branch).toLowerCase().includes(wanted))
}

export interface BranchGroup extends Named {
  branches: BranchChoice[]
}

/** The company's own stores, and those of each franchisee, also of one who has none yet. */
export function groupBranches(branches: readonly BranchChoice[], franchisees: readonly Named[]) {
  // A map keeps the order of insertion: the given franchisees come first, in their order, then
  // owners known only from a branch.
  const groups = new Map<string, BranchGroup>(
    franchisees.map(({ id, name }) => [id, { id, name, branches: [] }]),
  )
  const corporate: BranchChoice[] = []
  for (const branch of branches) {
    const { franchisee_id: id, franchisees: owner } = branch
    if (!id) {
      corporate.push(branch)
      continue
    }
    // An owner missing from the list, such as an inactive one, gets a group named from the branch
    // row.
    const group = groups.get(id) ?? { id, name: owner?.name ?? 'Unknown', branches: [] }
    group.branches.push(branch)
    groups.set(id, group)
  }
  return { corporate, groups: [...groups.values()] }
}

export function terminalTitle(code: string): string {
  // Only digits after "-T" at the very end count: "CPT-T12" gives "Terminal 12", while
  // "CPT-T12-OLD" stays as it is.
  const number = /-T(\d+)$/.exec(code)?.[1]
  return number ? `Terminal ${number}` : code
}

/** Tills report every minute: two that are missing in a row mean something. */
const ONLINE_MS = 120_000

export function terminalState(
  { is_active, last_activity }: Pick<TerminalChoice, 'is_active' | 'last_activity'>,
  now = Date.now(),
): 'Online' | 'Idle' | 'Disabled' {
  if (!is_active) return 'Disabled'
  // A terminal that never reported is idle, and so is one whose time can't be parsed, because the
  // comparison is then false.
  return last_activity && now - Date.parse(last_activity) < ONLINE_MS ? 'Online' : 'Idle'
}
