import { day } from '@/shared/officeText'
import { withWidths } from '../report/columns'
import type { Report } from '../report/report'

/** One day, and what was paid how. */
export type TenderDay = { day: string; txns: number; total: number } & Partial<Record<Tender, number>>

type Tender =
  'cash' | 'card' | 'zapper' | 'yoco' | 'eft' | 'voucher' | 'account' | 'wallet' | 'platform' | 'other'

const sumOf = (row: TenderDay, ...tenders: Tender[]) =>
  tenders.reduce((sum, tender) => sum + (row[tender] ?? 0), 0)

const tender = (key: Tender, label: string, tooltip?: string) => ({
  key,
  label,
  tooltip,
  currency: true,
  accessor: (row: TenderDay) => row[key] ?? 0,
})

const WIDTHS = {
  date: 130,
  txns: 80,
  cash: 115,
  card: 115,
  zapper: 95,
  yoco: 95,
  eft: 95,
  voucher: 105,
  account: 120,
  wallet: 95,
  platform: 120,
  other: 95,
  total: 120,
}

export const TENDER_REPORT: Report<TenderDay> = {
  id: 'tender-report',
  title: 'Tender breakdown by day',
  period: 'last-30',
  fileName: 'tender_report',
  rowKey: (row) => row.day,
  columns: withWidths(WIDTHS, [
    {
      key: 'date',
      label: 'Date',
      accessor: (row) => row.day,
      render: (row) => day(row.day),
      tooltip: 'Click the row to see every payment leg for that day.',
    },
    { key: 'txns', label: 'Txns', accessor: (row) => row.txns, numeric: true, total: true },
    tender('cash', 'Cash', 'Cash leg of every completed sale on this day.'),
    tender('card', 'Card', 'Generic card tender (excludes Zapper/Yoco below).'),
    tender('zapper', 'Zapper'),
    tender('yoco', 'Yoco'),
    tender('eft', 'EFT'),
    tender('voucher', 'Voucher'),
    tender('account', 'Account', 'Customer-account / on-credit sales (AR 1300).'),
    tender('wallet', 'Wallet'),
    tender('platform', 'Platforms', 'Uber Eats, Mr D and other settled-by-platform tenders.'),
    tender('other', 'Other'),
    {
      key: 'total',
      label: 'Total',
      accessor: (row) => row.total,
      currency: true,
      tooltip: 'Sum of all tender legs for the day — should equal day-end Gross.',
    },
  ]),
  chart: (rows) => ({
    title: 'Tender breakdown by day',
    type: 'bar',
    height: 300,
    currency: true,
    xKey: 'date',
    data: rows.map((row) => ({
      ...row,
      date: day(row.day),
      cards: sumOf(row, 'card', 'zapper', 'yoco'),
      others: sumOf(row, 'other', 'wallet'),
    })),
    series: [
      { key: 'cash', label: 'Cash' },
      { key: 'cards', label: 'Card' },
      { key: 'eft', label: 'EFT' },
      { key: 'voucher', label: 'Voucher' },
      { key: 'account', label: 'Account' },
      { key: 'platform', label: 'Platforms' },
      { key: 'others', label: 'Wallet and other' },
    ],
  }),
}
