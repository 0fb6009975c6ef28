import { amount, number } from '../report/columns'
import type { Report } from '../report/report'

/** Discounts, voids or refunds for which the same reason was given. */
export interface Reduction {
  kind: 'Discount' | 'Void' | 'Refund'
  reason: string
  count: number
  amount: number
}

const rollup = {
  period: 'last-30',
  rowKey: (row: Reduction) => `${row.kind} ${row.reason}`,
  sort: (a: Reduction, b: Reduction) => b.amount - a.amount,
  columns: [
    { key: 'kind', label: 'Type', accessor: (row: Reduction) => row.kind },
    { key: 'reason', label: 'Reason', accessor: (row: Reduction) => row.reason },
    number<Reduction>('count', 'Count'),
    amount<Reduction>('amount', 'Amount'),
  ],
} as const

export const REFUND_VOID_REASONS: Report<Reduction> = {
  ...rollup,
  id: 'refund-void-reasons',
  title: 'Refund & void reasons',
  fileName: 'refund_void_reasons',
}

/** The sums of `Reductions`, which lists them one by one. */
export const REDUCTIONS: Report<Reduction> = {
  ...rollup,
  id: 'dvr',
  title: 'Discounts, Voids & Refunds',
  fileName: 'discounts_voids_refunds',
}

export const sumsOf = (rows: readonly Reduction[], kind: Reduction['kind']) =>
  rows
    .filter((row) => row.kind === kind)
    .reduce((sums, row) => ({ count: sums.count + row.count, amount: sums.amount + row.amount }), {
      count: 0,
      amount: 0,
    })
