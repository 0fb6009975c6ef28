import { amount, number, perUnit, quotient, sumOf } from '../report/columns'
import type { Report } from '../report/report'

/** A person, what he has sold and how long he was at work. */
export interface StaffHours {
  id: string | null
  staff: string
  hours: number
  orders: number
  revenue: number
}

const perHour = (row: StaffHours) => quotient(row.revenue, row.hours)
const ordersPerHour = (orders: number, hours: number) => Number(quotient(orders, hours).toFixed(2))

export const SALES_PER_HOUR: Report<StaffHours> = {
  id: 'sales-per-hour',
  title: 'Sales productivity per staff',
  period: 'last-30',
  fileName: 'sales_per_hour',
  // Two people may have the same name.
  rowKey: (row) => row.id ?? '',
  sort: (a, b) => perHour(b) - perHour(a) || b.revenue - a.revenue,
  columns: [
    { key: 'staff', label: 'Staff', accessor: (row) => row.staff },
    number('hours', 'Hours'),
    number('orders', 'Orders'),
    amount('revenue', 'Revenue'),
    perUnit({ key: 'per_hour', label: 'R / Hour', tooltip: 'Revenue ÷ Hours worked.' }, 'revenue', 'hours'),
    {
      key: 'orders_per_hour',
      label: 'Orders / Hour',
      tooltip: 'Orders ÷ Hours worked.',
      numeric: true,
      accessor: ({ orders, hours }) => ordersPerHour(orders, hours),
      total: (rows) => ordersPerHour(sumOf(rows, 'orders'), sumOf(rows, 'hours')),
    },
  ],
  chart: (rows) => ({
    title: 'Revenue per staff hour',
    type: 'hbar',
    currency: true,
    xKey: 'staff',
    topN: 15,
    height: Math.max(Math.min(rows.length, 15) * 28 + 40, 220),
    data: rows.filter(({ hours }) => hours > 0).map((row) => ({ ...row, per_hour: perHour(row) })),
    series: [{ key: 'per_hour', label: 'R / Hour' }],
  }),
}
