import { count, money } from '@/shared/officeText'
import { Facts } from '@/ui/Facts'
import { Section } from '@/ui/Section'
import { Table, TableBody, TableCell, TableFooter, TableHead, TableHeader, TableRow } from '@/ui/Table'
import type { DayEndState } from '../closeDay'
import { AmountField } from './AmountField'
import { VarianceCell } from './CountMoneyStep'
import { type DayTotals, difference, isNoteworthy } from './dayEndFigures'
import { StepFoot } from './StepFoot'

interface CashUpStepProps {
  state: DayEndState
  totals: DayTotals
  /** Somebody has corrected what the tills have counted. */
  isCorrected: boolean
  onCardTotal: (amount: number | null) => void
  onBack: () => void
  onDone: () => void
}

export function CashUpStep({ state, totals, isCorrected, onCardTotal, onBack, onDone }: CashUpStepProps) {
  const { sales, cash } = state.figures
  const isMissing = totals.cardCounted === null
  const total = totals.variance + totals.cardVariance
  return (
    <>
      <div className="grid gap-4 till:gap-x-12 till:gap-y-6 lg:grid-cols-[minmax(0,1fr)_20rem]">
        <Section title="Cash Up Reconciliation">
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead className="pl-0" />
                <TableHead numeric>Counted</TableHead>
                <TableHead numeric>Expected</TableHead>
                <TableHead numeric className="pr-0">
                  Variance
                </TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              <TableRow>
                <TableCell className="pl-0">Cash</TableCell>
                <TableCell numeric>{money(totals.counted)}</TableCell>
                <TableCell numeric>{money(totals.expected)}</TableCell>
                <VarianceCell amount={totals.variance} />
              </TableRow>
              <TableRow>
                <TableCell className="pl-0">Card</TableCell>
                <TableCell numeric>{money(totals.cardCounted)}</TableCell>
                <TableCell numeric>{money(totals.cardExpected)}</TableCell>
                <VarianceCell amount={totals.cardVariance} />
              </TableRow>
            </TableBody>
            <TableFooter>
              <TableRow>
                <TableCell className="pl-0" colSpan={3}>
                  Total Cash + Card Variance
                </TableCell>
                <VarianceCell amount={total} />
              </TableRow>
            </TableFooter>
          </Table>
          {isNoteworthy(totals.variance) && (
            <p className="mt-2 text-muted-foreground">
              Cash variance of {difference(totals.variance)} will be flagged for audit review.
            </p>
          )}
          <AmountField
            label="Card Machine Total"
            className="mt-6 max-w-md"
            value={totals.cardCounted}
            hint={
              cash.drawers > 0 && !isCorrected
                ? 'As the tills have counted it. Change it if the print-out says otherwise.'
                : 'From your card machine print-out (Z-balance / batch total), tips included.'
            }
            onChange={onCardTotal}
          />
        </Section>
        <Section title="Sales of the day">
          <Facts
            facts={[
              { label: `Cash (${count(sales.cash_count)})`, value: money(sales.cash) },
              { label: `Card (${count(sales.card_count)})`, value: money(sales.card) },
              ...(sales.card_tips ? [{ label: 'Tips on cards', value: money(sales.card_tips) }] : []),
              { label: `App Wallet (${count(sales.wallet_count)})`, value: money(sales.wallet) },
              {
                label: `Other Payments (${count(sales.other_count)})`,
                value: money(sales.eft + sales.voucher + sales.account + sales.other),
              },
              { label: 'Total', value: <strong>{money(sales.total)}</strong> },
            ]}
          />
        </Section>
      </div>
      <StepFoot
        onBack={onBack}
        reason={isMissing ? 'Enter the card machine total from your card terminal print-out.' : null}
        action="Confirm Cash-up"
        disabled={isMissing}
        onAction={onDone}
      />
    </>
  )
}
