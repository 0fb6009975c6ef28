import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { type PeriodPresetKey, periodPresetRange } from '@/reports/output/periodPresets'
import { ReportActions } from '@/reports/output/ReportActions'
import { counted } from '@/shared/counted'
import { count, day, money } from '@/shared/officeText'
import { Figure, FigureRow } from '@/ui/Figure'
import { PageHeader } from '@/ui/PageHeader'
import { Select } from '@/ui/Select'
import { State } from '@/ui/State'
import { TabbedSections } from '@/ui/TabbedSections'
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

const PERIODS = [
  { value: 'last-7', label: 'Last 7 days' },
  { value: 'last-30', label: 'Last 30 days' },
  { value: 'last-90', label: 'Last 90 days' },
] as const satisfies { value: PeriodPresetKey; label: string }[]

export default function WaiterPerformancePage() {
  const { tenantId: customerId = '', branchId = '' } = usePortalContext().context
  if (!branchId) return <p>Select a branch to view waiter performance</p>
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
  return (
    <div id={CONTAINER} className="grid grid-cols-1 gap-6">
      <PageHeader
        title={TITLE}
        state={
          alerts.data
            ? alerts.data.length > 0 && <State needs="now">{counted(alerts.data.length, 'Alert')}</State>
            : alerts.isError && <State needs="soon">Alerts not loaded</State>
        }
        actions={
          <>
            <ReportActions compact printContainerId={CONTAINER} reportTitle={TITLE} />
            <div data-printed={`Period: ${day(scope.from)} to ${day(scope.to)}`}>
              <Select
                aria-label="Period"
                className="w-36"
                options={PERIODS}
                value={period}
                onValueChange={setPeriod}
              />
            </div>
          </>
        }
      />
      <FigureRow>
        <Figure
          label="Total Sales"
          value={sold(money(totals.sales))}
          note={sold(`By ${count(performance.data?.length)} people`)}
        />
        <Figure
          label="Total Orders"
          value={sold(count(totals.orders))}
          note={sold(`${count(totals.tables)} at tables`)}
        />
        <Figure label="Avg Bill" value={sold(money(totals.averageBill))} note="For each order" />
        <Figure
          label="Tips Earned"
          value={tips.data ? money(totals.tips) : '—'}
          note={tips.data ? `${money(totals.cashTips)} of it in cash` : '—'}
        />
      </FigureRow>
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
