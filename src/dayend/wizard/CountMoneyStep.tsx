/*
 * Settles how much cash the day ends with, either by accepting what the tills counted or by a
 * count of one's own. Who has counted decides what is shown: the list of shifts, the table of
 * coins or a notice that no drawer was counted yet. Entries go into the draft, which the parent
 * keeps, and come back as new totals. A separate dialog corrects a single drawer, after which the
 * parent is told. The table of shifts for the later comparison is drawn here too.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { counted as numbered } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { sastTimeString } from '@/shared/tradingDay'
import { afterPaint } from '@/ui/afterPaint'
import { Button } from '@/ui/Button'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import { Section } from '@/ui/page/Section'
import type { DayEndState } from '../closeDay'
import { CorrectCountDialog, type CountedDrawer } from './CorrectCountDialog'
import type { DayEndDraft } from './dayEndDraft'
import { countedBy, type DayTotals, difference, isCountedHere, isNoteworthy, isOff } from './dayEndFigures'
import { weekday } from './dayNames'
import { NotesField } from './NotesField'
import { OwnCount } from './OwnCount'
import { StepFoot } from './StepFoot'
import { Tiles, Variance } from './Tiles'

interface CountMoneyStepProps {
  branchId: string
  tenantId: string | null
  state: DayEndState
  /**
   * Holds what is entered in this step: the coins, the float, the notes and whether the tills'
   * counts are set aside for a recount.
   */
  draft: DayEndDraft
  totals: DayTotals
  isDone: boolean
  /**
   * Takes only the fields that change. The callers here send one at a time, such as the notes
   * alone, and count on the others being kept.
   */
  onChange: (changes: Partial<DayEndDraft>) => void
  /** A count was corrected. */
  onCorrected: () => unknown
  onBack: () => void
  onDone: () => void
}

/**
 * Names the block of the own count and is looked up again by the recount button, which scrolls to
 * it. Both must use the same id.
 */
const OWN_COUNT = 'own-count'

export function CountMoneyStep(props: CountMoneyStepProps) {
  const { state, draft, totals, isDone, onChange, onBack, onDone } = props
  // With 'tills' the shifts are listed and the float is locked. With 'nobody yet' a notice takes
  // the place of the expected cash. Otherwise the float can be entered here.
  const counter = countedBy(state)
  // Depends on the draft as well as on the state, so pressing "Recount" can bring up the table of
  // coins without anything being loaded.
  const isOwn = isCountedHere(state, draft)
  // Only an own count is questioned here. Where the counts of the tills are accepted, even a large
  // variance asks for no note in this step.
  const isSignificant = isOwn && isNoteworthy(totals.variance)
  // Spaces don't count as a note. While one is needed the field is marked, the reason stands at
  // the foot and the button is disabled; the first real character lifts all three.
  const needsNote = isSignificant && !draft.notes.trim()
  // Made once and placed in one of two spots: inside the own count, or below the list of shifts
  // when those are accepted. Where neither applies it is left out, since there is no count to
  // compare.
  const comparison = (
    <Tiles
      // Beside a till's number pad there is room for two.
      className={isOwn ? 'till:grid-cols-2 till:[&>:last-child]:col-span-2' : undefined}
      tiles={[
        { label: 'Counted', value: money(totals.counted) },
        { label: 'Expected', value: money(totals.expected) },
        { label: 'Variance', value: <Variance amount={totals.variance} /> },
      ]}
    />
  )
  // The button speaks of accepting only if the tills have counted and nobody counts anew; in the
  // other cases it submits. Notes can be written either way, but only with an own count can they
  // be required.
  return (
    <>
      <Section
        title="Count Money"
        note={
          counter === 'tills'
            ? 'Review shift counts or do your own count'
            : 'Enter the quantity of each denomination in the drawer'
        }
      >
        <div className="grid grid-cols-1 gap-4">
          {counter === 'nobody yet' ? (
            <Alert title="No drawer has been counted for this day yet">
              Each till counts its own when it closes its shift. Nothing is to be counted here.
            </Alert>
          ) : (
            <ExpectedCash {...props} isLocked={counter === 'tills'} />
          )}
          {counter === 'tills' && <ShiftCounts {...props} />}
          {isOwn ? (
            // Below the page's own head, where it is scrolled to.
            <div id={OWN_COUNT} className="grid scroll-mt-16 grid-cols-1 gap-4 till:scroll-mt-0">
              <OwnCount coins={draft.coins} onChange={onChange}>
                {comparison}
              </OwnCount>
            </div>
          ) : (
            counter === 'tills' && comparison
          )}
          {isSignificant && (
            <Alert variant="destructive" title="Significant variance detected">
              Please add a note explaining the difference
            </Alert>
          )}
          <NotesField
            value={draft.notes}
            label="Notes"
            hint={isOwn ? 'Notes (optional — required if variance > R5)' : 'Notes (optional)'}
            isMissing={needsNote}
            onChange={(notes) => onChange({ notes })}
          />
        </div>
      </Section>
      <StepFoot
        onBack={onBack}
        done={isDone && `Money count ${isOwn ? 'submitted' : 'accepted from shift'}`}
        reason={needsNote ? 'Please add a note explaining the difference' : null}
        action={isOwn || counter !== 'tills' ? 'Submit Count' : 'Accept All Terminal Counts'}
        disabled={needsNote}
        onAction={onDone}
      />
    </>
  )
}

/** What must be in the drawers, and where that comes from. */
function ExpectedCash({
  state,
  draft,
  totals,
  isLocked,
  onChange,
}: CountMoneyStepProps & { isLocked: boolean }) {
  // These are the single pay-outs for the list. Their sum is not added up from them but read from
  // the figures, where it is a positive number; the heading turns its sign to show money that left
  // the drawer.
  const { payouts } = state
  const { cash } = state.figures
  // Worked out backwards from the expected cash, so that the sum printed below agrees with it.
  // With 2300 expected, a float of 500 and pay-outs of 200, the sales are 2300 − 500 + 200 = 2000,
  // and the line reads 500 + 2000 − 200 = 2300. A change in how the expected cash is made up must
  // be followed here.
  const taken = totals.expected - totals.float + cash.payouts
  return (
    <div className="grid grid-cols-1 gap-3">
      <div className="grid grid-cols-1 gap-4 till:gap-x-12 lg:grid-cols-2">
        <section aria-labelledby="opening-float">
          <h3 id="opening-float" className="font-medium">
            Opening Float{' '}
            {isLocked && (
              <span className="font-normal text-muted-foreground">(locked from opening cash-up)</span>
            )}
          </h3>
          {isLocked ? (
            <>
              <p className="font-semibold text-base tabular-nums till:text-lg">{money(totals.float)}</p>
              <p className="text-muted-foreground text-xs till:text-sm">
                This is the float counted and locked at the start of trading. It cannot be changed at day-end.
              </p>
            </>
          ) : (
            <Field
              label="Opening Float (R)"
              hint="No opening cash-up was recorded for this day — enter the float that was in the drawer at the start of trading."
            >
              {(aria) => (
                <NumberField
                  {...aria}
                  min={0}
                  prefix="R"
                  placeholder="0.00"
                  value={draft.float}
                  onValueChange={(float) => onChange({ float })}
                />
              )}
            </Field>
          )}
        </section>
        <section aria-labelledby="pay-outs">
          <h3 id="pay-outs" className="flex justify-between gap-4 font-medium">
            Drawer Pay-outs Today <span className="tabular-nums">{money(-cash.payouts)}</span>
          </h3>
          {payouts.length === 0 ? (
            <p className="text-muted-foreground text-xs till:text-sm">
              No petty cash, supplier or banking pay-outs were logged today.
            </p>
          ) : (
            <ul className="max-h-40 divide-y divide-hairline overflow-y-auto">
              {payouts.map(({ id, kind, reason, amount }) => (
                <li key={id} className="flex justify-between gap-4 py-1">
                  <span className="min-w-0">
                    <span className="mr-2 text-muted-foreground text-xs uppercase till:text-sm">{kind}</span>
                    {reason || '—'}
                  </span>
                  <span className="tabular-nums">{money(amount)}</span>
                </li>
              ))}
            </ul>
          )}
        </section>
      </div>
      <div className="border-y py-2 tabular-nums">
        <p>
          Expected cash = Opening Float ({money(totals.float)}) + Cash Sales ({money(taken)}) − Pay-outs (
          {money(cash.payouts)}) = <strong>{money(totals.expected)}</strong>
        </p>
        {cash.other_days !== 0 && (
          <p className="text-muted-foreground">
            {money(cash.other_days)} of these Cash Sales belong to another day.
          </p>
        )}
        {Boolean(cash.voided_since) && (
          <p className="text-muted-foreground">
            {money(cash.voided_since)} of them were voided after the count.
          </p>
        )}
      </div>
    </div>
  )
}

/**
 * Lists the drawers that the tills have counted and lets the user switch between accepting them
 * and counting anew. Once the step is done the switch is gone, but a single drawer can still be
 * corrected.
 */
function ShiftCounts({
  branchId,
  tenantId,
  state,
  draft,
  isDone,
  onChange,
  onCorrected,
}: CountMoneyStepProps) {
  // The day's own date is compared with that of each drawer: a shift that belongs to another
  // trading day gets its weekday beside it, so nobody wonders why it is in the list.
  const { drawers, figures, tradingDate } = state
  // The drawer whose count is being corrected. Setting it opens the dialog and null closes it, so
  // no second flag is needed.
  const [wrong, setWrong] = useState<CountedDrawer | null>(null)
  const { cash } = figures
  // The net over all drawers, taken from the figures. It decides only whether the advice about a
  // miscount stands below the table; each row shows the variance of its own drawer.
  const variance = cash.counted - cash.expected
  // Kept in the draft and not in local state, because the step around this list needs it too when
  // it decides whether to show the table of coins.
  const { isRecounting } = draft
  // The order matters: the change has to be drawn before the block can be found, as it may not be
  // on the page until then. If it still isn't there, nothing is scrolled. The way back to
  // accepting needs no scrolling and goes straight through onChange.
  function recount() {
    onChange({ isRecounting: true })
    // The notes stand below the list, and on a till out of sight.
    afterPaint(() => document.getElementById(OWN_COUNT)?.scrollIntoView())
  }
  // Drawn twice for each drawer, below the name on a phone and in the last column on wider
  // screens, with the styles hiding one of them. The spoken label names the till, since the
  // visible text is the same in each row.
  const correct = (drawer: CountedDrawer) => (
    <Button
      variant="outline"
      size="sm"
      aria-label={`Correct the count of ${drawer.terminal_label ?? 'this till'}`}
      onClick={() => setWrong(drawer)}
    >
      Correct…
    </Button>
  )
  // The first button shows the present state and switches it. While the counts are accepted,
  // pressing it does the same as "Recount"; during a recount it is the only one left and leads
  // back to accepting.
  return (
    <section aria-labelledby="shift-cash-ups" className="grid grid-cols-1 gap-2">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h3 id="shift-cash-ups" className="font-medium tabular-nums">
          Shift Cash-Ups Today ({drawers.length}) · Total {money(cash.counted)}
        </h3>
        {!isDone && (
          <div className="flex gap-2">
            <Button
              variant="outline"
              size="sm"
              aria-pressed={!isRecounting}
              onClick={() => (isRecounting ? onChange({ isRecounting: false }) : recount())}
            >
              {isRecounting ? (
                'Accept All Counts'
              ) : (
                <>
                  <Check /> All Accepted
                </>
              )}
            </Button>
            {!isRecounting && (
              <Button variant="outline" size="sm" onClick={recount}>
                Recount
              </Button>
            )}
          </div>
        )}
      </div>
      {!isRecounting && (
        <Alert variant="success" title="Accepting all terminal cash-ups">
          Total accepted: {money(cash.counted)} across {numbered(drawers.length, 'shift')} — denomination
          recount skipped. {!isDone && 'Click Recount to override.'}
        </Alert>
      )}
      <Table>
        <TableHeader>
          <TableRow>
            <TableHead className="pl-0">Staff</TableHead>
            <TableHead numeric>Counted</TableHead>
            {/* Phones have no room for it, and it stands below. */}
            <TableHead numeric className="max-sm:hidden">
              Expected
            </TableHead>
            <TableHead numeric>Variance</TableHead>
            <TableHead className="pr-0 max-sm:hidden" />
          </TableRow>
        </TableHeader>
        <TableBody>
          {drawers.map((drawer) => (
            <TableRow key={drawer.id}>
              <TableCell className="pl-0">
                <span className="flex flex-wrap items-center gap-x-2">
                  <span className="font-medium">{drawer.closed_by_name ?? 'Terminal cashier'}</span>
                  <State tone="info">{['Z-READ', drawer.terminal_label].filter(Boolean).join(' · ')}</State>
                </span>
                <span className="block text-muted-foreground text-xs till:text-sm">
                  {drawer.closed_at && `${sastTimeString(drawer.closed_at)} · `}
                  Card: {money(drawer.card_counted)}
                  {isOff(drawer.card_variance) && `, variance ${difference(drawer.card_variance)}`}
                  {drawer.trading_date !== tradingDate && ` · shift of ${weekday(drawer.trading_date)}`}
                </span>
                {drawer.notes && <span className="block text-xs till:text-sm">Note: {drawer.notes}</span>}
                <span className="mt-1 block sm:hidden">{correct(drawer)}</span>
              </TableCell>
              <TableCell numeric>{money(drawer.cash_counted)}</TableCell>
              <TableCell numeric className="max-sm:hidden">
                {money(drawer.cash_expected)}
              </TableCell>
              <VarianceCell amount={drawer.cash_variance} />
              {/* The ring around a focused button takes the rest. */}
              <TableCell className="w-0 pr-1 max-sm:hidden">{correct(drawer)}</TableCell>
            </TableRow>
          ))}
        </TableBody>
      </Table>
      {isOff(variance) && (
        <p className="text-muted-foreground">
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
    </section>
  )
}

/** The counts of the tills, for the step that compares them. */
export function ShiftTable({ state: { drawers, figures } }: { state: DayEndState }) {
  // The totals come from the figures and are not added up from the rows. They are shown only for
  // two drawers or more, because with a single one the footer would just repeat its row.
  const { counted, expected } = figures.cash
  // Unlike the list in the counting step this table has no buttons and no details on cards, as
  // here the counts are only read. On a phone the expected amounts give way, in the footer as in
  // the rows, so the columns stay in line.
  return (
    <Table>
      <TableHeader>
        <TableRow>
          <TableHead className="pl-0">Staff</TableHead>
          <TableHead numeric>Counted</TableHead>
          <TableHead numeric className="max-sm:hidden">
            Expected
          </TableHead>
          <TableHead numeric className="pr-0">
            Variance
          </TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {drawers.map((drawer) => (
          <TableRow key={drawer.id}>
            <TableCell className="pl-0">
              {drawer.closed_by_name ?? 'Terminal cashier'}{' '}
              <span className="text-muted-foreground">{drawer.terminal_label}</span>
            </TableCell>
            <TableCell numeric>{money(drawer.cash_counted)}</TableCell>
            <TableCell numeric className="max-sm:hidden">
              {money(drawer.cash_expected)}
            </TableCell>
            <VarianceCell amount={drawer.cash_variance} />
          </TableRow>
        ))}
      </TableBody>
      {drawers.length > 1 && (
        <TableFooter>
          <TableRow>
            <TableCell className="pl-0">Total Shifts</TableCell>
            <TableCell numeric>{money(counted)}</TableCell>
            <TableCell numeric className="max-sm:hidden">
              {money(expected)}
            </TableCell>
            <VarianceCell amount={counted - expected} />
          </TableRow>
        </TableFooter>
      )}
    </Table>
  )
}

/**
 * Shared by both tables, the footer included, so variances look alike everywhere. It may stand
 * below its users because they reach for it only when they are drawn, after the module has been
 * loaded.
 */
const VarianceCell = ({ amount }: { amount: number }) => (
  <TableCell numeric className="pr-0 font-semibold">
    <Variance amount={amount} />
  </TableCell>
)
