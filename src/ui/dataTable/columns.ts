import type { CSSProperties, ReactNode } from 'react'

type Look<Row> = {
  header: string
  /** Amounts and quantities stand at the right, digit under digit, and are first sorted largest first. */
  numeric?: boolean
  /** In pixels. A column without one shares what is left. */
  width?: number
  searchable?: boolean
  /** On a phone the value stands under the first column instead, or nowhere. */
  hideOnPhone?: boolean | 'entirely'
  /** A total under the column, of the rows that the search left. */
  footer?: (rows: readonly Row[]) => ReactNode
}

/** What is sorted and searched is the value; what is shown is the cell, or else the value. */
export type DataColumn<Row> = Look<Row> &
  (
    | {
        key: keyof Row & string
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

export function cellContent<Row>(column: DataColumn<Row>, row: Row): ReactNode {
  return column.cell ? column.cell(row) : (valueReader(column)(row) as ReactNode)
}

/** What a column without a width keeps before the table scrolls sideways. */
const MIN_WIDTH = 150
const SELECT_WIDTH = 40

/** The grid that header, rows and footer share. A first column takes what is left where no other does. */
export function columnGrid<Row>(columns: readonly DataColumn<Row>[], selectable: boolean, till: boolean) {
  // Widths are given for the back office's text of 14 px; tills write 16 px.
  const sized = ({ width = MIN_WIDTH }) => Math.round(till ? (width * 16) / 14 : width)
  const rigid = columns.every((column) => column.width)
  const tracks = columns.map((column, place) =>
    column.width && !(rigid && place === 0) ? `${sized(column)}px` : `minmax(${sized(column)}px, 1fr)`,
  )
  return {
    '--columns': [selectable ? `${SELECT_WIDTH}px` : '', ...tracks].join(' '),
    minWidth: columns.reduce((sum, column) => sum + sized(column), selectable ? SELECT_WIDTH : 0),
  } as CSSProperties
}
