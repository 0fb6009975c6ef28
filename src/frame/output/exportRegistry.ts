export interface ReportMeta {
  /** Also the base of the file's name. */
  title: string
  subtitle?: string
  organisation?: string
  branch?: string
  period?: string
  /** When the report was made, as it is printed. */
  generatedAt: string
  /** Address of the company's logo. */
  brandLogo?: string
  chips?: { label: string; value: string }[]
}

export interface ReportColumnSpec {
  key: string
  label: string
  align?: 'left' | 'right' | 'center'
  numeric?: boolean
  currency?: boolean
  /** Summed in the totals row. Amounts are summed without it. */
  total?: boolean
  /** Stands there instead of the sum. */
  totalValue?: number
  /** In millimetres. */
  width?: number
}

export type ReportCell = number | string | null

export interface ReportTableSpec {
  caption?: string
  columns: ReportColumnSpec[]
  rows: Record<string, ReportCell>[]
  /** Numbers the rows from 1 in a column of their own. */
  rowNumbers?: boolean
  showTotals?: boolean
}

const metas = new Map<string, ReportMeta>()
const tables = new Map<string, ReportTableSpec>()

/**
 * What reports leave for their paper, for a screen holds one page of a table and rounded texts. The element that shows a
 * table names its entry in `data-report-table-id`.
 */
export const ReportExportRegistry = {
  setMeta: (containerId: string, meta: ReportMeta): void => void metas.set(containerId, meta),
  getMeta: (containerId: string) => metas.get(containerId),
  setTable: (tableId: string, table: ReportTableSpec): void => void tables.set(tableId, table),
  getTable: (tableId: string) => tables.get(tableId),
  removeTable: (tableId: string): void => void tables.delete(tableId),
}
