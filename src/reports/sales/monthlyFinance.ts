import { day } from '@/shared/officeText'
import { amount, quotient, sumOf } from '../report/columns'
import type { Report } from '../report/report'

interface EarnedDay {
  day: string
  total: number
  vat: number
  net: number
  cost: number
}

const margin = (net: number, cost: number) => Number((quotient(net - cost, net) * 100).toFixed(1))

/** What a month has earned. It has no page, and goes out by mail. */
export const MONTHLY_FINANCE: Report<EarnedDay> = {
  id: 'monthly-finance',
  title: 'Monthly finance',
  period: 'last-month',
  fileName: 'monthly_finance',
  rowKey: (row) => row.day,
  columns: [
    { key: 'day', label: 'Date', accessor: (row) => day(row.day) },
    amount('total', 'Turnover'),
    amount('vat', 'VAT'),
    amount('net', 'Without VAT'),
    amount('cost', 'Cost of Sales'),
    { key: 'profit', label: 'Gross Profit', currency: true, accessor: ({ net, cost }) => net - cost },
    {
      key: 'margin',
      label: 'Margin %',
      numeric: true,
      accessor: ({ net, cost }) => margin(net, cost),
      total: (rows) => margin(sumOf(rows, 'net'), sumOf(rows, 'cost')),
    },
  ],
}
