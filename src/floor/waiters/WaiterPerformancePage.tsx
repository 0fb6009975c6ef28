import { useQuery } from '@tanstack/react-query'
import { Activity } from 'lucide-react'
import { useEffect, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { ReportExportRegistry } from '@/frame/output/exportRegistry'
import { generationTime } from '@/frame/output/paperLook'
import { type PeriodPresetKey, periodPresetRange } from '@/frame/output/periodPresets'
import { ReportActions } from '@/frame/output/ReportActions'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { counted } from '@/shared/counted'
import { count, day, money } from '@/shared/officeText'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FraudAlerts } from './FraudAlerts'
import { Leaderboard } from './Leaderboard'
import { TipsBreakdown } from './TipsBreakdown'
import {
  loadFraudAlerts,
  loadWaiterPerformance,
  loadWaiterTipsSummary,
  totalsOf,
  type WaiterScope,
} from './waiterPerformance'

const TITLE = 'Waiter Performance'
const CONTAINER = 'report-waiter-performance'
const FIGURES = `${CONTAINER}-figures`

const PERIODS = [
  { value: 'last-7', label: 'Last 7 days' },
  { value: 'last-30', label: 'Last 30 days' },
  { value: 'last-90', label: 'Last 90 days' },
] as const satisfies { value: PeriodPresetKey; label: string }[]

export default function WaiterPerformancePage() {
  const { tenantId: customerId = '', branchId = '' } = usePortalContext().context
  // The backend hides alerts from all others, and no alert would be good news.
  const { mayManage, isAsking } = useMayManage('view_analytics', customerId)
  if (!branchId) return <EmptyState title="Select a branch to view waiter performance" />
  if (isAsking) return <PageSkeleton />
  if (!mayManage) {
    return (
      <NoticeCard
        icon={Activity}
        title="You have no right to this page"
        text="Ask your administrator, who can give it to you."
      />
    )
  }
  return <PerformanceOfBranch customerId={customerId} branchId={branchId} />
}

/** What the waiters of a branch have sold, which tips they got, and what somebody should look into. */
function PerformanceOfBranch(place: Pick<WaiterScope, 'customerId' | 'branchId'>) {
  const [period, setPeriod] = useState<(typeof PERIODS)[number]['value']>('last-30')
  const scope = { ...place, ...periodPresetRange(period) }
  const performance = useQuery({
    queryKey: ['waiter-performance', scope],
    queryFn: () => loadWaiterPerformance(scope),
  })
  const tips = useQuery({ queryKey: ['waiter_tips', scope], queryFn: () => loadWaiterTipsSummary(scope) })
  const alerts = useQuery({
    queryKey: ['waiter_fraud_alerts', place.branchId],
    queryFn: () => loadFraudAlerts(place.branchId),
  })
  const totals = totalsOf(performance.data ?? [], tips.data ?? [])
  // A figure that isn't known is no nought.
  const sold = (value: string) => (performance.data ? value : '—')
  const figures = [
    ['Total Sales', sold(money(totals.sales)), sold(`By ${count(performance.data?.length)} people`)],
    ['Total Orders', sold(count(totals.orders)), sold(`${count(totals.tables)} at tables`)],
    ['Avg Bill', sold(money(totals.averageBill)), 'For each order'],
    ['Tips Earned', money(tips.data && totals.tips), `${money(tips.data && totals.cashTips)} of it in cash`],
  ] as const
  usePaper(figures)
  return (
    <div id={CONTAINER} className="grid grid-cols-1 gap-4">
      <PageHeader
        title={TITLE}
        state={
          alerts.data
            ? alerts.data.length > 0 && <State needs="now">{counted(alerts.data.length, 'Alert')}</State>
            : alerts.isError && <State needs="soon">Alerts not loaded</State>
        }
        actions={
          <>
            <div data-printed={`Period: ${day(scope.from)} to ${day(scope.to)}`}>
              <Select
                aria-label="Period"
                className="w-40"
                options={PERIODS}
                value={period}
                onValueChange={setPeriod}
              />
            </div>
            <ReportActions compact printContainerId={CONTAINER} reportTitle={TITLE} />
          </>
        }
      />
      <div data-report-table-id={FIGURES}>
        <StatRow>
          {figures.map(([label, value, note]) => (
            <StatCard key={label} label={label} value={value} sub={note} />
          ))}
        </StatRow>
      </div>
      <TabbedSections
        tabs={[
          { value: 'leaderboard', label: 'Leaderboard', content: <Leaderboard found={performance} /> },
          { value: 'tips', label: 'Tips', content: <TipsBreakdown found={tips} /> },
          { value: 'alerts', label: 'Fraud Alerts', content: <FraudAlerts found={alerts} /> },
        ]}
      />
    </div>
  )
}

/** The head of the paper, and the figures as its first table. */
function usePaper(figures: readonly (readonly [label: string, value: string, note: string])[]) {
  const { tenantName, branchName } = usePortalContext().context
  const summary = JSON.stringify(figures.map(([label, value]) => ({ label, value })))
  useEffect(() => {
    ReportExportRegistry.setMeta(CONTAINER, {
      title: TITLE,
      organisation: tenantName,
      branch: branchName,
      generatedAt: generationTime(),
    })
    ReportExportRegistry.setTable(FIGURES, {
      columns: [
        { key: 'label', label: 'Summary' },
        { key: 'value', label: '', align: 'right' },
      ],
      rows: JSON.parse(summary),
    })
    return () => ReportExportRegistry.removeTable(FIGURES)
  }, [tenantName, branchName, summary])
}
