import { day } from '@/shared/officeText'
import { addDays, sastDateString } from '@/shared/tradingDay'
import { readDay } from '@/ui/fields/dateText'

export type FilterOption = {
  value: string
  label: string
  /** Somebody has to see to what it finds. */
  marked?: boolean
  /** What the list says where there are no such rows. */
  none?: string
}

/** What a list can be narrowed to. */
export type DataFilter<Row> = {
  key: keyof Row & string
  label: string
} & (
  | {
      /** One or more of a column's values; the empty value finds rows that have none. */
      kind: 'choice'
      /** By itself the values that the rows have. A list that is read by pages has to name them. */
      options?: readonly FilterOption[]
      /**
       * For a few values that people go back and forth between: they stand side by side, and one of them holds. Names the first
       * button, which takes the filter away.
       */
      asButtons?: string
      /** For one of several values that is chosen often: an open choice, whose first line takes the filter away. */
      asSelect?: string
      /** Shows the filter's name before its buttons. */
      named?: boolean
    }
  | {
      /** From one day to another, of a column that holds days or moments. */
      kind: 'days'
    }
)

export type ChosenFilter<Row> = { filter: DataFilter<Row>; values: readonly string[] }

const SEPARATOR = '..'

/** A period is kept as one text, "2027-01-01..2027-01-15", open at either end. */
export function periodText(from: string, to: string): string[] {
  return from || to ? [from + SEPARATOR + to] : []
}

/** Addresses are typed and cut off: what is no day is none. */
export function periodOf([text = '']: readonly string[]): { from: string; to: string } {
  const [from = '', to = ''] = text.split(SEPARATOR).map((day) => readDay(day) ?? '')
  return { from, to }
}

/** The period's first moment and the first after it. Read as a day, each is the day that it begins with. */
export function momentsOf(values: readonly string[]): { from?: string; before?: string } {
  const { from, to } = periodOf(values)
  const midnight = (day: string) => `${day}T00:00:00+02:00`
  return { from: from && midnight(from), before: to && midnight(addDays(to, 1)) }
}

const hasNone = (value: unknown) => value === null || value === undefined

function dayOf(value: unknown): string {
  if (typeof value === 'string' && value.length === 10) return value
  return sastDateString(value as string)
}

/** The rows in memory that all filters let through. */
export function filterRows<Row>(
  rows: readonly Row[],
  chosen: readonly ChosenFilter<Row>[],
  read: (key: string) => (row: Row) => unknown,
): readonly Row[] {
  return chosen.reduce((left, { filter, values }) => {
    const readValue = read(filter.key)
    if (filter.kind === 'choice') {
      const wanted = new Set(values)
      return left.filter((row) => wanted.has(String(readValue(row) ?? '')))
    }
    const { from, to } = periodOf(values)
    return left.filter((row) => {
      const value = readValue(row)
      if (hasNone(value)) return false
      const at = dayOf(value)
      return (!from || at >= from) && (!to || at <= to)
    })
  }, rows)
}

const inOrder = new Intl.Collator(undefined, { numeric: true })

export function optionsOf<Row>(
  filter: DataFilter<Row>,
  rows: readonly Row[] = [],
  read: (key: string) => (row: Row) => unknown,
): readonly FilterOption[] {
  if (filter.kind !== 'choice') return []
  if (filter.options) return filter.options
  const values = new Set(rows.map((row) => String(read(filter.key)(row) ?? '')))
  return [...values].sort(inOrder.compare).map((value) => ({ value, label: value || 'None' }))
}

/** What a filter is set to, in words. */
export function filterText<Row>(
  { filter, values }: ChosenFilter<Row>,
  options: readonly FilterOption[],
): string {
  if (filter.kind === 'choice') {
    return values
      .map((value) => options.find((option) => option.value === value)?.label ?? (value || 'None'))
      .join(', ')
  }
  const { from, to } = periodOf(values)
  if (from && to) return from === to ? day(from) : `${day(from)} to ${day(to)}`
  return from ? `from ${day(from)}` : `until ${day(to)}`
}
