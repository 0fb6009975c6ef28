import { useQuery } from '@tanstack/react-query'
import { Link, useNavigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useCanOpen } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { counted } from '@/shared/counted'
import { count, money } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { DeviceJournal } from '@/terminal/localJournal/DeviceJournal'
import { Button } from '@/ui/Button'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { Alert } from '@/ui/page/Alert'
import { DidYouKnowTip } from '@/ui/page/DidYouKnowTip'
import { PageHeader } from '@/ui/page/PageHeader'
import { Section } from '@/ui/page/Section'
import { outstandingOf } from '../wizard/dayEndFigures'
import { type BranchToday, readBranchToday } from './branchToday'
import { CashRegisterSession } from './CashRegisterSession'
import { DayEndDashboard } from './DayEndDashboard'
import { dayLabel } from './dayEnds'
import { LateSalesList } from './LateSalesList'
import { ProcedureGuide } from './ProcedureGuide'

/** A table that is paid at the till is gone from here soon after. */
const REFRESH_MS = 30_000

const WIZARD = tabPath('day-end')

/** The page on which a branch's day ends: what is closed, what is missing or late, and the way to close today. */
export default function CashUpHub() {
  const { branchId, tenantId } = usePortalContext().context
  const navigate = useNavigate()
  const hasWizard = useCanOpen()(WIZARD)
  const today = useQuery({
    queryKey: ['sales', 'today', branchId],
    queryFn: () => readBranchToday(branchId!),
    enabled: Boolean(branchId),
    refetchInterval: REFRESH_MS,
  })
  if (!branchId) return null
  const outstanding = today.data ? listOutstanding(today.data) : []
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Cash Up & Day-End"
        subtitle="Manage your cash register session and run the day-end close procedure"
      />
      <DidYouKnowTip storageId="cashup-hub-two-event-model">
        <b>Terminal shift-close vs branch day-end</b> — every terminal (Android, Windows, kiosk) closes its
        OWN shift with a Z-read; the branch day-end is a separate, once-per-day event that posts to the
        general ledger and can only run online. The Windows build can sit offline for days and still close
        shifts locally — they replay safely when the connection returns.
      </DidYouKnowTip>
      {today.data?.is_manager && <LateSalesList branchId={branchId} />}
      <DayEndDashboard
        branchId={branchId}
        tenantId={tenantId}
        onRun={hasWizard ? (_, date) => navigate(`${WIZARD}&date=${date}`) : undefined}
      />
      {today.error && (
        <Alert
          variant="warning"
          title="What is still open today could not be read"
          actions={
            <Button variant="outline" size="sm" onClick={() => today.refetch()}>
              Try again
            </Button>
          }
        />
      )}
      {outstanding.length > 0 && (
        <Alert variant="warning" title="Outstanding items must be closed before day-end">
          {outstanding.map(({ number, name }) => counted(number, name)).join(', ')}
        </Alert>
      )}
      {today.data && <Takings today={today.data} />}
      {today.data && <Uncounted today={today.data} />}
      {today.data && <DeliveryPlatforms platforms={today.data.platforms} />}
      <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
        <CashRegisterSession branchId={branchId} />
        <WizardEntry outstanding={outstanding} to={hasWizard ? WIZARD : undefined} />
      </div>
      <Section title="Close Shift Only" note="Does not close the trading day">
        <p className="mb-3 max-w-prose">
          Counts the drawer, closes <b>your terminal shift</b>, and logs you out — without running the full
          Day-End or locking the trading day. Use this when handing the terminal over or ending your shift
          mid-day.
        </p>
        <Button variant="outline" asChild>
          <Link to="/pos?action=close-shift">Go to Terminal & Close Shift</Link>
        </Button>
      </Section>
      <DeviceJournal />
      <ProcedureGuide />
    </div>
  )
}

interface Outstanding {
  number: number
  name: string
  /** As the wizard's entry calls it. */
  wizardName: string
}

function listOutstanding(today: BranchToday): Outstanding[] {
  const { tabs, tables, held } = outstandingOf(today) ?? { tabs: 0, tables: 0, held: 0 }
  return [
    { number: tabs, name: 'open tab', wizardName: 'unpaid sale' },
    { number: tables, name: 'occupied table', wizardName: 'occupied table' },
    { number: held, name: 'held order', wizardName: 'held order' },
  ].filter(({ number }) => number > 0)
}

function Takings({ today }: { today: BranchToday }) {
  const { count: number, total, cash, card } = today.sales ?? { count: 0, total: 0, cash: 0, card: 0 }
  const share = (part: number) =>
    total > 0 ? `${Math.round((part / total) * 100)}% of sales` : 'No sales yet'
  return (
    <StatRow>
      <StatCard
        label="Transactions"
        value={count(number)}
        sub={`${dayLabel(today.trading_date)}, refunds apart`}
      />
      <StatCard
        label="Total Sales"
        value={money(total)}
        sub={number > 0 ? `${money(total / number)} each` : 'No sales yet'}
      />
      <StatCard label="Cash" value={money(cash)} sub={share(cash)} />
      <StatCard label="Card" value={money(card)} sub={share(card)} />
    </StatRow>
  )
}

/** Why the closed day has another total than the figures above. */
function Uncounted({ today }: { today: BranchToday }) {
  return today.uncounted?.map(({ is_late, number, total, since, order_number }) => {
    const first = `${order_number ? `Order ${order_number}` : 'A sale'} of ${sastTimeString(since)}`
    const sales = number === 1 ? first : `${counted(number, 'sale')}, the first one ${first.toLowerCase()},`
    const it = number === 1 ? 'it' : 'them'
    return (
      <Alert
        key={String(is_late)}
        variant={is_late ? 'warning' : 'info'}
        title={`${money(total)} of Total Sales is not in the closed day`}
      >
        {sales} {number === 1 ? 'was' : 'were'}{' '}
        {is_late
          ? `sent by a till only after the day was closed. ${today.is_manager ? 'Decide' : 'A manager decides'} under Late-Arriving Sales what becomes of ${it}.`
          : `rung up after the day was closed. You need not do anything: the next day-end counts ${it}.`}
      </Alert>
    )
  })
}

const PLATFORMS = [
  { key: 'uber_eats', name: 'Uber Eats' },
  { key: 'mr_d', name: 'Mr D Food' },
]

function DeliveryPlatforms({ platforms }: Pick<BranchToday, 'platforms'>) {
  if (!PLATFORMS.some(({ key }) => platforms[key])) return null
  return (
    <Section title="Delivery Platforms — Today" note="Settled by platform, not in drawer">
      <dl className="grid gap-x-12 gap-y-3 border-t pt-2 sm:grid-cols-2">
        {PLATFORMS.map(({ key, name }) => {
          const { orders, gross, commission } = platforms[key] ?? { orders: 0, gross: 0, commission: 0 }
          return (
            <div key={key}>
              <dt className="font-medium">
                {name} <span className="font-normal text-muted-foreground">{counted(orders, 'order')}</span>
              </dt>
              <dd className="tabular-nums">
                Gross {money(gross)} · Commission {money(-commission)} · Net Payout{' '}
                {money(gross - commission)}
              </dd>
            </div>
          )
        })}
      </dl>
      <p className="mt-2 text-muted-foreground text-xs">
        These orders are <b>not</b> in the cash drawer — platforms pay net (gross − commission) by EFT. Use
        the <b>Delivery Platform Reconciliation</b> report to match each platform's statement.
      </p>
    </Section>
  )
}

const STEPS = [
  ['Confirm Trading Date', 'Set the date for this cash-up'],
  ['Count Money', 'Count every denomination in the drawer'],
  ['Cash Up Reconciliation', 'Compare counted vs expected cash'],
  ['Daily Sales Report', 'Review and print the A4 cash-up slip'],
  ['Clock Out Staff', 'End all active attendance records'],
  ['Close Day', 'Lock the trading day and reset the drawer'],
]

function WizardEntry({ outstanding, to }: { outstanding: readonly Outstanding[]; to: string | undefined }) {
  const isBlocked = outstanding.length > 0
  return (
    <Section title="Day-End Close Wizard">
      <p>
        The Day-End wizard guides you through the complete close-of-day reconciliation process in 6 steps.
      </p>
      <ol className="my-3 divide-y divide-hairline border-y">
        {STEPS.map(([name, description], place) => (
          <li key={name} className="flex gap-3 py-1.5">
            <span className="w-4 text-right text-muted-foreground tabular-nums">{place + 1}</span>
            <span>
              {name} <span className="text-muted-foreground">— {description}</span>
            </span>
          </li>
        ))}
      </ol>
      {isBlocked && (
        <p className="mb-3">
          Outstanding items must be resolved:{' '}
          <b>{outstanding.map(({ number, wizardName }) => counted(number, wizardName)).join(', ')}</b>. Go to
          the POS terminal to complete or void these orders before closing the day.
        </p>
      )}
      {isBlocked || !to ? (
        <Button disabled className="w-full">
          {isBlocked ? 'Close all tabs & tables first' : 'Start Day-End Wizard'}
        </Button>
      ) : (
        <Button asChild className="w-full">
          <Link to={to}>Start Day-End Wizard</Link>
        </Button>
      )}
    </Section>
  )
}
