import { day } from '@/shared/officeText'
import { amount, number } from '../report/columns'
import type { Report } from '../report/report'

/** The sums of a day's receipts of one type that were paid in one way. */
export interface SaleSums {
  day: string
  type: string
  method: string
  receipts: number
  /** Of these: how many gave money back, and how much. */
  credits: number
  credited: number
  discount: number
  vat: number
  /** How many left a tip. */
  tips: number
  tip: number
  cash: number
  card: number
  total: number
}

export const SALES_SUMMARY: Report<SaleSums> = {
  id: 'sales-summary',
  title: 'Sales transactions',
  period: 'last-30',
  fileName: 'sales_report',
  rowKey: ({ day, type, method }) => `${day} ${type} ${method}`,
  columns: [
    { key: 'day', label: 'Date', accessor: (row) => row.day, render: (row) => day(row.day) },
    { key: 'type', label: 'Type', accessor: (row) => row.type || '—' },
    { key: 'method', label: 'Method', accessor: (row) => row.method || '—' },
    number('receipts', 'Receipts'),
    amount('discount', 'Discount'),
    amount('vat', 'VAT'),
    amount('tip', 'Tip'),
    amount('total', 'Total'),
  ],
}
