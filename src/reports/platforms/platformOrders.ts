import { day } from '@/shared/officeText'
import { amount, number, withWidths } from '../report/columns'
import type { Report } from '../report/report'

export interface PlatformOrders {
  platform: string
  /** The cancelled ones too, whose money counts nowhere. */
  orders: number
  cancelled: number
  gross: number
  commission: number
}

export type PlatformDay = PlatformOrders & { day: string }

const NAMES: Record<string, string> = { uber_eats: 'Uber Eats', mr_d: 'Mr D Food' }

const nameOf = ({ platform }: PlatformOrders) => NAMES[platform] ?? platform
const payoutOf = ({ gross, commission }: PlatformOrders) => gross - commission

const WIDTHS = {
  date: 120,
  orders: 90,
  completed: 115,
  cancelled: 110,
  gross: 125,
  commission: 195,
  net: 185,
}

const PLATFORM = { key: 'platform', label: 'Platform', accessor: nameOf }

export const PLATFORM_ORDERS: Report<PlatformOrders> = {
  id: 'platform-orders',
  title: 'Delivery platform orders (Uber Eats & Mr D)',
  period: 'last-30',
  fileName: 'platform_orders',
  rowKey: (row) => row.platform,
  sort: (a, b) => b.gross - a.gross,
  columns: withWidths(WIDTHS, [
    PLATFORM,
    number('orders', 'Orders'),
    {
      key: 'completed',
      label: 'Completed',
      accessor: (row) => row.orders - row.cancelled,
      numeric: true,
      total: true,
    },
    number('cancelled', 'Cancelled'),
    amount('gross', 'Gross Sales'),
    amount('commission', 'Platform Commission', 'Platform service fee deducted from gross sales.'),
    {
      key: 'net',
      label: 'Net Payout',
      accessor: payoutOf,
      currency: true,
      tooltip: 'Gross Sales − Platform Commission.',
    },
  ]),
  chart: (rows) => ({
    title: 'Net payout by platform',
    type: 'bar',
    currency: true,
    xKey: 'platform',
    data: rows.map((row) => ({ platform: nameOf(row), gross: row.gross, net: payoutOf(row) })),
    series: [
      { key: 'gross', label: 'Gross' },
      { key: 'net', label: 'Net Payout' },
    ],
  }),
}

export const PLATFORM_RECONCILIATION: Report<PlatformDay> = {
  id: 'platform-reconciliation',
  title: 'Daily delivery-platform reconciliation',
  period: 'last-30',
  fileName: 'platform_reconciliation',
  caption: (_, days) =>
    `Daily delivery-platform reconciliation • ${days} — match Expected Payout against the platform statement.`,
  rowKey: (row) => `${row.day}-${row.platform}`,
  sort: (a, b) => b.day.localeCompare(a.day) || nameOf(a).localeCompare(nameOf(b)),
  columns: withWidths(WIDTHS, [
    { key: 'date', label: 'Date', accessor: (row) => row.day, render: (row) => day(row.day) },
    PLATFORM,
    number('orders', 'Orders'),
    number('cancelled', 'Cancelled'),
    amount('gross', 'Gross'),
    amount('commission', 'Commission'),
    {
      key: 'net',
      label: 'Expected Payout',
      accessor: payoutOf,
      currency: true,
      tooltip: 'Gross − Commission.',
    },
  ]),
}
