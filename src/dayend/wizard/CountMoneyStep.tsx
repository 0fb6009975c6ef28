import { useState } from 'react'
import { money } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { Facts } from '@/ui/Facts'
import { Section } from '@/ui/Section'
import { Table, TableBody, TableCell, TableFooter, TableHead, TableHeader, TableRow } from '@/ui/Table'
import type { DayEndState } from '../closeDay'
import { CorrectCountDialog, type CountedDrawer } from './CorrectCountDialog'
import type { DayEndDraft } from './dayEndDraft'
import { countedBy, type DayTotals, difference, isNoteworthy, isOff } from './dayEndFigures'
import { weekday } from './dayNames'
import { NotesField } from './NotesField'
import { OwnCount } from './OwnCount'
import { StepFoot } from './StepFoot'

interface CountMoneyStepProps {
  branchId: string
  tenantId: string | null
  state: DayEndState
  draft: DayEndDraft
  totals: DayTotals
  onChange: (changes: Partial<DayEndDraft>) => void
  /** A count was corrected. */
  onCorrected: () => unknown
  onBack: () => void
  onDone: () => void
}

export function CountMoneyStep({
  branchId,
  tenantId,
  state,
  draft,
  totals,
  onChange,
  onCorrected,
  onBack,
  onDone,
}: CountMoneyStepProps) {
  const counter = countedBy(state)
  const needsNote = counter === 'whoever closes' && isNoteworthy(totals.variance) && !draft.notes.trim()
  return (
    <>
      {counter === 'tills' && <CountedDrawers {...{ branchId, tenantId, state, onCorrected }} />}
      {counter === 'nobody yet' && (
        <Alert title="No drawer has been counted for this day yet">
          Each till counts its own when it closes its shift. Nothing is to be counted here.
        </Alert>
      )}
      {counter === 'whoever closes' && <OwnCount {...{ draft, totals, onChange }} />}
      <NotesField
        value={draft.notes}
        label={needsNote ? 'Significant variance: please explain the difference' : 'Notes'}
        hint={
          counter === 'whoever closes' ? 'Notes (optional — required if variance > R5)' : 'Notes (optional)'
        }
        isMissing={needsNote}
        onChange={(notes) => onChange({ notes })}
      />
      <StepFoot
        onBack={onBack}
        reason={needsNote ? 'Please add a note explaining the difference.' : null}
        action={counter === 'tills' ? 'Accept All Terminal Counts' : 'Submit Count'}
        disabled={needsNote}
        onAction={onDone}
      />
    </>
  )
}

type CountedDrawersProps = Pick<CountMoneyStepProps, 'branchId' | 'tenantId' | 'state' | 'onCorrected'>

function CountedDrawers({ branchId, tenantId, state, onCorrected }: CountedDrawersProps) {
  const { drawers, payouts, figures, tradingDate } = state
  const [wrong, setWrong] = useState<CountedDrawer | null>(null)
  const { cash } = figures
  const variance = cash.counted - cash.expected
  const taken = cash.expected - cash.float + cash.payouts
  return (
    <div className="grid gap-4 till:gap-x-12 till:gap-y-6 lg:grid-cols-[minmax(0,1fr)_20rem]">
      <Section title={`Shift Cash-Ups (${drawers.length})`}>
        <Table>
          <TableHeader>
            <TableRow>
              <TableHead className="pl-0">Till</TableHead>
              <TableHead numeric>Counted</TableHead>
              {/* Phones have no room for it, and it stands below. */}
              <TableHead numeric className="max-sm:hidden">
                Expected
              </TableHead>
              <TableHead numeric>Variance</TableHead>
              <TableHead className="pr-0" />
            </TableRow>
          </TableHeader>
          <TableBody>
            {drawers.map((drawer) => (
              <TableRow key={drawer.id}>
                <TableCell className="pl-0">
                  <span className="font-medium">{drawer.terminal_label ?? 'Till'}</span>
                  <span className="block text-muted-foreground text-xs till:text-sm">
                    {drawer.closed_at && `${sastTimeString(drawer.closed_at)} · `}
                    {drawer.closed_by_name ?? 'Staff'}
                    {drawer.trading_date !== tradingDate && ` · shift of ${weekday(drawer.trading_date)}`}
                  </span>
                  {(drawer.card_counted !== 0 || isOff(drawer.card_variance)) && (
                    <span className="block text-muted-foreground text-xs till:text-sm">
                      Card {money(drawer.card_counted)}
                      {isOff(drawer.card_variance) && `, variance ${difference(drawer.card_variance)}`}
                    </span>
                  )}
                  {drawer.notes && <span className="block text-xs till:text-sm">Note: {drawer.notes}</span>}
                </TableCell>
                <TableCell numeric>{money(drawer.cash_counted)}</TableCell>
                <TableCell numeric className="max-sm:hidden">
                  {money(drawer.cash_expected)}
                </TableCell>
                <VarianceCell amount={drawer.cash_variance} />
                {/* The ring around a focused button takes the rest. */}
                <TableCell className="w-0 pr-1">
                  <Button
                    variant="outline"
                    size="sm"
                    aria-label={`Correct the count of ${drawer.terminal_label ?? 'this till'}`}
                    onClick={() => setWrong(drawer)}
                  >
                    Correct…
                  </Button>
                </TableCell>
              </TableRow>
            ))}
          </TableBody>
          {drawers.length > 1 && (
            <TableFooter>
              <TableRow>
                <TableCell className="pl-0">Total Shifts</TableCell>
                <TableCell numeric>{money(cash.counted)}</TableCell>
                <TableCell numeric className="max-sm:hidden">
                  {money(cash.expected)}
                </TableCell>
                <VarianceCell amount={variance} />
                <TableCell />
              </TableRow>
            </TableFooter>
          )}
        </Table>
        {isOff(variance) && (
          <p className="mt-2 text-muted-foreground">
            Miscounted? Count that drawer again at its till. Where the next float is in it already, a manager
            corrects the count here.
          </p>
        )}
        <CorrectCountDialog
          {...{ branchId, tenantId }}
          drawer={wrong}
          onClose={() => setWrong(null)}
          onDone={onCorrected}
        />
      </Section>
      <Section title="What the drawers must hold">
        <Facts
          facts={[
            { label: 'Opening Float', value: money(cash.float) },
            { label: 'Cash taken', value: money(taken) },
            ...(cash.other_days
              ? [{ label: 'Of it for sales of another day', value: money(cash.other_days) }]
              : []),
            ...(cash.voided_since
              ? [{ label: 'Of it for sales voided after the count', value: money(cash.voided_since) }]
              : []),
            ...payouts.map(({ kind, reason, amount }) => ({
              label: `Pay-out: ${reason || kind}`,
              value: money(-amount),
            })),
            ...(payouts.length === 0 ? [{ label: 'Drawer Pay-outs', value: money(-cash.payouts) }] : []),
            { label: 'Expected cash', value: <strong>{money(cash.expected)}</strong> },
          ]}
        />
      </Section>
    </div>
  )
}

export function VarianceCell({ amount }: { amount: number }) {
  return (
    <TableCell numeric className={isOff(amount) ? 'pr-0 font-semibold text-destructive' : 'pr-0'}>
      {difference(amount)}
    </TableCell>
  )
}
