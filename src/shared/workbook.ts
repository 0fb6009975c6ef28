import { cellsOfCsv } from './csv'

/** Longer ones are codes, of which a spreadsheet would show 6.00123E+12; what begins with 0 would lose it. */
const AMOUNT = /^-?(0|[1-9]\d{0,10})(\.\d+)?$/

export const typedCells = (csv: string): (string | number)[][] =>
  cellsOfCsv(csv).map((line) => line.map((cell) => (AMOUNT.test(cell) ? Number(cell) : cell)))

/**
 * Saves the cells of a CSV as a workbook. Spreadsheets on the country's settings take the 129.90 of a CSV for text, and leave
 * it out of a sum without a word.
 */
export async function downloadWorkbook(name: string, csv: string): Promise<void> {
  const { utils, writeFile } = await import('@e965/xlsx')
  const book = utils.book_new()
  utils.book_append_sheet(book, utils.aoa_to_sheet(typedCells(csv)), 'Sheet1')
  writeFile(book, name.replace(/\.csv$/, '.xlsx'))
}
