/*
 * Sets what the day should have brought beside what was counted, first for cash and then for
 * cards, and lets the cash-up be confirmed. The figures arrive ready in the totals and the state,
 * and nothing is stored here. The one input is the card machine total: it goes up to the parent
 * and comes back within the totals, which moves the variances and frees the confirm button.
 */
import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import type { DayEndState } from '../closeDay'
import { AmountField } from './AmountField'
import { ShiftTable } from './CountMoneyStep'
import { type DayTotals, isNoteworthy } from './dayEndFigures'
import { StepFoot } from './StepFoot'
import { Tiles, Variance } from './Tiles'

interface CashUpStepProps {
  state: DayEndState
  totals: DayTotals
  isDone: boolean
  /** The counts of the tills stand, and nobody has counted anew. */
  isAccepted: boolean
  /** Somebody has corrected what the tills have counted. */
  isCorrected: boolean
  /**
   * Null reports an emptied field. Once it comes back as totals.cardCounted, the step is blocked
   * again.
   */
  onCardTotal: (amount: number | null) => void
  onBack: () => void
  onDone: () => void
}

/**
 * The warning about an audit looks at the cash variance alone. The last tile adds cash and card
 * with their signs, so 30 short in cash and 10 over on cards reads as 20 short. Vouchers are not
 * part of it; they join the total in the step that closes the day.
 */
export function CashUpStep(props: CashUpStepProps) {
  // The props stay whole as well, because CardMachineTotals gets all of them and picks out
  // isCorrected and onCardTotal, which are not used here.
  const { state, totals, isDone, isAccepted, onBack, onDone } = props
  // The numbers of transactions and the amounts for wallet and other payments come from here, but
  // expected cash and card come from the totals. "Other Payments" adds four kinds: eft 100,
  // voucher 50, account 0 and other 25 give 175.
  const { sales } = state.figures
  // Only null holds the step back. A machine total of 0 is an entry like any other, so don't turn
  // this into a test for falsy.
  const isMissing = totals.cardCounted === null
  const transactions = (number: number) => counted(number, 'transaction')
  return (
    <>
      <Section title="Cash Up Reconciliation" note="All shift data and final reconciliation summary">
        <div className="grid grid-cols-1 gap-4">
          {state.drawers.length > 0 && (
            <section aria-labelledby="shifts">
              <h3 id="shifts" className="font-medium">
                Shift Cash-Ups
              </h3>
              <ShiftTable state={state} />
            </section>
          )}
          <Tiles
            className="lg:grid-cols-4 sm:grid-cols-2"
            tiles={[
              {
                label: 'Expected Cash',
                value: money(totals.expected),
                sub: transactions(sales.cash_count),
              },
              {
                label: 'Expected Card',
                value: money(totals.cardExpected),
                sub: `${transactions(sales.card_count)}${sales.card_tips ? `, ${money(sales.card_tips)} of it tips` : ''}`,
              },
              {
                label: 'App Wallet (Pay with APP)',
                value: money(sales.wallet),
                sub: transactions(sales.wallet_count),
              },
              {
                label: 'Other Payments',
                value: money(sales.eft + sales.voucher + sales.account + sales.other),
                sub: transactions(sales.other_count),
              },
            ]}
          />
          <Tiles
            tiles={[
              { label: 'Expected Cash', value: money(totals.expected) },
              { label: isAccepted ? 'Shift Count' : 'Counted Cash', value: money(totals.counted) },
              { label: 'Variance', value: <Variance amount={totals.variance} /> },
            ]}
          />
          {isNoteworthy(totals.variance) && (
            <Alert variant="warning">
              Variance of {money(Math.abs(totals.variance))} will be flagged for audit review.
            </Alert>
          )}
          <CardMachineTotals {...props} />
          <Tiles
            className="grid-cols-1 sm:grid-cols-1"
            tiles={[
              {
                label: 'Total Cash + Card Variance',
                value: <Variance amount={totals.variance + totals.cardVariance} />,
              },
            ]}
          />
        </div>
      </Section>
      <StepFoot
        onBack={onBack}
        done={isDone && 'Cash-up confirmed'}
        reason={isMissing ? 'Enter the card machine total from your card terminal print-out' : null}
        action="Confirm Cash-up"
        disabled={isMissing}
        onAction={onDone}
      />
    </>
  )
}

/**
 * While no machine total is entered, the variance tile shows a dash, as there is nothing to
 * compare with yet.
 */
function CardMachineTotals({ state, totals, isCorrected, onCardTotal }: CashUpStepProps) {
  // Decides on the hint alone, not on the amount. With two drawers counted and nothing corrected
  // the field says that it was filled from the shifts; without a drawer, or after a correction,
  // that would be untrue and the hint is empty.
  const isFilled = state.figures.cash.drawers > 0 && !isCorrected
  return (
    <section aria-labelledby="card-machine" className="grid grid-cols-1 gap-2">
      <div>
        <h3 id="card-machine" className="font-medium">
          Card Machine Totals
        </h3>
        <p className="text-muted-foreground text-xs till:text-sm">
          Enter the total card transactions from your card machine print-out (Z-balance / batch total), tips
          included.
        </p>
      </div>
      <div className="grid items-start gap-3 sm:grid-cols-3">
        <Tiles
          className="grid-cols-1 sm:grid-cols-1"
          tiles={[{ label: 'POS Card Sales', value: money(totals.cardExpected) }]}
        />
        <AmountField
          label="Card Machine Total"
          value={totals.cardCounted}
          hint={isFilled ? 'Auto-filled from shift cash-up — tap to override' : ''}
          onChange={onCardTotal}
        />
        <Tiles
          className="grid-cols-1 sm:grid-cols-1"
          tiles={[
            {
              label: 'Card Variance',
              value: totals.cardCounted === null ? '—' : <Variance amount={totals.cardVariance} />,
            },
          ]}
        />
      </div>
    </section>
  )
}
