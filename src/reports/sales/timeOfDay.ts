import { amount, number, withWidths } from '../report/columns'
import type { Report } from '../report/report'

const DAYS = [
  { key: 'mon', label: 'Mon' },
  { key: 'tue', label: 'Tue' },
  { key: 'wed', label: 'Wed' },
  { key: 'thu', label: 'Thu' },
  { key: 'fri', label: 'Fri' },
  { key: 'sat', label: 'Sat' },
  { key: 'sun', label: 'Sun' },
] as const

/** An hour of the day, and what it brought on each weekday. */
export type SoldHour = { hour: string; total: number } & Partial<Record<(typeof DAYS)[number]['key'], number>>

export const HOURLY_SALES: Report<SoldHour> = {
  id: 'hourly-sales',
  title: 'Sales by hour of day × day of week',
  period: 'last-30',
  fileName: 'hourly_sales',
  rowKey: (row) => row.hour,
  sort: (a, b) => a.hour.localeCompare(b.hour),
  columns: [
    { key: 'hour', label: 'Hour', accessor: (row) => row.hour },
    ...DAYS.map(({ key, label }) => ({ ...amount<SoldHour>(key, label), width: 100 })),
    { ...amount('total', 'Total', 'Sum of revenue across all weekdays for this hour.'), width: 120 },
  ],
  chart: (rows) => ({
    title: 'Hour × day-of-week heatmap (peak hours highlighted)',
    type: 'heatmap',
    currency: true,
    rowKey: 'hour',
    cellKeys: DAYS,
    data: rows.map((row) => ({ ...row })),
  }),
}

export interface SoldPart {
  part: string
  orders: number
  items: number
  discount: number
  vat: number
  total: number
}

const PARTS: Record<string, string> = {
  breakfast: 'Breakfast (06:00–10:59)',
  lunch: 'Lunch (11:00–14:59)',
  afternoon: 'Afternoon (15:00–17:59)',
  dinner: 'Dinner (18:00–21:59)',
  late: 'Late Night (22:00–05:59)',
}

const partOf = ({ part }: SoldPart) => PARTS[part] ?? part

export const DAYPART: Report<SoldPart> = {
  id: 'daypart',
  title: 'Daypart analysis',
  period: 'last-30',
  fileName: 'daypart_analysis',
  rowKey: (row) => row.part,
  columns: withWidths({ orders: 90, items: 85, subtotal: 130, discount: 115, vat: 115, total: 125 }, [
    { key: 'daypart', label: 'Daypart', accessor: partOf },
    number('orders', 'Orders'),
    number('items', 'Items'),
    {
      key: 'subtotal',
      label: 'Subtotal',
      currency: true,
      accessor: ({ total, vat, discount }) => total - vat + discount,
      tooltip: 'Without VAT, before discounts.',
    },
    amount('discount', 'Discount'),
    amount('vat', 'VAT'),
    amount('total', 'Total', 'Subtotal − Discount + VAT for orders in this daypart.'),
  ]),
  chart: (rows) => ({
    title: 'Revenue by daypart',
    type: 'bar',
    currency: true,
    xKey: 'daypart',
    data: rows.map((row) => ({ ...row, daypart: partOf(row) })),
    series: [{ key: 'total', label: 'Revenue' }],
  }),
}
