import { backendClient } from '@/core/backendClient'
import { callTerminal } from '@/core/callTerminal'
import type { PartialPlace } from '@/core/place'
import { readAllPages } from '@/core/readPages'

/** A connection takes only so many channels. */
const AT_ONCE = 20

/**
 * Has the tills where somebody works read at once who may sign in there, for the time without a line. Beside the save
 * that it follows: a till that doesn't hear it reads the same within minutes.
 */
export async function tellTills({ tenantId, branchId }: PartialPlace): Promise<void> {
  if (!tenantId) return
  try {
    const terminals = await readAllPages((from, to) => {
      const active = backendClient
        .from('terminals')
        .select('id, branches!inner (customer_id)')
        .eq('branches.customer_id', tenantId)
        .eq('kind', 'pos')
        .eq('is_active', true)
        .order('id')
        .range(from, to)
      return branchId ? active.eq('branch_id', branchId) : active
    })
    for (let start = 0; start < terminals.length; start += AT_ONCE) {
      const some = terminals.slice(start, start + AT_ONCE)
      await Promise.allSettled(some.map(({ id }) => callTerminal(id, 'sync-now')))
    }
  } catch (error) {
    console.warn('[people] tills not told:', error)
  }
}
