import { plainText } from '@/ui/fields/plainText'

export type SortDirection = 'asc' | 'desc'

type SortValue = { number: number; text: string }

// Digits inside texts count as numbers. Compared letter by letter, the codes "10", "1a" and "2" would each
// stand before the next and the last before the first, and the order would depend on where they started.
const collator = new Intl.Collator(undefined, { numeric: true })

function lowerCaseText(value: unknown): string {
  return value === null || value === undefined ? '' : String(value).toLowerCase()
}

function compare(a: SortValue, b: SortValue): number {
  return Number.isNaN(a.number) || Number.isNaN(b.number)
    ? collator.compare(a.text, b.text)
    : a.number - b.number
}

/**
 * A sorted copy. Two values that both read as numbers compare as numbers, null and the empty text as 0;
 * all others compare as texts, whatever their case. Rows that compare equal keep their order.
 */
export function sortRows<Row>(
  rows: readonly Row[],
  read: (row: Row) => unknown,
  direction: SortDirection,
): Row[] {
  const sign = direction === 'asc' ? 1 : -1
  return rows
    .map((row) => {
      const value = read(row)
      return { row, number: Number(value), text: lowerCaseText(value) }
    })
    .sort((a, b) => sign * compare(a, b))
    .map(({ row }) => row)
}

/** The rows in which at least one value contains the text, whatever its case and accents. */
export function searchRows<Row>(
  rows: readonly Row[],
  reads: readonly ((row: Row) => unknown)[],
  search: string,
): readonly Row[] {
  if (search === '' || reads.length === 0) return rows
  const wanted = plainText(search)
  return rows.filter((row) => reads.some((read) => plainText(read(row)).includes(wanted)))
}
