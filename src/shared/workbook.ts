import { cellsOfCsv } from './csv'

/** Longer ones are codes, of which a spreadsheet would show 6.00123E+12; what begins with 0 would lose it. */
const AMOUNT = /^-?(0|[1-9]\d{0,10})(\.\d+)?$/

/** As a spreadsheet shows them in a column of money. */
const CENTS = /\.\d\d$/

const typedCell = (cell: string) => {
  if (!AMOUNT.test(cell)) return cell
  return CENTS.test(cell) ? { t: 'n' as const, v: Number(cell), z: '0.00' } : Number(cell)
}

export const typedCells = (csv: string) => cellsOfCsv(csv).map((line) => line.map(typedCell))

/** A spreadsheet leaves out what stands below it. */
const MOST_LINES = 1_048_576

/**
 * Saves the cells of a CSV as a workbook. Spreadsheets on the country's settings take the 129.90 of a CSV for text, and leave
 * it out of a sum without a word.
 */
export async function downloadWorkbook(name: string, csv: string): Promise<void> {
  const cells = typedCells(csv)
  if (cells.length > MOST_LINES) {
    throw new Error('This is more than a workbook holds. Take the CSV, or fewer months.')
  }
  const { utils, writeFile } = await import('@e965/xlsx')
  const book = utils.book_new()
  // A busy company posts 300,000 lines a month.
  utils.book_append_sheet(book, utils.aoa_to_sheet(cells, { dense: true }), 'Sheet1')
  writeFile(book, name.replace(/\.csv$/, '.xlsx'), { compression: true })
}
