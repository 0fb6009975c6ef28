import { X } from 'lucide-react'
import {
  type CSSProperties,
  type KeyboardEvent,
  memo,
  type ReactNode,
  type RefObject,
  useId,
  useRef,
  useState,
} from 'react'
import { newId } from '@/shared/ids'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import type { BoundField } from '@/ui/fields/Form'
import { isSame } from './formValues'

/** The id is made here, once, so that a line that was sent twice stands once. */
export type AnyLine = { id: string }

type ColumnBase = {
  label: string
  /** In pixels. The first column takes what the others leave. */
  width?: number
  numeric?: boolean
}

type TypedColumn<Line> = {
  [Name in keyof Line & string]: ColumnBase & {
    name: Name
    /** A control, as in `FormField`. `change` sets other fields of the same line, such as the cost of a product. */
    field: (field: BoundField<Line[Name]>, line: Line, change: (changes: Partial<Line>) => void) => ReactNode
  }
}[keyof Line & string]

type ReadColumn<Line> = ColumnBase & { name?: undefined; field?: undefined; text: (line: Line) => ReactNode }

export type LineColumn<Line> = TypedColumn<Line> | ReadColumn<Line>

export type LineFaults = Record<string, { message?: string } | undefined>

/** A line that is done reads like text. Its fields show themselves to whoever wants to change it, and may. */
const QUIET = cn(
  'border-hairline border-b sm:[&_input:not(:hover,:focus,[aria-invalid=true])]:border-transparent sm:[&_input]:bg-transparent',
  '[&_[role=combobox]:disabled]:border-transparent [&_[role=combobox]:disabled]:bg-transparent! [&_[role=combobox]:disabled>svg]:hidden',
  '[&_input:disabled]:bg-transparent! max-sm:[&_input:disabled]:h-auto max-sm:[&_input:disabled]:px-0',
)

/** What a column without a width keeps before the lines scroll sideways: on a tablet a product would else have no name. */
const LEAST_WIDTH = 130
const REMOVE_WIDTH = 20
/** As `gap-x-7`. */
const GAP = 28

/** On a phone the first column has a row to itself. The last one takes what the others leave of theirs. */
const LAST_ON_PHONE = ['', 'max-sm:col-span-3', 'max-sm:col-span-2 max-sm:col-end-4']

/** Enter passes by what is hardly ever changed. */
const CONTROLS = 'input, button[role=combobox]:not([data-passed]), textarea'

interface LinesProps<Line extends AnyLine> {
  lines: readonly Line[]
  onChange: (lines: Line[]) => void
  columns: readonly LineColumn<Line>[]
  /** What the next line begins with. With it, the next line is always open. */
  empty?: Omit<Line, 'id'>
  /** What belongs to a line and has no room in its columns. */
  under?: (line: Line, change: (changes: Partial<Line>) => void) => ReactNode
  /** Enter in the last field, where no further line is open. */
  onEnd?: () => void
  faults?: readonly LineFaults[]
  ref?: RefObject<HTMLDivElement | null>
  /** Stands below the lines. */
  children?: ReactNode
}

/** The lines of a document, one field beside the other. Enter goes on to the next field. */
export function Lines<Line extends AnyLine>(props: LinesProps<Line>) {
  const { lines, onChange, columns, empty, under, onEnd, faults, children } = props
  const [next, setNext] = useState(() => empty && ({ ...empty, id: newId() } as Line))
  const ownList = useRef<HTMLDivElement>(null)
  const list = props.ref ?? ownList

  /** A control may report twice in a row: what was chosen, and what it brings along. */
  const latest = useRef(lines)
  latest.current = lines
  function set(changed: Line[]) {
    latest.current = changed
    onChange(changed)
  }
  function change({ id }: Line, changes: Partial<Line>) {
    if (latest.current.some((line) => line.id === id)) {
      return set(latest.current.map((line) => (line.id === id ? { ...line, ...changes } : line)))
    }
    set([...latest.current, { ...next!, ...changes }])
    setNext({ ...empty, id: newId() } as Line)
  }
  function remove(line: Line, place: number) {
    set(lines.filter(({ id }) => id !== line.id))
    // The button that was pressed is gone, and the one in its place belongs to the next line.
    requestAnimationFrame(() => rowAt(list.current, place)?.querySelector<HTMLElement>(CONTROLS)?.focus())
  }

  const acts = useRef<Acts<Line>>(null!)
  acts.current = { change, remove, onEnd }

  const widths = columns.map(({ width }) => (width ? `${width}px` : 'minmax(0,1fr)'))
  const least = columns.reduce((sum, { width = LEAST_WIDTH }) => sum + width + GAP, REMOVE_WIDTH)
  const grid = {
    '--columns': `${widths.join(' ')} ${REMOVE_WIDTH}px`,
    '--least': `${least}px`,
  } as CSSProperties
  return (
    // Fields reach as far beyond their columns as this one beyond its place.
    <div ref={list} style={grid} data-lines className="sm:-mx-3 sm:overflow-x-auto sm:px-3">
      <div
        aria-hidden
        className="grid min-w-(--least) grid-cols-(--columns) gap-x-7 border-b pt-4 pb-2 text-muted-foreground text-xs max-sm:hidden"
      >
        {columns.map(({ label, numeric }) => (
          <span key={label} className={cn(numeric && 'text-right')}>
            {label}
          </span>
        ))}
      </div>
      {(next ? [...lines, next] : lines).map((line, place) => (
        <LineRow
          key={line.id}
          line={line}
          place={place}
          isOpen={line === next}
          columns={columns}
          under={under}
          faults={faults?.[place]}
          acts={acts}
        />
      ))}
      {children}
    </div>
  )
}

interface Acts<Line extends AnyLine> {
  change: (line: Line, changes: Partial<Line>) => void
  remove: (line: Line, place: number) => void
  onEnd?: () => void
}

interface LineRowProps<Line extends AnyLine> extends Pick<LinesProps<Line>, 'columns' | 'under'> {
  line: Line
  place: number
  /** Nothing has been typed there yet. */
  isOpen: boolean
  faults: LineFaults | undefined
  acts: RefObject<Acts<Line>>
}

/** The form hands out a new copy of all lines with every key that is typed. */
const isDrawn = ({ line: before, ...rest }: LineRowProps<AnyLine>, { line, ...now }: LineRowProps<AnyLine>) =>
  isSame(before, line) &&
  Object.entries(now).every(([name, value]) => rest[name as keyof typeof rest] === value)

/** Of a hundred lines only the one has to be drawn in which somebody types. */
const LineRow = memo(function LineRow<Line extends AnyLine>(props: LineRowProps<Line>) {
  const { line, place, isOpen, columns, under, faults, acts } = props
  const change = (changes: Partial<Line>) => acts.current.change(line, changes)
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in ways of its own
    <div
      role="group"
      aria-label={isOpen ? 'New line' : `Line ${place + 1}`}
      onKeyDown={(event) => goOn(event, () => acts.current.onEnd?.())}
      className={cn(
        'grid grid-cols-3 items-start gap-x-3 gap-y-2 max-sm:relative max-sm:py-3 sm:min-w-(--least) sm:grid-cols-(--columns) sm:gap-x-7',
        isOpen ? 'in-disabled:hidden sm:py-2' : QUIET,
      )}
    >
      {columns.map((column, at) => (
        <Cell
          key={column.label}
          column={column}
          line={line}
          fault={column.name && faults?.[column.name]?.message}
          className={cn(
            at === 0 && 'max-sm:col-span-3 max-sm:pr-10',
            at > 0 && at === columns.length - 1 && LAST_ON_PHONE[at % 3],
          )}
          isOpen={isOpen}
          onChange={change}
        />
      ))}
      {!isOpen && (
        <Button
          variant="ghost"
          size="icon"
          aria-label={`Remove line ${place + 1}`}
          // Wider than its column, which would else be scrolled.
          className="in-disabled:hidden size-control text-muted-foreground max-sm:absolute max-sm:top-1 max-sm:right-0 sm:-mx-2"
          onClick={() => acts.current.remove(line, place)}
        >
          <X />
        </Button>
      )}
      {under?.(line, change)}
    </div>
  )
}, isDrawn) as <Line extends AnyLine>(props: LineRowProps<Line>) => ReactNode

const rowAt = (list: HTMLElement | null, place: number) =>
  list?.querySelectorAll<HTMLElement>(':scope > [role=group]')[place]

export const lastControl = (list: HTMLElement | null) =>
  [...(list?.querySelectorAll<HTMLElement>(':scope > [role=group]') ?? [])]
    .at(-1)
    ?.querySelector<HTMLElement>(CONTROLS)

/** Enter would save the document in the middle of its lines. */
function goOn(event: KeyboardEvent<HTMLElement>, onEnd: () => void) {
  const row = event.currentTarget
  const from = event.target as HTMLElement
  if (event.key !== 'Enter' || !row.contains(from) || !from.matches('input')) return
  event.preventDefault()
  const rest = [...row.parentElement!.querySelectorAll<HTMLElement>(CONTROLS)]
  // What was chosen may fill the next field first, and a field marks what stands in it when it is entered.
  queueMicrotask(() => {
    const next = rest[rest.indexOf(from) + 1]
    if (next) next.focus()
    else onEnd()
  })
}

interface CellProps<Line extends AnyLine> {
  column: LineColumn<Line>
  line: Line
  fault: string | undefined
  className: string
  isOpen: boolean
  onChange: (changes: Partial<Line>) => void
}

function Cell<Line extends AnyLine>({ column, line, fault, className, isOpen, onChange }: CellProps<Line>) {
  const id = useId()
  const place = cn('min-w-0', column.numeric && 'text-right', className)
  if ('text' in column) {
    const text = !isOpen && column.text(line)
    return (
      <div className={cn(place, 'tabular-nums', !text && 'max-sm:hidden')}>
        <span className="text-muted-foreground text-xs sm:hidden">{column.label}</span>
        <div className="flex h-control items-center [.text-right>&]:justify-end">{text}</div>
      </div>
    )
  }
  const { name } = column
  const field: BoundField<Line[keyof Line & string]> = {
    id,
    name: `${line.id}.${name}`,
    ref: () => {},
    value: line[name],
    onValueChange: (value) => onChange({ [name]: value } as unknown as Partial<Line>),
    onBlur: () => {},
    'aria-describedby': fault && `${id}-error`,
    'aria-invalid': fault ? true : undefined,
    'aria-required': undefined,
  }
  return (
    // The text in the field stands under the heading, and its frame reaches further.
    <div className={cn(place, 'sm:-mx-3')}>
      <label htmlFor={id} className="text-muted-foreground text-xs sm:sr-only">
        {column.label}
      </label>
      {column.field(field, line, onChange)}
      {fault && (
        <p id={`${id}-error`} role="alert" className="mt-1 text-left text-destructive text-xs">
          {fault}
        </p>
      )}
    </div>
  )
}
