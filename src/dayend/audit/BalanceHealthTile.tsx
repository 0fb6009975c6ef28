import { useQuery } from '@tanstack/react-query'
import { useTabLink } from '@/backoffice/navigation/useNavigation'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { count } from '@/shared/officeText'
import { Figure } from '@/ui/Figure'
import { Skeleton } from '@/ui/Skeleton'
import { readBalanceHealth } from './balanceHealth'
import { BALANCES } from './balances'
import { useKeepsBooks } from './ForBookkeepers'

const BALANCE_HEALTH_REFRESH_MS = 300_000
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
