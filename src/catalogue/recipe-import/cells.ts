import { readNumber } from '@/ui/fields/numberText'
import type { RecipeWorkbookData } from './recipeData'
import type { Cell, Sheet } from './workbook'

/** In one line: headings are broken at will, and names are compared. */
export const cellText = (cell: Cell | undefined): string =>
  String(cell ?? '')
    .replace(/\s+/g, ' ')
    .trim()
export const lowerText = (cell: Cell | undefined) => cellText(cell).toLowerCase()

/** What people type where there is no price. */
const NOTHING = /^(-+|–|—|n\/?a|none|nil)?$/i
/** 1,250 of anything but money is a thousand or a little more than one. */
const AMBIGUOUS = /^[1-9]\d{0,2}[.,]\d{3}$/

/** The number in a cell, "R 12,50" too; null when it is none, undefined when nobody can tell. */
export function readCell(cell: Cell | undefined, isMoney: boolean): number | null | undefined {
  if (typeof cell === 'number') return cell
  const text = cellText(cell)
  if (NOTHING.test(text)) return null
  if (!isMoney && AMBIGUOUS.test(text)) return undefined
  // Three digits behind the sign are decimals in R 0,125 alone.
  return readNumber(text, isMoney && !/^\D*0?[.,]/.test(text) ? 2 : 6) ?? undefined
}

export const cellNumber = (cell: Cell | undefined) => readCell(cell, true) ?? 0

/** Where in the workbook a number stands, for whoever has to mend it. */
interface Place {
  section: string
  item: string
  what: string
}

/** As `cellNumber`, and says what couldn't be read. */
export function numberAt(
  data: RecipeWorkbookData,
  cell: Cell | undefined,
  { section, item, what }: Place,
  isMoney = true,
): number {
  const number = readCell(cell, isMoney)
  if (number === undefined) {
    const issue = `${what} "${cellText(cell)}" is not a number`
    data.review_warnings.push({ section, item, issue, action: 'Imported without it. Type a number.' })
  }
  return number ?? 0
}

/** The first row, among so many, that has each word in one of its cells; -1 when none has. */
export function findHeaderRow(
  rows: readonly (readonly Cell[])[],
  words: readonly string[],
  limit: number,
): number {
  return rows.slice(0, limit).findIndex((row) => {
    const texts = row.map(lowerText)
    return words.every((word) => texts.some((text) => text.includes(word)))
  })
}

/** Cells by what the column's heading says. A column that isn't there reads as empty cells. */
export type Column = (row: readonly Cell[]) => Cell | undefined

export const columnWhere = (
  headings: readonly string[],
  test: (heading: string) => boolean,
): Column | undefined => {
  const index = headings.findIndex(test)
  return index < 0 ? undefined : (row) => row[index]
}
export const columnCalled = (headings: readonly string[], name: string) =>
  columnWhere(headings, (heading) => heading === name)
export const NO_COLUMN: Column = () => undefined

export const filledCells = (row: readonly Cell[] | undefined) => (row ?? []).map(lowerText).filter(Boolean)

/** A lone text that goes across columns parts a table into groups, and is no row of it. */
export const isGroupHeading = ({ rows, merged }: Sheet, index: number) =>
  filledCells(rows[index]).length === 1 && merged.some(({ row, columns }) => row === index && columns > 1)
