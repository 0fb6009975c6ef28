import { capitalised } from '@/shared/capitals'
import { count, day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { amount, number, perUnit } from '../report/columns'
import type { Report } from '../report/report'

export interface TopCustomer {
  id: string
  name: string | null
  phone: string
  tier: string | null
  visits: number
  spent: number
  points: number
  last_visit: string | null
  /** How many customers have shopped, those who don't stand in the list too, and what they have spent. */
  customers: number
  spent_by_all: number
}

export const CUSTOMER_INSIGHTS: Report<TopCustomer> = {
  id: 'customer-insights',
  title: 'Top Customers',
  period: 'last-30',
  // A customer of two months is one.
  isWhole: true,
  fileName: 'customer_insights',
  caption: (rows, days) => `Top Customers (${count(rows.length)}) • ${days}`,
  searchPlaceholder: 'Search name, phone, tier…',
  empty: 'No customer data available.',
  rowKey: (row) => row.id,
  columns: [
    { key: 'name', label: 'Name', accessor: (row) => row.name || '—' },
    { key: 'phone', label: 'Phone', accessor: (row) => row.phone, width: 140 },
    { key: 'tier', label: 'Tier', accessor: (row) => capitalised(row.tier || 'bronze'), width: 90 },
    { ...number('visits', 'Visits'), width: 90 },
    { ...amount('spent', 'Total Spent'), width: 130 },
    { ...perUnit({ key: 'avg_order', label: 'Avg Order' }, 'spent', 'visits'), width: 120 },
    { ...number('points', 'Points', 'What the customer has now.'), total: false, width: 110 },
    {
      key: 'last_visit',
      label: 'Last Visit',
      width: 120,
      accessor: (row) => (row.last_visit ? sastDateString(row.last_visit) : 'N/A'),
      render: (row) => (row.last_visit ? day(row.last_visit) : 'N/A'),
    },
  ],
}
