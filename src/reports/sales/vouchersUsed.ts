import { dateTime } from '@/shared/officeText'
import { sastDateString, sastTimeString } from '@/shared/tradingDay'
import { amount } from '../report/columns'
import type { Report } from '../report/report'

export interface Redemption {
  id: string
  redeemed_at: string
  code: string | null
  type: string | null
  value: number
  discount: number
  patron: string | null
}

export const VOUCHER_REDEMPTIONS: Report<Redemption> = {
  id: 'voucher-redemptions',
  title: 'Voucher redemptions',
  period: 'last-30',
  fileName: 'voucher_redemptions',
  rowKey: (row) => row.id,
  sort: (a, b) => b.redeemed_at.localeCompare(a.redeemed_at),
  columns: [
    {
      key: 'date',
      label: 'Redeemed At',
      accessor: (row) => `${sastDateString(row.redeemed_at)} ${sastTimeString(row.redeemed_at)}`,
      render: (row) => dateTime(row.redeemed_at),
    },
    { key: 'code', label: 'Voucher Code', accessor: (row) => row.code ?? '—' },
    { key: 'type', label: 'Type', accessor: (row) => row.type?.replaceAll('_', ' ') ?? '—' },
    // One voucher may be used many times.
    { ...amount<Redemption>('value', 'Face Value'), total: false },
    amount('discount', 'Discount Applied'),
    { key: 'patron', label: 'Patron', accessor: (row) => row.patron ?? 'Guest' },
  ],
}
