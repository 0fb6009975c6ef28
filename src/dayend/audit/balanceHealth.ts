import { backendClient } from '@/core/backendClient'
import type { PortalScope } from '@/core/portal/portalScope'
import { reconcileDailyBalanceRange } from './balances'

/** A company's owner may have hundreds; each is a request of its own. */
const MOST_BRANCHES = 25

async function branchesIn({ type, branchId, tenantId, franchiseeId }: PortalScope): Promise<string[]> {
  if (type === 'branch' && branchId) return [branchId]
  let query = backendClient.from('branches').select('id').order('name').limit(MOST_BRANCHES)
  if (type === 'customer' && tenantId) query = query.eq('customer_id', tenantId)
  if (type === 'franchisee' && franchiseeId) query = query.eq('franchisee_id', franchiseeId)
  const { data } = await query.throwOnError()
  return data.map(({ id }) => id)
}

/** How many of the last seven days don't balance, in how many branches. One that can't be read fails the whole answer. */
export async function readBalanceHealth(scope: PortalScope): Promise<{ days: number; branches: number }> {
  const ranges = await Promise.all(
    (await branchesIn(scope)).map((branchId) => reconcileDailyBalanceRange(branchId, 7)),
  )
  const atFault = ranges.map((rows) => rows.filter(({ overall_ok }) => !overall_ok).length)
  return {
    days: atFault.reduce((sum, days) => sum + days, 0),
    branches: atFault.filter((days) => days > 0).length,
  }
}
