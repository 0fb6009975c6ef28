import { useQuery } from '@tanstack/react-query'
import { Coins, Sparkles, TrendingUp, Users } from 'lucide-react'
import { useLocation, useNavigate } from 'react-router'
import { ReportChart } from '@/frame/output/ReportChart'
import { usePaperFigures } from '@/frame/output/usePaperFigures'
import { count, day, money } from '@/shared/officeText'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useAddress } from '@/ui/useAddress'
import { BREAKDOWNS, type Breakdown, revenueSnapshots, trendOf } from './revenue'
import { SubscriptionBreakdown } from './SubscriptionBreakdown'

/** Stands in the address while the clients behind a figure are looked at. */
const OPENED = 'breakdown'

export function RevenueOverview() {
  const [params, change] = useAddress()
  const { key } = useLocation()
  const navigate = useNavigate()
  const { data: snapshots, error, refetch } = useQuery(revenueSnapshots)
  const [previous, current] = [snapshots?.at(-2), snapshots?.at(-1)]
  const figures = [
    {
      breakdown: 'mrr',
      label: 'MRR',
      icon: Coins,
      color: 'success',
      value: money(current?.mrr ?? 0),
      trend: trendOf(current?.mrr, previous?.mrr),
      hint: 'Click to view breakdown',
    },
    {
      breakdown: 'arr',
      label: 'ARR',
      icon: TrendingUp,
      color: 'success',
      value: money(current?.arr ?? 0),
      trend: trendOf(current?.arr, previous?.arr),
      hint: 'Click to view breakdown',
    },
    {
      breakdown: 'active',
      label: 'Active Subscriptions',
      icon: Users,
      color: 'primary',
      value: count(current?.active_subscriptions ?? 0),
      trend: null,
      hint: 'Click to view details',
    },
    {
      breakdown: 'trials',
      label: 'Trials',
      icon: Sparkles,
      color: 'info',
      value: count(current?.trial_count ?? 0),
      trend: null,
      hint: 'Click to view details',
    },
  ] as const
  const paper = usePaperFigures(
    'revenue-figures',
    figures.map(({ trend, ...figure }) => ({ ...figure, note: trend ?? '' })),
  )
  if (error && !snapshots) return <LoadError what="The revenue" error={error} onRetry={refetch} />
  if (!snapshots) return <Skeleton className="h-96" />

  const opened = params.get(OPENED)
  // Closing and Back are the same step, unless the address was opened with the dialog in it.
  const close = () => (key === 'default' ? change((next) => next.delete(OPENED)) : void navigate(-1))
  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="grid gap-2">
        <div data-report-table-id={paper}>
          <StatRow>
            {figures.map(({ breakdown, trend, hint, ...figure }) => (
              <StatCard
                key={breakdown}
                {...figure}
                sub={trend ?? hint}
                to={`?${new URLSearchParams([...params, [OPENED, breakdown]])}`}
              />
            ))}
          </StatRow>
        </div>
        <p className="text-muted-foreground text-xs">
          {current
            ? `As counted on ${day(current.snapshot_date)}, without VAT.`
            : 'Nothing was counted yet. The clients behind each figure are there all the same.'}
        </p>
      </div>
      {snapshots.length > 1 && (
        <Section title="MRR Trend">
          <ReportChart
            type="area"
            data={snapshots.map(({ snapshot_date, mrr }) => ({ day: day(snapshot_date), mrr }))}
            xKey="day"
            series={[{ key: 'mrr', label: 'MRR' }]}
            currency
            height={300}
          />
        </Section>
      )}
      {opened && opened in BREAKDOWNS && (
        <SubscriptionBreakdown
          breakdown={opened as Breakdown}
          total={(opened === 'arr' ? current?.arr : current?.mrr) ?? 0}
          countedOn={current?.snapshot_date}
          onClose={close}
        />
      )}
    </div>
  )
}
