import { ChartNoAxesColumn, Package, Users } from 'lucide-react'
import { formatMoney, roundCents } from '@/shared/money'
import type { SalesReport } from './salesReport'

export const REPORTS = {
  sales: { tab: 'Sales', icon: ChartNoAxesColumn, title: 'Sales Summary' },
  products: { tab: 'Products', icon: Package, title: 'Product Sales' },
  staff: { tab: 'Staff', icon: Users, title: 'Staff Performance' },
} as const

export type ReportKind = keyof typeof REPORTS

/** What is shown and printed of a report. */
export interface ReportInput {
  kind: ReportKind
  /** Its first and last day. */
  period: string
  branchName: string
  report: SalesReport
}

/** A discount is written as what it takes away, also where there was none. */
export const discountText = (amount: number): string => `-${formatMoney(amount)}`

export const averageOf = (total: number, count: number): number => (count === 0 ? 0 : total / count)

/** What a customer spends at a time. Receipts that only give money back are no sales. */
export function averageSale({ total, count, orders }: Record<'total' | 'count' | 'orders', number>): number {
  // A backend of the release before this doesn't tell.
  return averageOf(total, Number.isFinite(orders) ? orders : count)
}

export const sumOf = (amounts: readonly number[]): number =>
  roundCents(amounts.reduce((sum, amount) => sum + amount, 0))

/** How a total is made up, in the order in which it is read. */
export const breakdownOf = ({ totals }: SalesReport): [label: string, amount: string][] => [
  ['Subtotal', formatMoney(totals.subtotal)],
  ['VAT (15%)', formatMoney(totals.vat)],
  ['Discounts', discountText(totals.discount)],
  ['Tips', formatMoney(totals.tips)],
]

export const methodLabel = ({ method, count }: SalesReport['methods'][number]): string =>
  `${method.toUpperCase()} (${count})`
