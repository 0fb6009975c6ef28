import type { PeriodPresetKey } from '@/frame/output/periodPresets'
import type { ReportChartProps } from '@/frame/output/ReportChart'
import type { ReportColumn } from '@/frame/output/reportTable'

/** Whose figures, of which days. Without a branch it is all of the company that the reader may see. */
export interface ReportScope {
  customerId: string
  branchId: string
  from: string
  to: string
}

/**
 * What a report is, without a page: the screen, its file, paper and mails are all made of it, so nothing here may need a
 * browser. Its rows come from `run_report`, which knows who may see them.
 */
export interface Report<Row extends object> {
  /** Of the report in the backend and in the address. */
  id: string
  title: string
  /** The days that it opens with. Without them it has no period, and shows what is so now. */
  period?: PeriodPresetKey
  columns: readonly ReportColumn<Row>[]
  /** Tells the rows apart. Those of two months with the same key are one, and their figures are added up. */
  rowKey: (row: Row) => string
  /** Sums can't be joined, such as the number of different customers: however long the period, it is read at once. */
  isWhole?: boolean
  /** Writes into the rows what only all of them together tell, such as each one's share. */
  complete?: (rows: readonly Row[]) => void
  /** The order of the rows, where the backend's own isn't it. */
  sort?: (a: Row, b: Row) => number
  fileName: string
  /** Stands over the table, in its file and on paper. By itself the title and the days. */
  caption?: (rows: readonly Row[], days: string) => string
  searchPlaceholder?: string
  totalNote?: (rows: readonly Row[]) => string
  chart?: (rows: readonly Row[]) => ReportChartProps & { title: string }
  empty?: string
  hideTotals?: boolean
}

/** For lists of reports whose rows differ. */
export type AnyReport = Report<never>

export interface ReportReply<Row> {
  rows: Row[]
  /** Late sales that nobody has decided on. They are counted. */
  undecided: number
}

/** Asks the backend's `run_report`: from a page, or in somebody's name where mails are made. */
export type AskReport = (
  report: string,
  scope: ReportScope,
  options: Record<string, unknown>,
) => Promise<unknown>
