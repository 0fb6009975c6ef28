/*
 * Describes a report with one row for a cashier's session: its columns, order, row key and bar
 * chart. The money figures, the variance among them, come ready on the row, and nothing here works
 * them out again. The rows that make the table also feed the chart.
 */
import { day } from '@/shared/officeText'
import { amount, withWidths } from '../report/columns'
import type { Report } from '../report/report'

/** A drawer from its float to its count. While it is open it has no count yet. */
interface CashierShift {
  id: string
  day: string
  session: string
  cashier: string
  opening: number
  expected: number
  closing: number
  variance: number
  status: string
}

export const CASHIER_VARIANCE: Report<CashierShift> = {
  id: 'cashier-variance',
  title: 'Cashier variance — closed sessions',
  period: 'last-30',
  fileName: 'cashier_variance',
  rowKey: (row) => row.id,
  // Newest day first. Days are compared as text, so the order is one of time as long as they are
  // written year first with leading zeros.
  sort: (a, b) => b.day.localeCompare(a.day),
  columns: withWidths(
    {
      date: 105,
      session: 136,
      cashier: 130,
      opening: 115,
      expected: 120,
      closing: 110,
      variance: 115,
      status: 80,
    },
    [
      { key: 'date', label: 'Date', accessor: (row) => row.day, render: (row) => day(row.day) },
      { key: 'session', label: 'Session', accessor: (row) => row.session },
      { key: 'cashier', label: 'Cashier', accessor: (row) => row.cashier },
      amount('opening', 'Opening', 'Opening float locked at the start of the cashier session.'),
      amount('expected', 'Expected', 'Opening float + cash sales − drawer pay-outs for the session.'),
      amount('closing', 'Closing', 'Cash actually counted when the cashier closed the session.'),
      amount('variance', 'Variance', 'Closing − Expected. Negative is short; positive is over.'),
      { key: 'status', label: 'Status', accessor: (row) => row.status },
    ],
  ),
  // The height grows by 24 a row between two bounds: 5 rows would need 120 and get 220, 12 get
  // 288, and from 25 rows on it stays at 600. The bound holds for the height alone, as `data`
  // still carries a point for each row.
  chart: (rows) => ({
    title: 'Variance per session (positive = over, negative = short)',
    type: 'bar',
    currency: true,
    xKey: 'session',
    height: Math.max(220, 24 * Math.min(rows.length, 25)),
    data: rows.map(({ session, variance }) => ({ session, variance })),
    series: [{ key: 'variance', label: 'Variance' }],
  }),
}
