import { type CsvCell, toCsv } from '@/shared/csv'
import { cellText, type DataColumn, valueReader } from '@/ui/dataTable/columns'
import type { ListFile } from '@/ui/dataTable/saveList'

/** Makes a file of the rows that were found. */
export type TableFile<Row> = (rows: readonly Row[]) => ListFile

function fileCell<Row>(column: DataColumn<Row>, row: Row): CsvCell {
  if (typeof column.csv === 'function') return column.csv(row)
  const value = valueReader(column)(row)
  return column.numeric && typeof value === 'number' ? value : cellText(column, row)
}

/** The columns on the screen, with a line for each row. */
export function tableCsv<Row>(columns: readonly DataColumn<Row>[], rows: readonly Row[]): string {
  const written = columns.filter(({ csv }) => csv !== false)
  return toCsv([
    written.map(({ header }) => header),
    ...rows.map((row) => written.map((column) => fileCell(column, row))),
  ])
}
