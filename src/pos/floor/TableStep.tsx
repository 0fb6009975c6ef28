/*
 * Shows the panel beside the floor plan that belongs to the current step: the choice of a purpose,
 * a prompt to tap a table, the guest count, or the question about closing. It has no state of its
 * own. Buttons either hand a new step to setStep or call one of the actions with the step's table,
 * and the parent decides what follows. Each step carries just the data its panel needs, so a guest
 * count can't exist without a table to seat.
 */
import { Minus, Plus, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/ui/Button'
import type { FloorTable } from './floor'

/** What the next tap on a table means, or what was tapped and is asked about. */
export type Step =
  | { name: 'choose' }
  | { name: 'pick'; purpose: 'move' | 'close' }
  | { name: 'move'; from: FloorTable }
  | { name: 'seat'; table: FloorTable; guests: number }
  | { name: 'close'; table: FloorTable; hasOrders: boolean }

interface TableStepProps {
  step: Step
  setStep: (step: Step) => void
  onOpenTable: (table: FloorTable) => void
  onSeat: (table: FloorTable, guests: number) => void
  onCloseTable: (table: FloorTable, hasOrders: boolean) => void
  waiterName?: string | null
  /**
   * True while an action runs for some table, not necessarily the one in this step.
   */
  isBusy: boolean
  /**
   * Holds back moving and closing only; seating guests and taking or recalling an order stay
   * possible without a line.
   */
  isOnline: boolean
}

/** Where a bill is paid, too: the finger finds the way on in the same corner. */
const MAIN = 'h-18 w-full text-xl'
const KEY = 'h-14 min-w-0 flex-1 px-2'

/**
 * Each kind of step has its own line below, and the test on its name is what lets TypeScript know
 * which fields are there.
 */
export function TableStep({ step, setStep, ...props }: TableStepProps) {
  // Shared by all steps but the first. It goes back to that one and calls no action, so whatever
  // the step held, such as the guest count, is dropped.
  const cancel = (
    <Button variant="outline" className={KEY} onClick={() => setStep({ name: 'choose' })}>
      Cancel
    </Button>
  )
  return (
    <div className="mt-auto grid gap-2 max-sm:order-2">
      {step.name === 'choose' && <Purposes isOnline={props.isOnline} onPick={setStep} />}
      {step.name === 'pick' && (
        <Asked
          title={step.purpose === 'move' ? 'Move which table?' : 'Close which table?'}
          buttons={cancel}
        />
      )}
      {step.name === 'move' && (
        <Asked title={`Moving Table ${step.from.table_number} — tap destination`} buttons={cancel} />
      )}
      {step.name === 'seat' && <Seat {...props} {...{ step, setStep, cancel }} />}
      {step.name === 'close' && <Close {...props} {...{ step, cancel }} />}
    </div>
  )
}

/**
 * The purpose is chosen before the table: these buttons only set the step, and the next tap on the
 * plan says which table is meant.
 */
function Purposes({ isOnline, onPick }: { isOnline: boolean; onPick: (step: Step) => void }) {
  return (
    <div className="flex gap-2">
      <Button
        variant="outline"
        className={KEY}
        disabled={!isOnline}
        onClick={() => onPick({ name: 'pick', purpose: 'move' })}
      >
        Move Table
      </Button>
      <Button
        variant="outline"
        className={KEY}
        disabled={!isOnline}
        onClick={() => onPick({ name: 'pick', purpose: 'close' })}
      >
        Close Table
      </Button>
    </div>
  )
}

interface AskedProps {
  title: ReactNode
  children?: ReactNode
  buttons: ReactNode
  main?: ReactNode
}

/**
 * One layout for all the questions: the smaller buttons in a row and the main one below them. The
 * prompts that wait for a tap on the plan leave out the main button.
 */
function Asked({ title, children, buttons, main }: AskedProps) {
  return (
    <section className="grid gap-3">
      <h3 className="flex items-center gap-2 pl-1 font-semibold text-lg leading-6">{title}</h3>
      {children}
      <div className="flex gap-2">{buttons}</div>
      {main}
    </section>
  )
}

/** Of a table whose seats nobody has entered. */
const MOST_GUESTS = 20

type SeatProps = Omit<TableStepProps, 'step'> & { step: Extract<Step, { name: 'seat' }>; cancel: ReactNode }

function Seat({ step, setStep, cancel, onSeat, waiterName, isBusy }: SeatProps) {
  const { table, guests } = step
  // Not ?? but ||, so a capacity of 0 counts as not entered, just like null, and allows 20 guests.
  const most = table.capacity || MOST_GUESTS
  // Keeps the count between 1 and the most: with 4 seats, 5 becomes 4 and 0 becomes 1, which is
  // why the minus button needs no disabled state. The new count goes into the parent's step
  // together with the same table.
  const count = (next: number) => setStep({ ...step, guests: Math.max(1, Math.min(next, most)) })
  return (
    <Asked
      title={`Seat Table ${table.table_number}`}
      buttons={cancel}
      main={
        <Button className={MAIN} disabled={isBusy} onClick={() => onSeat(table, guests)}>
          Seat {guests} Guest{guests > 1 && 's'}
        </Button>
      }
    >
      {waiterName && <p className="pl-1">{waiterName}</p>}
      <div className="flex items-center gap-1">
        <span className="flex-1 pl-1">
          Guests:
          {table.capacity && (
            <span className="block text-muted-foreground text-sm">{table.capacity} seats</span>
          )}
        </span>
        <Button
          variant="outline"
          aria-label="One guest less"
          className="size-14"
          onClick={() => count(guests - 1)}
        >
          <Minus className="size-5!" />
        </Button>
        <output className="min-w-10 text-center font-semibold text-2xl tabular-nums">{guests}</output>
        <Button
          variant="outline"
          aria-label="One guest more"
          className="size-14"
          disabled={guests === most}
          onClick={() => count(guests + 1)}
        >
          <Plus className="size-5!" />
        </Button>
      </div>
    </Asked>
  )
}

type CloseProps = Pick<TableStepProps, 'onOpenTable' | 'onCloseTable' | 'isBusy' | 'isOnline'> & {
  step: Extract<Step, { name: 'close' }>
  cancel: ReactNode
}

/**
 * The main button leads to the order, not to closing, in both cases. It also works without a line,
 * whereas closing is disabled until the tables are up to date.
 */
function Close({ step, cancel, onOpenTable, onCloseTable, isBusy, isOnline }: CloseProps) {
  // Worked out when the table was tapped and kept in the step. The wording and the value given to
  // onCloseTable therefore agree: whoever read the warning about voiding also sends hasOrders as
  // true.
  const { table, hasOrders } = step
  return (
    <Asked
      title={
        hasOrders ? (
          <>
            <TriangleAlert aria-hidden className="size-5 shrink-0 text-warning" />
            Table {table.table_number} — Pending Orders
          </>
        ) : (
          `Close Table ${table.table_number}?`
        )
      }
      buttons={
        <>
          {cancel}
          <Button
            variant="outline"
            className={`${KEY} ${hasOrders ? 'text-destructive' : ''}`}
            disabled={isBusy || !isOnline}
            onClick={() => onCloseTable(table, hasOrders)}
          >
            {hasOrders ? 'Force Close' : 'Close Table'}
          </Button>
        </>
      }
      main={
        <Button className={MAIN} disabled={isBusy} onClick={() => onOpenTable(table)}>
          {hasOrders ? 'Recall & Pay' : 'Take Order'}
        </Button>
      }
    >
      <p className="pl-1">
        {hasOrders
          ? 'This table has pending orders. You can recall the order to add items or process payment, or force-close with a manager override (pending orders will be voided).'
          : 'This table has no pending orders. Would you like to close it and make it available?'}
      </p>
    </Asked>
  )
}
