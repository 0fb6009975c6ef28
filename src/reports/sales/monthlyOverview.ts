import { day } from '@/shared/officeText'
import { amount, number, withWidths } from '../report/columns'
import type { Report } from '../report/report'

/** A day: what it turned over, how that was paid, and what was taken off it. */
export interface OverviewDay {
  day: string
  txns: number
  total: number
  cash?: number
  card?: number
  zapper?: number
  yoco?: number
  eft?: number
  voucher?: number
  account?: number
  wallet?: number
  platform?: number
  other?: number
  discounts: number
  vat: number
  voids: number
  voids_count: number
  refunds: number
  refunds_count: number
}

const WIDTHS = {
  date: 120,
  txns: 95,
  gross: 150,
  refunds: 125,
  total: 130,
  cash: 115,
  card: 115,
  zapper: 95,
  yoco: 95,
  eft: 105,
  voucher: 125,
  account: 125,
  wallet: 95,
  platform: 130,
  other: 105,
  discounts: 135,
  vat: 105,
  voids: 110,
}

export const MONTHLY_OVERVIEW: Report<OverviewDay> = {
  id: 'monthly-overview',
  title: 'Monthly overview',
  period: 'mtd',
  fileName: 'monthly_overview',
  rowKey: (row) => row.day,
  columns: withWidths(WIDTHS, [
    { key: 'date', label: 'Date', accessor: (row) => row.day, render: (row) => day(row.day) },
    number('txns', 'Orders'),
    {
      key: 'gross',
      label: 'Gross Sales',
      currency: true,
      accessor: (row) => row.total + row.refunds,
      tooltip: 'What was sold that day, with VAT and after discounts, before refunds.',
    },
    amount('refunds', 'Refunds', 'What customers got back that day.'),
    amount('total', 'Net Sales', 'Gross sales less refunds: the turnover of the day.'),
    amount('cash', 'Cash', 'Cash tender total — including the cash leg of split payments.'),
    amount('card', 'Card', 'Card tender total — including the card leg of split payments.'),
    amount('zapper', 'Zapper'),
    amount('yoco', 'Yoco'),
    amount('eft', 'EFT', 'EFT / bank-transfer tender total for the day.'),
    amount('voucher', 'Voucher', 'Voucher/gift-card tender total redeemed on the day.'),
    amount('account', 'Account', 'On-account / customer-credit tender total for the day.'),
    amount('wallet', 'Wallet'),
    amount('platform', 'Platforms', 'Uber Eats, Mr D and other settled-by-platform tenders.'),
    amount('other', 'Other', 'Any tender that has no column of its own.'),
    amount('discounts', 'Discounts', 'Total discount value applied to sales on the day, loyalty included.'),
    amount('vat', 'VAT', 'Output VAT on the net sales of the day.'),
    amount('voids', 'Voids', 'Total value of the orders that were voided. They are part of no other figure.'),
  ]),
  chart: (rows) => ({
    title: 'Daily sales breakdown',
    type: 'bar',
    stacked: true,
    currency: true,
    height: 300,
    xKey: 'date',
    data: rows.map((row) => ({
      ...row,
      date: day(row.day),
      cards: (row.card ?? 0) + (row.zapper ?? 0) + (row.yoco ?? 0),
      others: (row.other ?? 0) + (row.wallet ?? 0) + (row.platform ?? 0),
    })),
    series: [
      { key: 'cash', label: 'Cash' },
      { key: 'cards', label: 'Card' },
      { key: 'eft', label: 'EFT' },
      { key: 'voucher', label: 'Voucher' },
      { key: 'account', label: 'Account' },
      { key: 'others', label: 'All other' },
    ],
  }),
}
