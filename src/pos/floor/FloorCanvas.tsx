/*
 * Draws the tables of one floor as buttons, either at their places on a plan that is scaled to the
 * room, or as wrapping rows when the screen is a phone's or the tables have no places. It decides
 * nothing about a tap: step and busyId come from the parent and set the highlights and what is
 * disabled, and the tapped table goes back through onChoose. Fitted measures the room for the
 * plan, and a timer draws everything again so that the seated times move on.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { FixtureShape } from '@/floor/drawing/FixtureShape'
import { TableShape } from '@/floor/drawing/TableShape'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { fastTapHandlers } from '@/ui/touch/fastTap'
import { PHONE, useMediaQuery } from '@/ui/useMediaQuery'
import { type Floor, type FloorTable, isFree, isInUse, isPlaced, placeOf, sizeInRows } from './floor'
import type { Step } from './TableStep'
import { formatSeatedTime, seatedBadgeVariant } from './tableStatus'

interface FloorCanvasProps {
  tables: FloorTable[]
  fixtures: Floor['fixtures']
  step: Step
  /** Of the table that something is being done with. */
  busyId: string | null
  activeTableId?: string | null
  onChoose: (table: FloorTable) => void
}

const WIDTH = 800
const HEIGHT = 600
/** For the chairs. A finger that hits one means the table. */
const MARGIN = 20
const REDRAWN_EVERY_MS = 30_000

/** The tables where they stand, as large as there is room. */
export function FloorCanvas({ tables, fixtures, ...props }: FloorCanvasProps) {
  // The badges work out the seated time while rendering, so without this they would stand still
  // until some prop changed.
  useRedraw(REDRAWN_EVERY_MS)
  const isHandheld = useMediaQuery(PHONE)
  // Nobody could hit a table on a plan as narrow as a hand.
  if (isHandheld || !isPlaced(tables, fixtures.length)) {
    // Only the tables are drawn here; the fixtures mean nothing without their places. Each table
    // gets a square sized by its capacity instead of its width and height on the plan.
    return (
      <div className="flex h-full flex-wrap content-center-safe justify-center gap-2 overflow-y-auto">
        {tables.map((table) => {
          const size = sizeInRows(table.capacity)
          return <Table key={table.id} table={table} width={size} height={size} {...props} />
        })}
      </div>
    )
  }
  return (
    <Fitted>
      {fixtures.map(({ id, fixture_type, pos_x, pos_y, width, height, rotation }) => (
        <div
          key={id}
          className="pointer-events-none absolute"
          style={{ left: pos_x, top: pos_y, transform: `rotate(${rotation}deg)` }}
        >
          <FixtureShape type={fixture_type} width={width} height={height} />
        </div>
      ))}
      {tables.map((table) => {
        // The button in Table has MARGIN as padding on all sides, so its wrapper starts that much
        // earlier: for a table at x 100 the wrapper stands at 80 and the drawn shape begins at 100
        // again.
        const { x, y, width, height } = placeOf(table)
        return (
          <div key={table.id} className="absolute" style={{ left: x - MARGIN, top: y - MARGIN }}>
            <Table table={table} width={width} height={height} {...props} />
          </div>
        )
      })}
    </Fitted>
  )
}

type TableProps = Omit<FloorCanvasProps, 'tables' | 'fixtures'> & {
  table: FloorTable
  width: number
  height: number
}

function Table({ table, width, height, step, busyId, activeTableId, onChoose }: TableProps) {
  const isMoving = step.name === 'move' && step.from.id === table.id
  // Only a hint: a table that isn't free can be tapped during a move as well, and the parent's
  // handler refuses it.
  const isDestination = step.name === 'move' && isFree(table)
  const isAsked = (step.name === 'seat' || step.name === 'close') && step.table.id === table.id
  // While a table is being picked to move or close, those not in use are dimmed and can't be
  // tapped. A busyId disables the whole floor, whichever table it names.
  const isLeftOut = step.name === 'pick' && !isInUse(table)
  const showsTime = table.seated_at && !['available', 'closed'].includes(table.status)
  return (
    <button
      type="button"
      disabled={busyId !== null || isLeftOut}
      aria-label={`Table ${table.table_number}`}
      className={cn(
        'pressable-tile focus-ring block rounded-lg',
        (isMoving || busyId === table.id) && 'animate-pulse',
        isMoving && 'ring-4 ring-warning ring-inset',
        isDestination && 'ring-3 ring-success ring-inset',
        isLeftOut && 'opacity-40',
      )}
      style={{ padding: MARGIN }}
      {...fastTapHandlers(() => onChoose(table))}
    >
      <TableShape
        tableNumber={table.table_number}
        capacity={table.capacity}
        shape={table.shape}
        width={width}
        height={height}
        status={table.status}
        guestCount={table.guest_count}
        waiterName={table.waiter_name}
        isSelected={table.id === activeTableId || isMoving || isAsked}
      >
        {showsTime && (
          <Badge
            variant={seatedBadgeVariant(table.seated_at!)}
            className="px-1.5 py-0 tabular-nums leading-4"
          >
            {formatSeatedTime(table.seated_at!)}
          </Badge>
        )}
      </TableShape>
    </button>
  )
}

/** The plan has a size of its own; screens have others. */
function Fitted({ children }: { children: ReactNode }) {
  const room = useRef<HTMLDivElement>(null)
  // At 0 the plan takes no space and shows nothing until the room has been measured.
  const [scale, setScale] = useState(0)
  useEffect(() => {
    // A ResizeObserver also reports once when it starts observing, so the first scale comes from
    // here too.
    const observer = new ResizeObserver(([entry]) => {
      const { width, height } = entry!.contentRect
      // The smaller ratio wins so that the whole plan fits: a room of 1200 by 600 gives min(1.5,
      // 1) = 1 and leaves space at the sides.
      setScale(Math.min(width / WIDTH, height / HEIGHT))
    })
    observer.observe(room.current!)
    return () => observer.disconnect()
  }, [])
  // A CSS transform doesn't change the space an element takes in the layout. The middle box
  // therefore has the scaled size, for the grid to centre, and the inner one keeps 800 by 600 and
  // is scaled from its top left corner.
  return (
    <div ref={room} className="grid size-full place-items-center overflow-hidden">
      <div style={{ width: WIDTH * scale, height: HEIGHT * scale }}>
        <div
          className="relative origin-top-left bg-[radial-gradient(var(--border-base)_1px,transparent_1px)] bg-size-[20px_20px]"
          style={{ width: WIDTH, height: HEIGHT, transform: `scale(${scale})` }}
        >
          {children}
        </div>
      </div>
    </div>
  )
}

function useRedraw(everyMs: number): void {
  // The number itself is never read; a new value is what makes React render the calling component
  // again.
  const [, redraw] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => redraw((count) => count + 1), everyMs)
    return () => clearInterval(timer)
  }, [everyMs])
}
