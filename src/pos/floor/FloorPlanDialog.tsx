/*
 * Shows the branch's floor plan in a dialog and turns taps on tables into seating, opening, moving
 * and closing. useSteps holds the state: a tap reaches choose, which either acts at once or sets
 * the next step, and TableStep shows that step with its buttons. The actions themselves come in as
 * props that resolve to true when done. While one runs, busyId blocks the tables and the buttons
 * that start another; afterwards the dialog closes or the steps begin again.
 */
import { useState } from 'react'
import { useOnline } from '@/core/connectivity/useOnline'
import { FloorSelector } from '@/floor/drawing/FloorSelector'
import { tableStatusColor } from '@/floor/drawing/TableShape'
import { clockTime } from '@/shared/clockTime'
import { State } from '@/ui/figures/State'
import { Dialog, DialogContent, DialogTitle } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { WHOLE } from '../payment/sheet'
import { FloorCanvas } from './FloorCanvas'
import { type Floor, type FloorTable, floorsToShow, isFree, tablesOn, useFloor } from './floor'
import { type Step, TableStep } from './TableStep'
import { TABLE_STATUS_LABELS } from './tableStatus'

interface FloorPlanProps {
  branchId: string
  /** The till's own table. */
  activeTableId?: string | null
  /** Who serves the guests that are seated now. */
  waiterName?: string | null
  /** Goods stand on the screen for that table. */
  isOnScreen: (table: FloorTable) => boolean
  /** Each true when it was done. */
  onOpenTable: (table: FloorTable) => Promise<boolean>
  onSeat: (table: FloorTable, guests: number) => Promise<boolean>
  onMove: (from: FloorTable, to: FloorTable) => Promise<boolean>
  onCloseTable: (table: FloorTable, hasOrders: boolean) => Promise<boolean>
}

interface FloorPlanDialogProps extends FloorPlanProps {
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** The branch's tables as they stand: guests are seated, their orders opened, moved and closed from here. */
export function FloorPlanDialog({ open, onOpenChange, ...props }: FloorPlanDialogProps) {
  // Kept here and not in FloorPlan, which is unmounted on closing: the chosen floor is still there
  // at the next opening, while a half-finished step is forgotten.
  const [floorId, setFloorId] = useState<string | null>(null)
  // Gone at once: fading out, it would keep the first dish from the till.
  if (!open) return null
  // Always open as far as Dialog is concerned, since the closed case has returned above. Closing
  // goes through onOpenChange to the parent, which holds the real state.
  return (
    <Dialog open onOpenChange={onOpenChange}>
      <DialogContent
        {...TAKES_NO_SCANS}
        className={WHOLE}
        holdsPage={false}
        aria-describedby={undefined}
        // The first table would look as if it were chosen.
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          ;(event.currentTarget as HTMLElement).focus()
        }}
      >
        <FloorPlan {...props} {...{ floorId, setFloorId }} onDone={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

interface ShownFloor {
  floorId: string | null
  setFloorId: (floorId: string) => void
  onDone: () => void
}

function FloorPlan({ floorId, setFloorId, onDone, ...props }: FloorPlanProps & ShownFloor) {
  // A floor that is there is shown even when an error is there too; the error takes the place of
  // the tables only when there is nothing to show.
  const { data: floor, error, refetch } = useFloor(props.branchId)
  const { choose, ...steps } = useSteps(floor?.tables ?? [], { ...props, onDone })
  const hasLine = useOnline()
  // Both are needed: the device may have a line while the tables still come from an old copy.
  // Before the first floor has arrived, the comparison with false fails too, so moving and closing
  // stay disabled.
  const isOnline = hasLine && floor?.isOld === false
  const floors = floor ? floorsToShow(floor) : []
  // The remembered floor may be gone from the list, or none may have been chosen yet; then the
  // first one is shown, and null when there are no floors at all.
  const shownId = floors.some(({ id }) => id === floorId) ? floorId : (floors[0]?.id ?? null)
  return (
    // On a hand-held till the tables stand between what is chosen above them and what is done below.
    <div className="flex min-h-0 flex-1 max-sm:flex-col max-sm:gap-2 max-sm:p-2">
      <div className="min-w-0 flex-1 p-2 max-sm:order-1 max-sm:min-h-0 max-sm:p-0">
        {floor ? (
          <Tables
            {...{ floor, floorId: shownId, step: steps.step, busyId: steps.busyId }}
            activeTableId={props.activeTableId}
            onChoose={choose}
          />
        ) : error ? (
          <LoadError what="The floor plan" error={error} onRetry={refetch} />
        ) : (
          <Skeleton className="size-full" />
        )}
      </div>
      <aside className="flex w-64 shrink-0 flex-col gap-3 border-l p-2 max-sm:contents xl:w-96">
        <DialogTitle className="flex h-10 items-center pl-1 text-xl">Floor Plan</DialogTitle>
        {floors.length > 0 && (
          <FloorSelector floors={floors} selectedFloorId={shownId} onSelect={setFloorId} />
        )}
        <Legend />
        {floor && !isOnline && <OldNote readAt={floor.readAt} />}
        <TableStep
          {...steps}
          waiterName={props.waiterName}
          isBusy={steps.busyId !== null}
          isOnline={isOnline}
        />
      </aside>
    </div>
  )
}

const CHOOSE: Step = { name: 'choose' }

/** What a tap on a table means depends on what was tapped before. */
function useSteps(
  tables: readonly FloorTable[],
  { isOnScreen, onDone, ...props }: FloorPlanProps & Pick<ShownFloor, 'onDone'>,
) {
  const [step, setStep] = useState(CHOOSE)
  const [busyId, setBusyId] = useState<string | null>(null)

  /** The plan stays until it is done: what is rung up meanwhile would go on the old order. */
  async function run(table: FloorTable, action: Promise<boolean>) {
    // Marks the table until the promise settles. The finally clears the mark after a rejection as
    // well, which would otherwise leave the whole plan disabled, and passes the rejection on.
    setBusyId(table.id)
    return action.finally(() => setBusyId(null))
  }
  /** Refused, the table isn't as it was when the waiter was asked about it. */
  async function take(table: FloorTable, action: Promise<boolean>) {
    // True closes the dialog, because the table's order is now the till's business. False leaves
    // the plan open at the first step, so that the table has to be tapped again.
    if (await run(table, action)) onDone()
    else setStep(CHOOSE)
  }
  const onOpenTable = (table: FloorTable) => void take(table, props.onOpenTable(table))
  const onSeat = (table: FloorTable, guests: number) => void take(table, props.onSeat(table, guests))
  // Closing a table leaves the dialog open, unlike opening or seating, and returns to the first
  // step whether it was done or refused.
  const onCloseTable = (table: FloorTable, hasOrders: boolean) =>
    void run(table, props.onCloseTable(table, hasOrders)).then(() => setStep(CHOOSE))

  // The destination is the one marked busy. When it isn't free, or the move is refused, the step
  // stays at move with the same origin, so another destination can be tapped straight away.
  async function move(from: FloorTable, to: FloorTable) {
    if (!isFree(to)) notify.error('Destination table must be available')
    // As it stands on the plan now: it may have ordered since it was chosen.
    else if (await run(to, props.onMove(tables.find(({ id }) => id === from.id) ?? from, to))) setStep(CHOOSE)
  }

  // A step under way goes before the table's own state. During a move the tap names the
  // destination, or calls the move off when it hits the origin. Otherwise the order of the tests
  // matters: a table that is on the screen just closes the plan, one with orders is opened, a free
  // one asks for the guests, and what remains, in use but without orders, is asked about closing.
  function choose(table: FloorTable) {
    // Goods on the screen count as orders even when the table has none listed yet, so closing such
    // a table brings up the warning about pending orders.
    const hasOrders = table.orders.length > 0 || isOnScreen(table)
    if (step.name === 'move') {
      if (step.from.id === table.id) setStep(CHOOSE)
      else void move(step.from, table)
    } else if (step.name === 'pick') {
      // Picking carries out nothing: for a move it fixes the origin and waits for a second tap,
      // for a close it leads to the question with its own button.
      const isMove = step.purpose === 'move'
      setStep(isMove ? { name: 'move', from: table } : { name: 'close', table, hasOrders })
      if (isMove) notify.info(`Select destination table for Table ${table.table_number}`)
    } else if (isOnScreen(table)) onDone()
    else if (hasOrders) onOpenTable(table)
    else if (isFree(table)) setStep({ name: 'seat', table, guests: 2 })
    else setStep({ name: 'close', table, hasOrders })
  }
  return { step, setStep, busyId, choose, onOpenTable, onSeat, onCloseTable }
}

interface TablesProps {
  floor: Floor
  floorId: string | null
  step: Step
  busyId: string | null
  activeTableId?: string | null
  onChoose: (table: FloorTable) => void
}

function Tables({ floor, floorId, ...props }: TablesProps) {
  const tables = tablesOn(floor, floorId)
  const fixtures = floor.fixtures.filter(({ floor_plan_id }) => floor_plan_id === floorId)
  if (tables.length + fixtures.length === 0) {
    // An old copy without a single table says nothing about the shop, so it mustn't claim that
    // none are configured. A floor that is empty while others have tables gets the plain message.
    const isUnknown = floor.isOld && floor.tables.length === 0
    return (
      <EmptyState
        title={isUnknown ? 'The tables show when the line is back' : 'No tables configured for this view'}
      />
    )
  }
  return <FloorCanvas tables={tables} fixtures={fixtures} {...props} />
}

function Legend() {
  return (
    <ul
      aria-label="Colours"
      className="low:hidden max-sm:hidden grid grid-cols-2 gap-x-2 gap-y-1 pl-1 text-sm xl:grid-cols-3"
    >
      {Object.entries(TABLE_STATUS_LABELS).map(([status, label]) => (
        <li key={status} className="flex items-center gap-1.5">
          <span
            className="size-3 shrink-0 rounded-xs"
            style={{ backgroundColor: tableStatusColor(status) }}
          />
          {label}
        </li>
      ))}
    </ul>
  )
}

/**
 * Without a reading time there is no earlier state to refer to, so the note says that the seating
 * is unknown instead of giving a clock time.
 */
function OldNote({ readAt }: Pick<Floor, 'readAt'>) {
  return (
    <p className="pl-1 text-sm">
      <State needs="soon">No connection</State>
      <br />
      {readAt ? `The tables as they were at ${clockTime(readAt)}.` : 'Who sits where is not known.'} Orders
      can still be taken.
    </p>
  )
}
