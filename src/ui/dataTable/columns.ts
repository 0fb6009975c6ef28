import type { ReactNode } from 'react'

type Look<Row> = {
  header: string
  /** Right for amounts and counts: their figures then stand in line, and their first sort is largest first. */
  align?: 'left' | 'right' | 'center'
  /** In pixels. A column without one shares what is left. */
  width?: number
  searchable?: boolean
  /** On a phone the value stands under the first column instead. */
  hideOnPhone?: boolean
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

export const ALIGNED = { left: 'text-left', right: 'text-right tabular-nums', center: 'text-center' }
