/*
 * Gives the last look at a day before it is closed: the tills, whatever is out of the ordinary,
 * and the final figures. From the state and the totals it works out one reason that may forbid
 * closing, and the button obeys that reason. The closing itself is done by the parent through
 * onClose. When something changes in the list of tills, onRefresh tells the parent.
 */
import { money } from '@/shared/officeText'
import { Alert } from '@/ui/page/Alert'
import { DidYouKnowTip } from '@/ui/page/DidYouKnowTip'
import { Facts } from '@/ui/page/Facts'
import { Section } from '@/ui/page/Section'
import type { DayEndState } from '../closeDay'
import { type DayTotals, isNoteworthy, isOff, lacksCardTotal, missingVouchers } from './dayEndFigures'
import { longDay } from './dayNames'
import { StepFoot } from './StepFoot'
import { Variance } from './Tiles'
import { openTills, openTillsText, TillsOfDay } from './TillsOfDay'

interface CloseDayStepProps {
  branchId: string
  tenantId: string | null
  state: DayEndState
  totals: DayTotals
  /** There is no line, and nobody to ask about the other tills. */
  isOffline: boolean
  /** Why the figures on the screen can't be closed on. */
  obstacle: string | null
  /**
   * Disables the button while the closing runs, so a second press can't start another one.
   */
  isClosing: boolean
  /**
   * Goes to TillsOfDay as onChanged. The open tills are counted from the state, so the button is
   * freed only when the parent hands down a newer one.
   */
  onRefresh: () => unknown
  onBack: () => void
  onClose: () => void
}

/**
 * The warnings inform and don't block: a day with a variance, with missing vouchers or without any
 * sale can still be closed, as long as no reason stands against it.
 */
export function CloseDayStep(props: CloseDayStepProps) {
  const { branchId, tenantId, state, totals, isOffline, obstacle, isClosing, onRefresh, onBack, onClose } =
    props
  // With no sale and no drawer the wrong branch or day may have been chosen, hence the question on
  // the screen. Offline it is left out. One counted drawer is enough to silence it, even when
  // nothing was sold.
  const { sales, cash } = state.figures
  const open = openTills(state).length
  // The first hindrance wins, since the foot shows a single reason. With two tills open and no
  // card total, only the tills are named; the card total is asked for once they are closed. Null
  // means that nothing stands in the way, and the button tests for exactly that, so even an empty
  // text would block it.
  const reason =
    obstacle ??
    (open > 0 ? openTillsText(open) : null) ??
    (lacksCardTotal(totals) ? 'Enter the card machine total before closing the day: see Cash Up.' : null)
  // The signs are kept, so a surplus makes up for a shortage: cash −30, card +10 and vouchers −50
  // give −70. The cash-up step shows a total without the vouchers, so the two may differ.
  const total = totals.variance + totals.cardVariance + totals.voucherVariance
  // The same list decides on the warning and on the "Voucher variance" row, so they appear and
  // vanish together.
  const vouchers = missingVouchers(state)
  return (
    <>
      <Section title="Close the Day" note="Confirm all tasks are complete and lock the trading day">
        <div className="grid grid-cols-1 gap-3">
          {isOffline ? (
            <Alert variant="warning" title="Branch day-end unavailable offline">
              <p>
                You can still <strong>close this terminal's shift</strong> (Z-read) — it will replay to the
                back-office once the connection returns. The branch-level day-end can only run online to avoid
                duplicate postings across terminals.
              </p>
            </Alert>
          ) : (
            <>
              <DidYouKnowTip storageId="branch-day-end-exclusion-intro">
                Every terminal — Android <em>and</em> Windows — must close its own shift (Z-read) before the
                branch day-end can run. If a terminal is offline for days, a manager can{' '}
                <b>mark it offline</b> with a PIN + reason to let the branch close. When that terminal
                eventually comes back online and pushes its sales, they land in the <b>Late-Arriving Sales</b>{' '}
                panel for review.
              </DidYouKnowTip>
              <TillsOfDay branchId={branchId} tenantId={tenantId} state={state} onChanged={onRefresh} />
            </>
          )}
          {!isOffline && sales.sales_count === 0 && cash.drawers === 0 && (
            <Alert variant="warning" title={`${state.branchName} has sold nothing on this day`}>
              Is it another branch that closes, or another day? Then choose that one first.
            </Alert>
          )}
          {isNoteworthy(totals.variance) && (
            <Alert variant="warning">
              Cash variance of {money(Math.abs(totals.variance))} recorded. This will be flagged for review.
            </Alert>
          )}
          {isOff(totals.cardVariance) && (
            <Alert variant="warning">
              Card variance of {money(Math.abs(totals.cardVariance))} recorded. This is included in total
              variance.
            </Alert>
          )}
          {vouchers.length > 0 && <MissingVouchers vouchers={vouchers} />}
          <section aria-labelledby="close-day" className="max-w-xl">
            <h3 id="close-day" className="text-base">
              Close day for <strong>{longDay(state.tradingDate)}</strong>?
            </h3>
            <Facts
              facts={[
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
            <p className="mt-2 text-muted-foreground">
              This will save the closure permanently. Only a manager can reopen it after closing.
            </p>
          </section>
        </div>
      </Section>
      <StepFoot
        onBack={onBack}
        reason={reason}
        action={isClosing ? 'Closing…' : 'Close Day'}
        destructive
        disabled={isClosing || reason !== null}
        onAction={onClose}
      />
    </>
  )
}

/**
 * The type follows whatever missingVouchers returns, so a field that is renamed there shows up
 * here as a type error.
 */
function MissingVouchers({ vouchers }: { vouchers: ReturnType<typeof missingVouchers> }) {
  // A sale without an order number is named by the first eight characters of its id. Till and
  // staff are joined only where they are known, so a lone till stands without a dot behind it.
  return (
    <Alert variant="warning" title="Paid by voucher or app, but none was charged">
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
