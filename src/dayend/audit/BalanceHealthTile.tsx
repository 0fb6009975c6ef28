import { useQuery } from '@tanstack/react-query'
import { useTabLink } from '@/backoffice/navigation/useNavigation'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { PortalScope } from '@/core/portal/portalScope'
import { count } from '@/shared/officeText'
import { Figure } from '@/ui/Figure'
import { Skeleton } from '@/ui/Skeleton'
import { BALANCES, reconcileDailyBalanceRange } from './balances'
import { useKeepsBooks } from './ForBookkeepers'

const BALANCE_HEALTH_REFRESH_MS = 300_000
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

export function BalanceHealthTile() {
  const { context } = usePortalContext()
  const audit = useTabLink()('balance-audit')
  const keepsBooks = useKeepsBooks()
  const { data, isError } = useQuery({
    queryKey: [BALANCES, context, 'health'],
    queryFn: () => readBalanceHealth(context),
    refetchInterval: BALANCE_HEALTH_REFRESH_MS,
    refetchOnWindowFocus: 'always',
    enabled: keepsBooks === true,
  })
  if (keepsBooks === false) return null
  const tile = { label: 'Balance Health', to: audit }
  // What was found before says nothing of today.
  if (isError) return <Figure {...tile} value="—" note="Could not check" />
  if (!data)
    return <Figure {...tile} value={<Skeleton className="my-1 h-6 w-16 sm:h-8" />} note="Checking…" />
  if (data.days === 0) return <Figure {...tile} value="✓" note="Last 7 days clean" />
  const where = data.branches > 1 ? ` · ${count(data.branches)} branches` : ''
  return (
    <Figure
      {...tile}
      value={<span className="text-destructive">{count(data.days)}</span>}
      note={`${data.days === 1 ? 'day doesn’t' : 'days don’t'} balance${where}`}
    />
  )
}
