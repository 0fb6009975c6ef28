import { amount, number, share, withShares } from '../report/columns'
import type { Report } from '../report/report'

/** A tender, and what came in by it. */
export interface TenderShare {
  method: string
  count: number
  amount: number
  tips: number
  share?: number
}

const LABELS: Record<string, string> = {
  cash: 'Cash',
  card: 'Card',
  zapper: 'Zapper',
  yoco: 'Yoco',
  eft: 'EFT',
  account: 'Account',
  voucher: 'Voucher',
  wallet: 'Wallet',
  uber_eats: 'Uber Eats',
  mr_d: 'Mr D Food',
  platform: 'Other platforms',
  other: 'Other',
}

const labelOf = ({ method }: TenderShare) => LABELS[method] ?? method

export const PAYMENT_MIX: Report<TenderShare> = {
  id: 'payment-mix',
  title: 'Payment method mix',
  period: 'last-30',
  fileName: 'payment_mix',
  rowKey: (row) => row.method,
  complete: withShares('amount'),
  sort: (a, b) => b.amount - a.amount,
  columns: [
    { key: 'method', label: 'Payment Method', accessor: labelOf },
    number('count', 'Transactions'),
    amount(
      'amount',
      'Amount',
      'Total transacted value for this tender (split-payment legs counted separately).',
    ),
    amount('tips', 'Tips'),
    share('(Tender Amount ÷ All-tenders Amount) × 100.'),
  ],
  chart: (rows) => ({
    title: 'Tender share by amount',
    type: 'pie',
    currency: true,
    nameKey: 'method',
    valueKey: 'amount',
    // What went back is no part of a ring.
    data: rows.filter(({ amount }) => amount > 0).map((row) => ({ ...row, method: labelOf(row) })),
  }),
}
