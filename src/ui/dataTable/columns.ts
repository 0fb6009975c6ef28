import type { CSSProperties, ReactNode } from 'react'
import type { CsvCell } from '@/shared/csv'
import { numbersLike } from '@/shared/phone'
import { cn } from '@/ui/cn'
import { shownText } from '@/ui/dataTable/shownText'

/** The id tells rows apart: marks, focus and the place in the list hang on it. */
export type TableRow = { id: string }

type Related = `${string}.${string}`

type Look<Row> = {
  header: string
  /** Opened from a mark beside the header. */
  hint?: string
  /** Amounts and quantities stand at the right, digit under digit, and are first sorted largest first. */
  numeric?: boolean
  align?: 'left' | 'right' | 'center'
  /** In pixels. A column without one shares what is left. */
  width?: number
  /**
   * By its value, or by what the function makes of a row. The backend searches columns that hold text. A phone number is found
   * in whichever way it was typed. `suppliers.name` is the text of a row that this one names, and a list names several texts
   * of the backend, to be found by any of them.
   */
  searchable?:
    | boolean
    | 'phone'
    | Related
    | readonly ((keyof Row & string) | Related)[]
    | ((row: Row) => unknown)
  /** The first column stays in sight when a wide table is scrolled. One that names nothing leaves that to the next. */
  scrollsAway?: boolean
  /** Stands in small print under the column of this key. Files, paper and the choice of columns have it as one of its own. */
  under?: string
  /** On a phone the value stands under the first column instead, or nowhere. */
  hideOnPhone?: boolean | 'entirely'
  /** Stands before the cell, and before its second line on a phone. */
  picture?: (row: Row) => ReactNode
  /** A total under the column, of the rows that the search left. */
  footer?: (rows: readonly Row[]) => ReactNode
  /** For files. By itself an amount is a plain number, and all else the text on the screen. */
  csv?: false | ((row: Row) => CsvCell)
}

type PlainValue = string | number | boolean | Date | null | undefined

/** A row that stands inside a row has no order and no text of its own. */
type PlainKey<Row> = {
  [Key in keyof Row & string]: Row[Key] extends PlainValue ? Key : never
}[keyof Row & string]

/** What is sorted and searched is the value; what is shown is the cell, or else the value. */
export type DataColumn<Row> = Look<Row> &
  (
    | {
        key: PlainKey<Row>
        value?: (row: Row) => unknown
        cell?: (row: Row) => ReactNode
        sortable?: boolean
      }
    | {
        key: string
        value: (row: Row) => unknown
        cell?: (row: Row) => ReactNode
        sortable?: boolean
      }
    | { key: string; value?: undefined; cell: (row: Row) => ReactNode; sortable: false }
  )

export function valueReader<Row>(column: DataColumn<Row>): (row: Row) => unknown {
  return column.value ?? ((row) => (row as Record<string, unknown>)[column.key])
}

export function searchReader<Row>(column: DataColumn<Row>): (row: Row) => unknown {
  const read = valueReader(column)
  if (column.searchable === 'phone') return (row) => numbersLike(String(read(row) ?? '')).join(' ')
  return typeof column.searchable === 'function' ? column.searchable : read
}

export function cellContent<Row>(column: DataColumn<Row>, row: Row): ReactNode {
  return column.cell ? column.cell(row) : (valueReader(column)(row) as ReactNode)
}

/** The words that a cell shows. */
export function cellText<Row>(column: DataColumn<Row>, row: Row): string {
  const value = valueReader(column)(row)
  const isPlain = typeof value !== 'object' || value instanceof Date
  return (column.cell && shownText(column.cell(row))) || (isPlain ? String(value ?? '') : '')
}

/** Columns that stand in small print under others, by the keys of these. */
export type Details<Row> = ReadonlyMap<string, readonly DataColumn<Row>[]>

/** On a phone all small print stands under the first column. */
export function arrangeColumns<Row>(
  columns: readonly DataColumn<Row>[],
  phone: boolean,
): { shown: readonly DataColumn<Row>[]; details: Details<Row> } {
  const first = columns.find(({ hideOnPhone }) => !hideOnPhone)?.key
  const keys = new Set(columns.map(({ key }) => key))
  const placeOf = ({ hideOnPhone, under }: DataColumn<Row>) =>
    phone ? hideOnPhone && first : under && keys.has(under) && under
  const details = new Map<string, DataColumn<Row>[]>()
  for (const column of columns) {
    const place = placeOf(column)
    if (place && !(phone && column.hideOnPhone === 'entirely'))
      details.set(place, [...(details.get(place) ?? []), column])
  }
  return { shown: columns.filter((column) => !placeOf(column)), details }
}

/** The place of the column that stays in sight. */
export const stayingPlace = (columns: readonly Pick<Look<never>, 'scrollsAway'>[]) =>
  Math.max(
    0,
    columns.findIndex(({ scrollsAway }) => !scrollsAway),
  )

/** Where a column's text stands. */
export function alignment({ align, numeric }: Pick<Look<never>, 'align' | 'numeric'>) {
  return align ?? (numeric ? 'right' : 'left')
}

export const ALIGNED = { left: 'text-left', right: 'text-right tabular-nums', center: 'text-center' }

/** What columns without a width keep before the table scrolls sideways. The one that stays in sight names the row. */
const MIN_WIDTH = { name: 150, other: 110 }
/** What each column gives up of the room around its text before that. */
const SPARE = 8
const SELECT_WIDTH = 40
const MENU_WIDTH = 44

/** What stands in a row beside its columns. */
export type Extras = { selectable: boolean; menu: boolean; buttons: number }

/** Small print, in whichever font a company has chosen, and what is around it. */
export const widthOfButtons = (words: readonly string[]) =>
  words.reduce((sum, word) => sum + Math.ceil(word.length * 6.5) + 28, 0)

/** How many letters the longest text of a column has, by its key. */
export type Lengths = ReadonlyMap<string, number>

const FIRST_ROWS = 50
const LETTERS = { least: 10, most: 30, around: 4 }

/** Half an amount reads like another one, so its column grows with it. What is longer than any amount is text. */
const FIGURE = { letter: 7.8, around: 24, longest: 16 }
const isFigure = (column: Pick<Look<never>, 'align' | 'numeric'>) => alignment(column) === 'right'

/** What is known of texts stays: no column moves while somebody searches, sorts or scrolls on. Only figures grow. */
export const lengthsOf = <Row>(
  columns: readonly DataColumn<Row>[],
  rows: readonly Row[],
  known?: Lengths,
): Lengths =>
  new Map(
    columns
      .filter((column) => !column.width || isFigure(column))
      .map((column) => {
        const before = known?.get(column.key)
        if (before !== undefined && !isFigure(column)) return [column.key, before]
        const texts = rows.slice(0, FIRST_ROWS).map((row) => cellText(column, row))
        const total = isFigure(column) ? shownText(column.footer?.(rows)) : ''
        return [column.key, Math.max(before ?? 0, ...[...texts, total].map(({ length }) => length))]
      }),
  )

/**
 * The grid that header, rows and footer share. Columns without a width share what is left by the length of their texts, and a
 * first column takes it where no other does.
 */
export function columnGrid<Row>(
  columns: readonly DataColumn<Row>[],
  extras: Extras,
  /** Widths are given for 14 px of the office's own font. */
  scale: number,
  lengths?: Lengths,
) {
  const named = stayingPlace(columns)
  const sized = (column: DataColumn<Row>, place: number) => {
    const wanted = column.width ?? (place === named ? MIN_WIDTH.name : MIN_WIDTH.other)
    const length = (isFigure(column) && lengths?.get(column.key)) || 0
    const figure = length > FIGURE.longest ? 0 : length * FIGURE.letter + FIGURE.around
    return Math.round(Math.max(wanted, figure) * scale)
  }
  const rigid = columns.every((column) => column.width)
  const tracks = columns.map((column, place) => {
    const width = `calc(${sized(column, place)}px - var(--spared))`
    const letters =
      LETTERS.around + Math.min(LETTERS.most, Math.max(LETTERS.least, lengths?.get(column.key) ?? 0))
    return column.width && !(rigid && place === 0) ? width : `minmax(${width}, ${letters}fr)`
  })
  const before = extras.selectable ? SELECT_WIDTH : 0
  const after = extras.menu ? MENU_WIDTH + extras.buttons : 0
  const wanted = columns.reduce((sum, column, place) => sum + sized(column, place), before + after)
  return {
    // The scroller is the container.
    '--spared': `clamp(0px, (${wanted}px - 100cqw) / ${columns.length}, ${SPARE}px)`,
    '--cell': 'calc(0.75rem - var(--spared) / 2)',
    '--columns': [before ? `${before}px` : '', ...tracks, after ? `${after}px` : ''].join(' '),
    minWidth: `calc(${wanted}px - ${columns.length} * var(--spared))`,
  } as CSSProperties
}

/** The rows' own buttons stay in sight while a wide table is scrolled. What goes under them fades. */
export const STAYS_AT_END = cn(
  'sticky right-0 z-10 bg-inherit',
  'before:pointer-events-none before:absolute before:inset-y-0 before:right-full before:w-3',
  'before:bg-inherit before:[mask-image:linear-gradient(to_left,black,transparent)]',
)
