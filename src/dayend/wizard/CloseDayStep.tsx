import { money } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import { Facts } from '@/ui/Facts'
import { Section } from '@/ui/Section'
import type { DayEndState } from '../closeDay'
import {
  type DayTotals,
  difference,
  isNoteworthy,
  isOff,
  lacksCardTotal,
  missingVouchers,
} from './dayEndFigures'
import { longDay } from './dayNames'
import { StepFoot } from './StepFoot'
import { leftOutTills, openTills, openTillsText, TillsOfDay } from './TillsOfDay'

interface CloseDayStepProps {
  branchId: string
  tenantId: string | null
  state: DayEndState
  totals: DayTotals
  /** Why the figures on the screen can't be closed on. */
  obstacle: string | null
  isClosing: boolean
  onRefresh: () => unknown
  onBack: () => void
  onClose: () => void
}

export function CloseDayStep(props: CloseDayStepProps) {
  const { branchId, tenantId, state, totals, obstacle, isClosing, onRefresh, onBack, onClose } = props
  const { sales, cash } = state.figures
  const open = openTills(state).length
  const leftOut = leftOutTills(state).length
  const reason =
    obstacle ??
    (open > 0 ? openTillsText(open) : null) ??
    (lacksCardTotal(totals) ? 'Enter the card machine total before closing the day: see Cash Up.' : null)
  const total = totals.variance + totals.cardVariance + totals.voucherVariance
  const vouchers = missingVouchers(state)
  return (
    <>
      <TillsOfDay branchId={branchId} tenantId={tenantId} state={state} onChanged={onRefresh} />
      {sales.sales_count === 0 && cash.drawers === 0 && (
        <Alert variant="warning" title={`${state.branchName} has sold nothing on this day`}>
          Is it another branch that closes, or another day? Then choose that one first.
        </Alert>
      )}
      <Section title={`Close day for ${longDay(state.tradingDate)}?`} className="max-w-xl">
        <Facts
          facts={[
            ...(state.tills.length > 0
              ? [
                  {
                    label: 'Terminals closed',
                    value: `${state.tills.length - open - leftOut} of ${state.tills.length}`,
                  },
                ]
              : []),
            { label: 'Total Revenue', value: money(sales.total) },
            { label: 'Cash counted', value: money(totals.counted) },
            { label: 'Cash variance', value: <Variance amount={totals.variance} /> },
            { label: 'Card variance', value: <Variance amount={totals.cardVariance} /> },
            ...(vouchers.length > 0
              ? [{ label: 'Voucher variance', value: <Variance amount={totals.voucherVariance} /> }]
              : []),
            { label: 'Total variance', value: <Variance amount={total} /> },
          ]}
        />
        {isNoteworthy(totals.variance) && (
          <p className="mt-2 text-muted-foreground">The cash variance will be flagged for review.</p>
        )}
        {vouchers.length > 0 && <MissingVouchers vouchers={vouchers} />}
      </Section>
      <StepFoot
        onBack={onBack}
        reason={reason ?? 'Once it is closed, only a manager can reopen it.'}
        action={isClosing ? 'Closing…' : 'Close Day'}
        destructive
        disabled={isClosing || reason !== null}
        onAction={onClose}
      />
    </>
  )
}

function MissingVouchers({ vouchers }: { vouchers: ReturnType<typeof missingVouchers> }) {
  return (
    <Alert variant="warning" className="mt-3" title="Paid by voucher or app, but none was charged">
      <p>
        Ask who took the money. “Recall Docs” at a till corrects how a sale was paid. A till without a line
        may still have to send a voucher.
      </p>
      <ul className="mt-1 max-h-60 divide-y divide-hairline overflow-y-auto">
        {vouchers.map(({ id, order_number, till, staff, amount }) => (
          <li key={id} className="flex justify-between gap-4 py-1">
            <span>
              <span className="font-medium">{order_number ?? id.slice(0, 8)}</span>{' '}
              <span className="text-muted-foreground">{[till, staff].filter(Boolean).join(' · ')}</span>
            </span>
            <span className="tabular-nums">{money(amount)}</span>
          </li>
        ))}
      </ul>
    </Alert>
  )
}

function Variance({ amount }: { amount: number }) {
  return (
    <span className={isOff(amount) ? 'font-semibold text-destructive' : undefined}>{difference(amount)}</span>
  )
}
