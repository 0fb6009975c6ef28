import { amount, number } from '../report/columns'
import type { Report } from '../report/report'

export interface VatRate {
  code: string
  orders: number
  net: number
  vat: number
}

const RATES: Record<string, string> = {
  STD: 'Standard 15%',
  ZER: 'Zero-rated 0%',
  EXM: 'Exempt',
  none: 'No VAT charged',
}

const rateOf = ({ code }: VatRate) => RATES[code] ?? code

export const VAT_DETAIL: Report<VatRate> = {
  id: 'vat-detail',
  title: 'VAT detail by rate',
  period: 'last-30',
  fileName: 'vat_detail',
  rowKey: (row) => row.code,
  columns: [
    { key: 'rate', label: 'VAT Rate', accessor: rateOf },
    // A sale of goods at two rates is an order of both.
    { ...number<VatRate>('orders', 'Orders', 'Receipts that hold goods at this rate.'), total: false },
    amount('net', 'Net (excl VAT)', 'What the goods at this rate have brought, without VAT.'),
    amount(
      'vat',
      'VAT',
      'Output VAT due, as the tills have charged it: refunds are taken off. Invoices from the office are in the VAT return, and not here.',
    ),
    {
      key: 'gross',
      label: 'Gross (incl VAT)',
      currency: true,
      accessor: (row) => row.net + row.vat,
      tooltip: 'Net + VAT. Matches the customer-facing sale total.',
    },
  ],
  chart: (rows) => ({
    title: 'Net vs VAT per rate',
    type: 'bar',
    stacked: true,
    currency: true,
    xKey: 'rate',
    data: rows.map((row) => ({ ...row, rate: rateOf(row) })),
    series: [
      { key: 'net', label: 'Net' },
      { key: 'vat', label: 'VAT' },
    ],
  }),
}
