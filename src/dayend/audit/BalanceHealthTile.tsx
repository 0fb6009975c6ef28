import { useQuery } from '@tanstack/react-query'
import { Scale } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useTabLink } from '@/frame/navigation/useNavigation'
import { count } from '@/shared/officeText'
import { StatCard } from '@/ui/figures/StatCard'
import { Skeleton } from '@/ui/page/Skeleton'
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
  const tile = { label: 'Balance Health', to: audit, icon: Scale } as const
  // What was found before says nothing of today.
  if (isError) return <StatCard {...tile} value="—" sub="Could not check" />
  if (!data)
    return <StatCard {...tile} value={<Skeleton className="my-1 h-6 w-16 sm:h-8" />} sub="Checking…" />
  if (data.days === 0) return <StatCard {...tile} color="success" value="✓" sub="Last 7 days clean" />
  const where = data.branches > 1 ? ` · ${count(data.branches)} branches` : ''
  return (
    <StatCard
      {...tile}
      color="destructive"
      value="✗"
      sub={`${count(data.days)} ${data.days === 1 ? 'day' : 'days'}${where}`}
    />
  )
}
