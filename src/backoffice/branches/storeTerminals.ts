import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'

/** The stores of a company, or one of them, with their terminals. */
export const readStores = (tenantId: string, branchId?: string) =>
  readAllPages((from, to) => {
    const stores = backendClient
      .from('branches')
      .select(
        `id, name, code, is_active, is_demo, customer_id,
         terminals(id, branch_id, terminal_code, is_active, last_activity, username, kind)`,
      )
      .eq('customer_id', tenantId)
      .order('name')
      .order('id')
      .order('terminal_code', { referencedTable: 'terminals' })
      .range(from, to)
    return branchId ? stores.eq('id', branchId) : stores
  })

export type Store = Awaited<ReturnType<typeof readStores>>[number]
export type StoreTerminal = Store['terminals'][number]

/** A till reports every minute; over a mobile line a few of these get lost, and the store is not to be called for that. */
const ONLINE_MS = 300_000

export const isTerminalOnline = (lastActivity: string | null, now = Date.now()): boolean =>
  lastActivity !== null && now - Date.parse(lastActivity) < ONLINE_MS

export const stateOf = ({ is_active, last_activity }: StoreTerminal): 'Online' | 'Idle' | 'Disabled' => {
  if (!is_active) return 'Disabled'
  return isTerminalOnline(last_activity) ? 'Online' : 'Idle'
}
