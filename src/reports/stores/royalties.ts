import { day } from '@/shared/officeText'
import { amount, quotient, sumOf } from '../report/columns'
import type { Report } from '../report/report'

interface RoyaltyRun {
  id: string
  from: string
  to: string
  branch: string | null
  code: string | null
  gross_sales: number
  royalty: number
  status: string | null
}

const rateOf = (rows: readonly RoyaltyRun[]) =>
  quotient(sumOf(rows, 'royalty'), sumOf(rows, 'gross_sales')) * 100

export const ROYALTY_CALCULATIONS: Report<RoyaltyRun> = {
  id: 'royalty-calculations',
  title: 'Franchise royalty calculations',
  period: 'last-90',
  // Most runs reach from one month into the next.
  isWhole: true,
  fileName: 'royalty_calculations',
  rowKey: (row) => row.id,
  columns: [
    {
      key: 'period',
      label: 'Period',
      width: 220,
      accessor: (row) => `${row.from} → ${row.to}`,
      render: (row) => `${day(row.from)} → ${day(row.to)}`,
    },
    { key: 'branch', label: 'Branch', accessor: (row) => (row.branch ? `${row.branch} (${row.code})` : '—') },
    {
      ...amount('gross_sales', 'Gross Sales', 'Total branch sales used as the royalty base for the period.'),
      width: 140,
    },
    {
      ...amount('royalty', 'Royalty', 'Gross Sales × Effective Rate. The amount owed to the franchisor.'),
      width: 130,
    },
    {
      key: 'rate',
      label: 'Effective Rate %',
      numeric: true,
      percent: true,
      width: 180,
      tooltip: '(Royalty ÷ Gross Sales) × 100.',
      accessor: (row) => rateOf([row]),
      total: rateOf,
    },
    { key: 'status', label: 'Status', width: 120, accessor: (row) => row.status || '—' },
  ],
}
