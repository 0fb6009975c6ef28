import type { ReportColumn } from '@/frame/output/reportTable'
import { change, figure } from '@/shared/officeText'
import { amount, number, perUnit, quotient, sumOf, withWidths } from '../report/columns'
import type { Report } from '../report/report'

/** What a branch has sold. */
export interface BranchFigures {
  branch_id: string
  branch: string
  code: string
  /** Receipts that sell something. */
  orders: number
  /** With VAT, after discounts and refunds. */
  total: number
  discounts: number
  refunds: number
  items: number
  /** Without VAT. */
  net: number
  cost: number
  /** The newest score, if there is one. */
  health: string | null
}

type Figure = (rows: readonly BranchFigures[]) => number

export const grossProfit: Figure = (rows) => sumOf(rows, 'net') - sumOf(rows, 'cost')
export const profitShare: Figure = (rows) => quotient(grossProfit(rows), sumOf(rows, 'net')) * 100
export const basketValue: Figure = (rows) => quotient(sumOf(rows, 'total'), sumOf(rows, 'orders'))
const basketSize: Figure = (rows) => quotient(sumOf(rows, 'items'), sumOf(rows, 'orders'))
/** What was sold before anything came back. */
const gross: Figure = (rows) => sumOf(rows, 'total') + sumOf(rows, 'refunds')
export const refundShare: Figure = (rows) => quotient(sumOf(rows, 'refunds'), gross(rows)) * 100
export const discountShare: Figure = (rows) => {
  const discounts = sumOf(rows, 'discounts')
  return quotient(discounts, gross(rows) + discounts) * 100
}

/** Worked out of one row or of all of them alike, so that the total is no sum of averages. */
const workedOut = (
  column: Pick<ReportColumn<BranchFigures>, 'key' | 'label' | 'tooltip' | 'currency' | 'percent' | 'render'>,
  of: Figure,
): ReportColumn<BranchFigures> => ({
  numeric: true,
  ...column,
  accessor: (row) => of([row]),
  total: of,
})

const BRANCH: ReportColumn<BranchFigures> = { key: 'branch', label: 'Branch', accessor: (row) => row.branch }
const CODE: ReportColumn<BranchFigures> = { key: 'code', label: 'Code', accessor: (row) => row.code }

/** The names get what room is left. */
const WIDTHS = {
  code: 75,
  total: 130,
  gross: 150,
  refunds: 110,
  orders: 105,
  items: 115,
  gp_pct: 95,
  gp_value: 130,
  avg_ticket: 115,
  discount_rate: 130,
  refund_rate: 120,
  health: 105,
}

/** Several reports show the same rows, so who goes from one to the other waits once. */
const BY_BRANCH = {
  id: 'branch-summary',
  period: 'last-30',
  rowKey: (row: BranchFigures) => row.branch_id,
  sort: (one: BranchFigures, other: BranchFigures) => other.total - one.total,
} as const

export const BRANCH_PERFORMANCE: Report<BranchFigures> = {
  ...BY_BRANCH,
  title: 'Branch Performance Summary',
  empty: 'No data for this range.',
  fileName: 'branch_performance',
  columns: withWidths(WIDTHS, [
    { ...BRANCH, width: 190 },
    CODE,
    amount('total', 'Total Sold', 'With VAT, after discounts and refunds.'),
    amount('refunds', 'Refunds'),
    workedOut(
      {
        key: 'gp_pct',
        label: 'GP %',
        tooltip: 'Gross profit ÷ sales without VAT.',
        percent: true,
      },
      profitShare,
    ),
    workedOut(
      {
        key: 'gp_value',
        label: 'GP Value',
        tooltip: 'Sales without VAT, less what the goods cost.',
        currency: true,
      },
      grossProfit,
    ),
    number('orders', 'Invoices'),
    number('items', 'Items Sold'),
    workedOut(
      { key: 'basket_size', label: 'Avg Basket Size', render: (row) => figure(basketSize([row])) },
      basketSize,
    ),
    workedOut({ key: 'basket_value', label: 'Avg Basket Value', currency: true }, basketValue),
  ]),
}

interface ComparedWeek extends BranchFigures {
  /** The turnover of as many days before. */
  before: number
}

export const WEEKLY_PERFORMANCE: Report<ComparedWeek> = {
  id: 'weekly-performance',
  title: 'Weekly Performance',
  period: 'last-7',
  isWhole: true,
  rowKey: (row) => row.branch_id,
  fileName: 'weekly_performance',
  columns: withWidths(WIDTHS, [
    BRANCH_PERFORMANCE.columns[0]!,
    amount('total', 'Total Sold', 'With VAT, after discounts and refunds.'),
    amount('before', 'Period Before'),
    {
      key: 'change',
      label: 'Change %',
      align: 'right',
      accessor: (row) => change(row.total, row.before),
    },
    ...BRANCH_PERFORMANCE.columns.slice(3),
  ]),
}

export const CROSS_BRANCH: Report<BranchFigures> = {
  ...BY_BRANCH,
  title: 'Branch League Table',
  empty: 'No branch data available.',
  fileName: 'cross_branch',
  columns: withWidths(WIDTHS, [
    BRANCH,
    CODE,
    amount('total', 'Sales', 'With VAT, after discounts and refunds.'),
    number('orders', 'Orders'),
    workedOut({ key: 'avg_ticket', label: 'Avg Ticket', currency: true }, basketValue),
    workedOut(
      {
        key: 'discount_rate',
        label: 'Discount %',
        tooltip: 'Discounts ÷ what would have been sold without them.',
        percent: true,
      },
      discountShare,
    ),
    workedOut(
      {
        key: 'refund_rate',
        label: 'Refund %',
        tooltip: 'Refunds ÷ what was sold before them.',
        percent: true,
      },
      refundShare,
    ),
    {
      key: 'health',
      label: 'Health',
      align: 'right',
      tooltip: 'The newest health score of the store.',
      accessor: (row) => (row.health === null ? '—' : Number(row.health)),
    },
  ]),
  chart: (rows) => ({
    title: 'Branch Sales Ranking',
    type: 'hbar',
    currency: true,
    xKey: 'branch',
    height: Math.max(200, rows.length * 40),
    data: rows.map(({ branch, total }) => ({ branch, total })),
    series: [{ key: 'total', label: 'Sales (R)' }],
  }),
}

export const CROSS_BRANCH_PL: Report<BranchFigures> = {
  ...BY_BRANCH,
  title: 'Cross-branch P&L',
  fileName: 'cross_branch_pl',
  columns: withWidths(WIDTHS, [
    BRANCH,
    CODE,
    number('orders', 'Orders'),
    workedOut(
      {
        key: 'gross',
        label: 'Gross Sales',
        tooltip: 'Sum of all order totals at the branch (VAT-inclusive), before refunds.',
        currency: true,
      },
      gross,
    ),
    amount('refunds', 'Refunds', 'Total refunds deducted from the branch.'),
    { ...amount('total', 'Net Revenue', 'Gross Sales − Refunds.'), width: 160 },
    {
      ...perUnit(
        { key: 'avg_ticket', label: 'Avg Ticket', tooltip: 'Net Revenue ÷ Orders for the branch.' },
        'total',
        'orders',
      ),
      width: 135,
    },
  ]),
}

export interface BranchCategory {
  branch_id: string
  branch: string
  category: string
  items: number
  total: number
  net: number
  cost: number
}

const categoryProfit = (rows: readonly BranchCategory[]) => sumOf(rows, 'net') - sumOf(rows, 'cost')
const categoryShare = (rows: readonly BranchCategory[]) =>
  quotient(categoryProfit(rows), sumOf(rows, 'net')) * 100

export const BRANCH_CATEGORIES: Report<BranchCategory> = {
  id: 'branch-categories',
  title: 'Category Breakdown',
  period: 'last-30',
  fileName: 'branch_categories',
  rowKey: (row) => `${row.branch_id} ${row.category}`,
  sort: (one, other) => one.branch.localeCompare(other.branch) || other.total - one.total,
  empty: 'No category data.',
  columns: withWidths(WIDTHS, [
    { key: 'branch', label: 'Branch', accessor: (row) => row.branch },
    { key: 'category', label: 'Category', accessor: (row) => row.category },
    number('items', 'Items Sold'),
    amount('total', 'Total Sold'),
    {
      key: 'gp_value',
      label: 'GP Value',
      currency: true,
      accessor: (row) => categoryProfit([row]),
    },
    {
      key: 'gp_pct',
      label: 'GP %',
      numeric: true,
      percent: true,
      accessor: (row) => categoryShare([row]),
      total: categoryShare,
    },
  ]),
}

/** What a branch has sold today, since Monday, and since the first of the month. */
export interface BranchToDate {
  branch_id: string
  today: number
  week: number
  month: number
}

export const BRANCHES_TO_DATE: Report<BranchToDate> = {
  id: 'branches-to-date',
  title: 'Sales to date',
  rowKey: (row) => row.branch_id,
  fileName: 'sales_to_date',
  columns: [],
}
