import { day } from '@/shared/officeText'
import { amount, number, perUnit, withWidths } from '../report/columns'
import type { Report } from '../report/report'

export interface Wasted {
  id: string
  day: string
  sku: string | null
  product: string | null
  reason: string | null
  quantity: number
  value: number
  recorded_by: string | null
}

export const WASTAGE: Report<Wasted> = {
  id: 'wastage',
  title: 'Wastage log',
  period: 'last-30',
  fileName: 'wastage_report',
  rowKey: (row) => row.id,
  sort: (a, b) => b.day.localeCompare(a.day),
  columns: withWidths({ date: 115, sku: 95, quantity: 85, unit_cost: 115, value: 165 }, [
    { key: 'date', label: 'Date', accessor: (row) => row.day, render: (row) => day(row.day) },
    { key: 'sku', label: 'SKU', accessor: (row) => row.sku ?? '—' },
    { key: 'product', label: 'Product', accessor: (row) => row.product ?? '—' },
    { key: 'reason', label: 'Reason', accessor: (row) => row.reason ?? '—' },
    number('quantity', 'Qty'),
    { ...perUnit<Wasted>({ key: 'unit_cost', label: 'Unit Cost' }, 'value', 'quantity'), total: false },
    amount('value', 'Wastage Value', 'Quantity wasted × unit cost.'),
    { key: 'recorded_by', label: 'Recorded By', accessor: (row) => row.recorded_by ?? '—' },
  ]),
}
