/*
 * Lets a waiter count the cash from their own sales and stores the result against what those sales
 * should have brought. The dialog mounts its content only while it is open and a waiter is active.
 * The middle component loads the takings of the open shift, and the count is mounted only once
 * they are there. It then goes from summary to counting to done, holding coins, notes and the id
 * of the count across the steps. An offline save is a success too, with its own message.
 */
import { useQuery } from '@tanstack/react-query'
import { LoaderCircle } from 'lucide-react'
import { type ReactNode, useRef, useState } from 'react'
import type { SignedInStaff } from '@/sale/saleSnapshot'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { roundCents } from '@/shared/money'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { MoneyCounter } from '../shift/MoneyCounter'
import { type CashCount, countedTotal } from '../shift/openShift'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { CountSheet } from './CountSheet'
import { NOTEWORTHY, signedAmount } from './count'
import { NotesField } from './NotesField'
import { shiftAtTill } from './shiftAtTill'
import { newWaiterCountId, readWaiterTakings, saveWaiterCount, type WaiterTakings } from './waiterCashUp'

/** What one waiter hands in. It closes no shift. */
export function WaiterCashUpDialog() {
  const { open, onOpenChange } = useTillDialog('waiterCashUp')
  const waiter = useTillState(({ staff }) => staff.activeWaiter)
  // Returning null unmounts everything below, so the next opening begins with a new id, no coins
  // and no notes.
  if (!open || !waiter) return null
  return (
    <CountSheet title={`Cash-Up — ${waiter.full_name ?? 'Staff'}`} onOpenChange={onOpenChange}>
      <WaiterCashUp waiter={waiter} onDone={() => onOpenChange(false)} />
    </CountSheet>
  )
}

function WaiterCashUp({ waiter, onDone }: { waiter: SignedInStaff; onDone: () => void }) {
  const till = useTill()
  // The waiter's id is part of the key, so one waiter's takings don't appear under another's name.
  // The query also runs offline, and its result is let go once the sheet has closed.
  const {
    data: takings,
    error,
    isPending,
    refetch,
  } = useQuery({
    queryKey: ['waiter takings', waiter.id],
    queryFn: async () => {
      const shift = await shiftAtTill(till)
      return shift && readWaiterTakings(shift, waiter.id)
    },
    gcTime: 0,
    networkMode: 'always',
  })
  // Without the figures each count would be stored as a surplus.
  if (error) return <LoadError what="The waiter's takings" error={error} onRetry={refetch} />
  if (isPending) return <Skeleton className="size-full" />
  // Null is a finished answer here: the till has no open shift, so there is nothing to count
  // against.
  if (!takings) return <EmptyState title="No shift is open at this till" />
  return (
    <>
      <p className="-mt-1 shrink-0 pb-2 text-muted-foreground text-sm tabular-nums">
        Shift started: {dateTime(takings.shift.openedAt)}
      </p>
      <WaiterCount takings={takings} waiter={waiter} onDone={onDone} />
    </>
  )
}

interface WaiterCountProps {
  takings: WaiterTakings
  waiter: SignedInStaff
  onDone: () => void
}

function WaiterCount({ takings, waiter, onDone }: WaiterCountProps) {
  // The function itself is handed to useState, which calls it once. Each retry therefore sends the
  // same id, and a count whose first answer was lost is not stored twice.
  const [id] = useState(newWaiterCountId)
  const [step, setStep] = useState<'summary' | 'count' | 'done'>('summary')
  const [coins, setCoins] = useState<CashCount>({})
  const [notes, setNotes] = useState('')
  const [isSaving, setSaving] = useState(false)
  // A ref changes at once, whereas isSaving reaches the button only with the next render. Two
  // quick presses could both get past the state, but not past this.
  const hasBegun = useRef(false)
  // Inside this component the name hides the imported counted function, which salesText uses
  // further down.
  const counted = countedTotal(coins)
  // Counted less expected: 100 in hand against 120 gives -20, a shortage. Rounding removes the
  // dust of floating point, which would otherwise make a matching count differ from zero and turn
  // red.
  const variance = roundCents(counted - takings.cash)
  // Only a difference beyond the limit asks for a note, in either direction. One that equals it
  // passes.
  const isFar = Math.abs(variance) > NOTEWORTHY

  // Saves the count, and resolves to false when it could only be kept on the device. After a
  // failure the lock and the busy state are released so that it can be submitted again with coins,
  // notes and id unchanged. After a success both stay set, and the done step offers no way back to
  // the form.
  async function submit() {
    if (hasBegun.current) return
    hasBegun.current = true
    setSaving(true)
    try {
      const person = { id: waiter.id, name: waiter.full_name }
      const isSent = await saveWaiterCount(takings, { id, waiter: person, coins, notes })
      notify.success(
        isSent ? 'Cash-up submitted successfully!' : 'Cash-up saved offline — will sync when online',
      )
      setStep('done')
    } catch (error) {
      notify.error(`Failed to submit cash-up: ${failureText(error)}`, { description: 'Submit it again.' })
      hasBegun.current = false
      setSaving(false)
    }
  }
  // Changing steps keeps this component mounted, so going back from the count loses neither coins
  // nor notes.
  if (step === 'summary') {
    return (
      <Step
        actions={
          <Button className={NEXT} onClick={() => setStep('count')}>
            Count Cash
          </Button>
        }
        onClose={onDone}
      >
        <Takings takings={takings} />
      </Step>
    )
  }
  // No onClose is passed, which leaves Done as the one button: the count is already stored, and
  // there is nothing to abandon.
  if (step === 'done') {
    return (
      <Step
        actions={
          <Button className={NEXT} onClick={onDone}>
            Done
          </Button>
        }
      >
        <h2 className="font-semibold text-3xl">Cash-Up Complete</h2>
        <p className="text-xl tabular-nums">Counted: {money(counted)}</p>
        <p className="text-xl tabular-nums">Expected: {money(takings.cash)}</p>
        <p className={cn('text-xl tabular-nums', variance !== 0 && 'text-destructive')}>
          Variance: {signedAmount(variance, '+R0.00')}
        </p>
      </Step>
    )
  }
  // Inputs and buttons are disabled while saving, so what is stored is what the screen shows. A
  // far variance blocks the submit button until the note holds more than blanks: by the R5 in the
  // warning, -20 needs one and -3 doesn't.
  return (
    <MoneyCounter
      title="Count Cash"
      count={coins}
      onChange={setCoins}
      disabled={isSaving}
      more={
        <NotesField
          label="Notes"
          value={notes}
          onChange={setNotes}
          disabled={isSaving}
          warning={
            isFar ? 'Variance exceeds R5. Please recount or add a note explaining the difference.' : null
          }
        />
      }
    >
      <dl className="mt-auto grid gap-1 tabular-nums *:flex *:items-baseline *:justify-between *:gap-3">
        <div>
          <dt>Expected Cash</dt>
          <dd>{money(takings.cash)}</dd>
        </div>
        <div className="font-semibold text-2xl">
          <dt className="font-normal text-base">Total Counted</dt>
          <dd>{money(counted)}</dd>
        </div>
        <div
          className={cn(
            'font-semibold text-4xl tracking-tight low:text-2xl',
            variance !== 0 && 'text-destructive',
          )}
        >
          <dt className="font-normal text-base tracking-normal">Variance</dt>
          <dd>{signedAmount(variance)}</dd>
        </div>
      </dl>
      <div className="flex gap-3">
        <Button
          variant="outline"
          className="h-18 px-6"
          disabled={isSaving}
          onClick={() => setStep('summary')}
        >
          Back
        </Button>
        <Button
          className="h-18 min-w-0 flex-1 shrink whitespace-normal px-2 text-xl leading-6"
          disabled={isSaving || (isFar && !notes.trim())}
          onClick={() => void submit()}
        >
          {isSaving && <LoaderCircle aria-hidden className="animate-spin" />}
          {isSaving ? 'Submitting…' : 'Submit Cash-Up'}
        </Button>
      </div>
    </MoneyCounter>
  )
}

/** Where the count has its own button: the finger stays. */
const NEXT = 'h-18 text-xl max-sm:flex-1 sm:w-80 lg:w-96'

/**
 * Leaving out onClose removes the Close button, as the last step does.
 */
interface StepProps {
  actions: ReactNode
  onClose?: () => void
  children: ReactNode
}

const Step = ({ actions, onClose, children }: StepProps) => (
  <>
    <div className="grid min-h-0 flex-1 content-center justify-items-center gap-4">{children}</div>
    <div className="flex justify-end gap-3">
      {onClose && (
        <Button variant="outline" className="h-18 px-8" onClick={onClose}>
          Close
        </Button>
      )}
      {actions}
    </div>
  </>
)

/**
 * Stands outside WaiterCount, so counted is the imported function here and not the sum of the
 * coins.
 */
const salesText = (count: number) => counted(count, 'sale')

function Takings({ takings }: { takings: WaiterTakings }) {
  const { sales, revenue, tips, cash, card, methods } = takings
  // What was paid neither in cash nor by card. Revenue of 240 with 120 cash and 110 card leaves
  // 10, for example a voucher that paid part of a split bill. Rounding keeps a stray fraction from
  // raising an Other row with nothing in it.
  const rest = roundCents(revenue - cash - card)
  // Split shows only its number of sales, because its money is already spread over the other rows:
  // a bill of 60 paid with 20 cash, 30 card and a voucher of 10 adds to all three. Other can
  // therefore appear with a count of zero but an amount.
  return (
    <>
      <Facts
        facts={[
          ['Total Sales', String(sales)],
          ['Total Revenue', money(revenue)],
          ['Tips Earned', money(tips)],
          ['Expected Cash', money(cash)],
        ]}
      />
      <h2 className="pt-4 font-medium text-lg">Payment Breakdown</h2>
      <Facts
        facts={[
          ['Cash', `${salesText(methods.cash.count)} — ${money(cash)}`],
          ['Card', `${salesText(methods.card.count)} — ${money(card)}`],
          ...(methods.split.count > 0 ? [['Split', salesText(methods.split.count)] as const] : []),
          // With the parts of split bills that are neither.
          ...(methods.other.count > 0 || rest !== 0
            ? [['Other', `${salesText(methods.other.count)} — ${money(rest)}`] as const]
            : []),
        ]}
      />
    </>
  )
}

/**
 * The name is also the React key, so it must not occur twice in one list.
 */
const Facts = ({ facts }: { facts: (readonly [name: string, value: string])[] }) => (
  <dl className="flex flex-wrap justify-center gap-x-16 gap-y-6 tabular-nums">
    {facts.map(([name, value]) => (
      <div key={name}>
        <dt className="text-muted-foreground text-sm">{name}</dt>
        <dd className="font-semibold text-2xl">{value}</dd>
      </div>
    ))}
  </dl>
)
