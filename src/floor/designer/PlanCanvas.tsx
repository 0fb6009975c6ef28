import {
  type CSSProperties,
  type MouseEvent,
  memo,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useRef,
  useState,
} from 'react'
import { cn } from '@/ui/cn'
import { FixtureShape } from '../drawing/FixtureShape'
import { type Grip, ResizeHandle } from '../drawing/ResizeHandle'
import { TableShape } from '../drawing/TableShape'
import type { PosTable } from '../tables/tables'
import { CANVAS_HEIGHT, CANVAS_WIDTH, draggedTo, type Fixture, type Placement, resized } from './layout'
import { fixtureLabel } from './palette'

interface PlanCanvasProps {
  tables: readonly PosTable[]
  fixtures: readonly Fixture[]
  colourOf: (table: PosTable) => string | null | undefined
  selectedId: string | null
  onSelect: (id: string | null) => void
  onPlace: (id: string, place: Partial<Placement>) => void
}

/** For the chairs: a finger that hits one means the table. */
const MARGIN = 16
/** A finger that only taps moves a little. */
const SLACK = 5

interface Press {
  id: string
  grip?: Grip
  from: [x: number, y: number]
  /** As it stood when it was pressed. */
  item: Placement
  isMoving: boolean
}

/** The floor at its natural size, or smaller where there is less room. Follows a mouse, a pen and a finger alike. */
export function PlanCanvas({ tables, fixtures, colourOf, selectedId, onSelect, onPlace }: PlanCanvasProps) {
  const room = useRef<HTMLDivElement>(null)
  const scale = useScale(room)
  const press = useRef<Press>(null)

  /** In units of the canvas, wherever the page has been scrolled to meanwhile. */
  function pointAt({ currentTarget, clientX, clientY }: PointerEvent): [number, number] {
    const { left, top, width } = currentTarget.getBoundingClientRect()
    const unit = width / CANVAS_WIDTH
    return [(clientX - left) / unit, (clientY - top) / unit]
  }

  function pick(event: PointerEvent<HTMLDivElement>) {
    if (!event.isPrimary || event.button !== 0) return
    const id = idAt(event)
    const item = [...tables, ...fixtures].find((each) => each.id === id)
    press.current = null
    if (!id || !item) return
    onSelect(id)
    const grip = (event.target as Element).closest<HTMLElement>('[data-grip]')?.dataset.grip as
      | Grip
      | undefined
    press.current = { id, grip, from: pointAt(event), item, isMoving: false }
    event.currentTarget.setPointerCapture(event.pointerId)
  }

  function drag(event: PointerEvent<HTMLDivElement>) {
    const held = press.current
    if (!held || !event.currentTarget.hasPointerCapture(event.pointerId)) return
    const [x, y] = pointAt(event)
    const travel: [number, number] = [x - held.from[0], y - held.from[1]]
    held.isMoving ||= Math.hypot(...travel) > SLACK
    if (!held.isMoving) return
    const { id, grip, item } = held
    onPlace(
      id,
      grip ? resized(item, grip, travel) : draggedTo(item.pos_x + travel[0], item.pos_y + travel[1]),
    )
  }

  function click(event: MouseEvent<HTMLDivElement>) {
    // By the keyboard nothing was pressed before.
    if (event.detail === 0) onSelect(idAt(event))
    else if (!press.current) onSelect(null)
  }

  return (
    <div ref={room} style={{ height: CANVAS_HEIGHT * scale }} className="overflow-hidden rounded-md border">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: what can be pressed are the buttons in it */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: keys reach it as clicks on these buttons */}
      <div
        className="relative origin-top-left bg-[radial-gradient(var(--border-base)_1px,transparent_1px)] bg-size-[20px_20px]"
        style={{ width: CANVAS_WIDTH, height: CANVAS_HEIGHT, transform: `scale(${scale})` }}
        onPointerDown={pick}
        onPointerMove={drag}
        onClick={click}
      >
        {tables.length === 0 && (
          <p className="absolute inset-x-0 top-1/4 text-center text-muted-foreground">
            Drag tables to position them on the floor plan
          </p>
        )}
        {fixtures.map((fixture) => (
          <FixtureItem key={fixture.id} fixture={fixture} isSelected={fixture.id === selectedId} />
        ))}
        {tables.map((table) => (
          <TableItem
            key={table.id}
            table={table}
            colour={colourOf(table)}
            isSelected={table.id === selectedId}
          />
        ))}
      </div>
    </div>
  )
}

const idAt = ({ target }: MouseEvent): string | null =>
  (target as Element).closest<HTMLElement>('[data-item]')?.dataset.item ?? null

/** Only what is dragged is drawn again: a full floor has a hundred of these. */
const TableItem = memo(function TableItem(props: {
  table: PosTable
  colour: string | null | undefined
  isSelected: boolean
}) {
  const { table, colour, isSelected } = props
  const { width, height } = table
  return (
    <Item item={table} margin={MARGIN} label={`Table ${table.table_number}`} isSelected={isSelected}>
      <TableShape
        tableNumber={table.table_number}
        capacity={table.capacity}
        shape={table.shape}
        sectionColor={colour}
        {...{ width, height, isSelected }}
      />
    </Item>
  )
})

const FixtureItem = memo(function FixtureItem(props: { fixture: Fixture; isSelected: boolean }) {
  const { fixture, isSelected } = props
  const { fixture_type: type, width, height } = fixture
  return (
    <Item item={fixture} margin={0} label={fixtureLabel(type)} isSelected={isSelected}>
      <FixtureShape {...{ type, width, height, isSelected }} />
    </Item>
  )
})

interface ItemProps {
  item: Placement & { id: string }
  margin: number
  label: string
  isSelected: boolean
  children: ReactNode
}

function Item({ item, margin, label, isSelected, children }: ItemProps) {
  const style: CSSProperties = {
    left: item.pos_x - margin,
    top: item.pos_y - margin,
    padding: margin,
    transform: item.rotation ? `rotate(${item.rotation}deg)` : undefined,
  }
  return (
    <button
      type="button"
      data-item={item.id}
      aria-label={label}
      aria-pressed={isSelected}
      style={style}
      className={cn(
        'absolute block cursor-grab touch-none select-none rounded-lg text-left focus-visible:focus-ring active:cursor-grabbing',
        // A wall is thinner than a finger.
        'after:absolute after:inset-1/2 after:size-full after:min-h-8 after:min-w-8 after:-translate-1/2',
        // New tables land in the middle, where another may stand: the finger takes the one that was chosen.
        isSelected && 'z-10',
      )}
    >
      <div className="relative">
        {children}
        {isSelected && (['se', 'e', 's'] as const).map((grip) => <ResizeHandle key={grip} position={grip} />)}
      </div>
    </button>
  )
}

function useScale(room: React.RefObject<HTMLDivElement | null>): number {
  const [scale, setScale] = useState(1)
  useEffect(() => {
    const observer = new ResizeObserver(([entry]) =>
      setScale(Math.min(1, entry!.contentRect.width / CANVAS_WIDTH)),
    )
    observer.observe(room.current!)
    return () => observer.disconnect()
  }, [room])
  return scale
}
