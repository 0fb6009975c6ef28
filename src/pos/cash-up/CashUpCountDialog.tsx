/*
 * Lets a cashier count the drawer and the other tenders, sets the count against the expected
 * amounts and saves it. The typed entry comes from a draft for the shift and the expected amounts
 * from a query; compareCount joins the two on each render, so the sums on the screen follow from
 * those two sources. Submitting hands that same drawer and entry to saveCount. If the expected
 * amounts have changed by then, the dialog stays for another look; otherwise the till goes on to
 * the log-out or to the next dialog, depending on whether the count closes the shift.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { LoaderCircle } from 'lucide-react'
import { useRef, useState } from 'react'
import type { CachedPayout } from '@/device/drawerPayouts'
import { failureText } from '@/shared/failures/failures'
import { money } from '@/shared/officeText'
import type { Drawer, Shift } from '@/terminal/cashup/drawer'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { AmountInput } from '../payment/AmountInput'
import { DrawerPayoutsList } from '../payouts/DrawerPayoutsList'
import { MoneyCounter } from '../shift/MoneyCounter'
import { leaveTill } from '../till/gates/leaveTill'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { CountHints, CountWarnings } from './CountNotices'
import { CountSheet } from './CountSheet'
import {
  COUNTED_TENDERS,
  type Compared,
  type CountEntry,
  type CountResult,
  compareCount,
  NOTEWORTHY,
  signedAmount,
  TENDER_LABELS,
} from './count'
import { useCountDraft } from './countDraft'
import { drawerQuery } from './drawerQuery'
import { NotesField } from './NotesField'
import { finishLastCount, saveCount } from './saveCount'

/** Counts the drawer at the end of a shift. What has been counted stays when it is closed, and when the power fails. */
export function CashUpCountDialog() {
  const { open, input, onOpenChange } = useTillDialog('cashUp')
  // Count is mounted only while the dialog is open and has its input, so its hooks have a shift to
  // work with and its saving state starts afresh at every opening.
  if (!open || !input) return null
  return (
    <CountSheet title="Cash-Up Count" onOpenChange={onOpenChange}>
      <Count {...input} onCancel={() => onOpenChange(false)} />
    </CountSheet>
  )
}

interface CountProps {
  shift: Shift
  /**
   * True saves the count as 'close_shift' and ends by leaving the till; false saves it as
   * 'cash_up' and goes on to the cashUpDone dialog.
   */
  closesShift: boolean
  onCancel: () => void
}

function Count({ shift, closesShift, onCancel }: CountProps) {
  const [entry, change] = useCountDraft(shift)
  const {
    data: drawer,
    error,
    refetch,
  } = useQuery({
    ...drawerQuery(shift),
  })
  const { isSaving, submit } = useSubmit(shift, closesShift)
  // Stands below all the hooks, because React needs the same hooks in the same order on every
  // render. Until the draft is there, nothing is drawn that could be typed into.
  if (!entry) return null
  // Undefined until the drawer has been read. The denominations can be counted before that, as
  // they need only the entry; the other tenders, the pay-outs and the Submit button wait for the
  // drawer.
  const result = drawer && compareCount(drawer, entry)
  return (
    <MoneyCounter
      title="Count Denominations"
      count={entry.coins}
      onChange={(coins) => change({ coins })}
      disabled={isSaving}
      more={
        <>
          <CountWarnings shift={shift} />
          {result && <OtherTenders {...{ entry, change, result }} disabled={isSaving} />}
          <NotesField
            value={entry.notes}
            onChange={(notes) => change({ notes })}
            disabled={isSaving}
            warning={
              result && Math.abs(result.grand.variance) > NOTEWORTHY
                ? 'Significant total variance across tenders. Recount or add a note explaining the discrepancy.'
                : null
            }
          />
          {drawer && <Payouts payouts={drawer.payouts} onChanged={refetch} />}
          <CountHints shift={shift} drawer={drawer} />
        </>
      }
    >
      {error && <LoadError what="What the drawer should hold" error={error} onRetry={refetch} />}
      <div className="mt-auto grid grid-cols-1 gap-3">
        <Summary drawer={drawer} result={result} />
        {/* The sums above scroll where a pay-out or a failure makes them longer. */}
        <div className="flex gap-2 bg-card md:sticky md:bottom-0">
          <Button variant="outline" className="h-18 px-4" disabled={isSaving} onClick={onCancel}>
            Cancel
          </Button>
          <Button
            className="h-18 min-w-0 flex-1 shrink whitespace-normal px-2 text-xl leading-6"
            disabled={isSaving || !drawer}
            onClick={() => drawer && void submit(drawer, entry)}
          >
            {isSaving && <LoaderCircle aria-hidden className="animate-spin" />}
            {isSaving ? 'Saving...' : 'Submit Cash Count'}
          </Button>
        </div>
      </div>
    </MoneyCounter>
  )
}

/**
 * Keeps the state of saving. The drawer and the entry come in as arguments of submit, so what is
 * saved is what the button was drawn with.
 */
function useSubmit(shift: Shift, closesShift: boolean) {
  const till = useTill()
  const queryClient = useQueryClient()
  const [isSaving, setSaving] = useState(false)
  // Two taps can come before the screen has been drawn again.
  const hasBegun = useRef(false)

  async function submit(drawer: Drawer, entry: CountEntry) {
    if (hasBegun.current) return
    // A ref changes at once, while setSaving shows only in the next render: a second tap before
    // that would still find isSaving false and save the count again.
    hasBegun.current = true
    setSaving(true)
    try {
      const saved = await saveCount(till, drawer, entry, closesShift ? 'close_shift' : 'cash_up')
      if ('changed' in saved) {
        // Written under the key that Count reads, the newer drawer redraws the sums without
        // another fetch, and the entry isn't touched. With 480.00 counted against 500.00 the
        // difference was 20.00; if 530.00 is expected now, it shows 50.00 and the cashier has to
        // submit once more.
        queryClient.setQueryData(drawerQuery(shift).queryKey, saved.changed)
        notify.warning('The expected amounts have changed since. Look at the difference, then submit again.')
        return
      }
      if (closesShift) {
        notify.success('Shift closed. Logging out...')
        // Awaited in turn: leaveTill begins only when finishLastCount has resolved, and the button
        // stays disabled until both are through.
        await finishLastCount(till)
        await leaveTill(till)
      } else {
        till.close('cashUp')
        // Not awaited, so saving ends here and not when the next dialog is answered. The cash
        // figures are those that saveCount returned, not those worked out for the screen.
        void till.ask('cashUpDone', { shift, cash: saved.result.tenders.cash })
      }
    } catch (error) {
      notify.error(`Cash-up not saved: ${failureText(error)}`, {
        description: 'Your count is still here: submit it again.',
      })
    } finally {
      // Runs after the early return for changed amounts as well; otherwise the second submit asked
      // for there would be ignored.
      hasBegun.current = false
      setSaving(false)
    }
  }
  return { isSaving, submit }
}

/**
 * Over and short get the same colour. A balanced amount gives false, which cn leaves out. The test
 * is for exactly zero, so even a remainder far below a cent would be coloured.
 */
const varianceColour = (variance: number) => variance !== 0 && 'text-destructive'

/** Always in sight. Its place is kept while the device adds up. */
function Summary({ drawer, result }: { drawer?: Drawer; result?: CountResult }) {
  const cash = result?.tenders.cash
  const row = 'flex items-baseline justify-between gap-3'
  // Only undefined gives the dots. Zero is a real amount and is printed as money, so an empty
  // drawer doesn't look like one that is still being added up.
  const amount = (value: number | undefined) => (value === undefined ? '…' : money(value))
  return (
    <dl className="grid gap-0.5 tabular-nums">
      <div className={cn(row, 'text-muted-foreground text-sm')}>
        <dt>Opening Float</dt>
        <dd>{amount(drawer?.openingFloat)}</dd>
      </div>
      {drawer && drawer.drawerPayoutsTotal > 0 && (
        <div className={cn(row, 'text-muted-foreground text-sm')}>
          <dt>Less: Pay-outs from drawer</dt>
          <dd>{money(-drawer.drawerPayoutsTotal)}</dd>
        </div>
      )}
      <div className={row}>
        <dt>Expected Cash in Drawer</dt>
        <dd>{amount(cash?.expected)}</dd>
      </div>
      <div className={cn(row, 'font-semibold text-2xl')}>
        <dt className="font-normal text-base">Cash Counted</dt>
        <dd>{amount(cash?.counted)}</dd>
      </div>
      <div
        className={cn(
          row,
          'font-semibold text-3xl tracking-tight low:text-2xl',
          cash && varianceColour(cash.variance),
        )}
      >
        <dt className="font-normal text-base tracking-normal">Cash Variance</dt>
        <dd>{cash ? signedAmount(cash.variance) : '…'}</dd>
      </div>
      <div className={cn(row, 'text-muted-foreground text-sm')}>
        <dt>Grand Counted (all tenders)</dt>
        <dd>{amount(result?.grand.counted)}</dd>
      </div>
      <div className={cn(row, 'text-muted-foreground text-sm')}>
        <dt>Grand Expected (day total)</dt>
        <dd>{amount(result?.grand.expected)}</dd>
      </div>
      <div className={cn(row, result && varianceColour(result.grand.variance))}>
        <dt>Grand Variance</dt>
        <dd>{result ? signedAmount(result.grand.variance, 'All Tenders Balanced') : '…'}</dd>
      </div>
    </dl>
  )
}

interface EntryProps {
  entry: CountEntry
  /**
   * Takes just the fields of the entry that change. The tenders are one such field, so they are
   * handed over as a whole object.
   */
  change: (changes: Partial<CountEntry>) => void
  disabled: boolean
}

/**
 * Each field passes on a new tenders object with its own text replaced, so the amounts typed for
 * the others go along with it. A tender without an entry shows as an empty text, which keeps the
 * input controlled from the start.
 */
function OtherTenders({ entry, change, result, disabled }: EntryProps & { result: CountResult }) {
  // This tender gets a line of text and no field. The line shows for any expected amount but zero,
  // so a negative one, as after refunds, appears too.
  const { other } = result.tenders
  return (
    <section aria-labelledby="other-tenders" className="grid gap-1 pt-1">
      <h2 id="other-tenders" className="font-medium">
        Other Tender Totals
      </h2>
      <p className="text-muted-foreground text-sm">
        Capture totals from card machines, EFT slips, vouchers and account charges to reconcile against
        expected.
      </p>
      <div className="grid grid-cols-2 gap-x-4 gap-y-2 lg:grid-cols-3">
        {COUNTED_TENDERS.map((tender) => (
          <TenderField
            key={tender}
            label={TENDER_LABELS[tender]}
            value={entry.tenders[tender] ?? ''}
            compared={result.tenders[tender]}
            disabled={disabled}
            onChange={(text) => change({ tenders: { ...entry.tenders, [tender]: text } })}
          />
        ))}
      </div>
      {other.expected !== 0 && (
        <p className="text-muted-foreground text-sm tabular-nums">
          Paid online: {money(other.expected)}. Nobody can count it here, so it is taken as it is.
        </p>
      )}
    </section>
  )
}

interface TenderFieldProps {
  label: string
  /**
   * The text as typed and not a number, so that a half-typed amount such as "12." survives the
   * next render.
   */
  value: string
  compared: Compared
  disabled: boolean
  onChange: (text: string) => void
}

/**
 * Focus selects the whole amount, so the first digit replaces it: over 150.00, an 8 gives 8 and
 * not 150.008. The expected amount and the difference below follow each change, as the result is
 * worked out anew from the entry.
 */
function TenderField({ label, value, compared, disabled, onChange }: TenderFieldProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: AmountInput holds the field.
    <label className="grid content-start gap-1">
      <span className="truncate text-sm">{label}</span>
      <AmountInput
        placeholder="0.00"
        value={value}
        disabled={disabled}
        onFocus={(event) => event.currentTarget.select()}
        onChange={onChange}
      />
      <span className="flex flex-wrap justify-between gap-x-2 whitespace-nowrap text-muted-foreground text-sm tabular-nums">
        <span>Expected {money(compared.expected)}</span>
        <span className={cn(varianceColour(compared.variance))}>{signedAmount(compared.variance, 'OK')}</span>
      </span>
    </label>
  )
}

/** A wrong pay-out is often what a difference comes from. */
function Payouts({ payouts, onChanged }: Pick<Drawer, 'payouts'> & { onChanged: () => unknown }) {
  const till = useTill()
  // Before somebody has signed in, the dialog that corrects one isn't there.
  const mayEdit = useTillState(({ staff }) => staff.staffSessionStarted)
  // Comes after both hooks, so that the first pay-out can appear later without changing their
  // order.
  if (payouts.length === 0) return null
  // Waits for the correcting dialog and then has the drawer read again, since a pay-out changes
  // the cash that is expected. The dialog's answer isn't looked at: one read too many does no
  // harm, while a missed one would leave old sums on the screen.
  async function edit(corrected: CachedPayout) {
    await till.ask('payFromDrawer', { corrected })
    onChanged()
  }
  return <DrawerPayoutsList payouts={payouts} onChanged={onChanged} onEdit={mayEdit ? edit : undefined} />
}
