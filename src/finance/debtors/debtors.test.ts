/*
 * Checks the path of debtor figures from rows to text: ageing totals with their CSV and printed
 * report, the spreading of a payment, the running balance of a statement, and the due date and
 * delivery address of an invoice. The functions get made-up rows, so no query is run.
 */
import { expect, it } from 'vitest'
import { deliveryAddressOf, dueDateOf } from '@/sales-documents/invoices/invoices'
import { type ArAgingRow, agingCsv, agingReport, groupAgingByClient, sumAgingBuckets } from './ageing'
import { autoAllocatePayment, type OpenInvoice } from './payments'
import { buildReportHtml } from './reportHtml'
import { statementHtml } from './statementPage'
import { type Statement, statementLines } from './statementText'

/**
 * The name holds quotes and angle brackets, so that CSV quoting and HTML escaping both have
 * something to do. Without an id the name is null too.
 */
const row = (customer_id: string | null, bucket: string, balance: number): ArAgingRow => ({
  customer_id,
  customer_name: customer_id && `"${customer_id}" <Ltd>`,
  bucket,
  balance,
  total_amount: balance,
  amount_paid: 0,
  credits_applied: 0,
  days_overdue: 0,
})

it('adds up who owes how much for how long, and writes it for spreadsheets and paper', () => {
  // The two amounts of 0.1 and 0.2 add up to slightly more than 0.3 in floating point, so the
  // exact figures below need rounding. The bucket `later` has no column: its 1 counts in the
  // totals alone, which makes School's 0.3 + 1 = 1.3.
  const rows = [
    row('Credit', 'current', -12.5),
    row('School', 'days120', 0.1),
    row('School', 'days120', 0.2),
    row(null, 'days30', 5),
    row('School', 'later', 1),
  ]
  // The groups are expected by falling total, 5, 1.3 and -12.5, though the rows come in another
  // order.
  const clients = groupAgingByClient(rows)
  const sums = sumAgingBuckets(rows)
  expect(clients.map(({ customer_name, total }) => [customer_name, total])).toEqual([
    ['Unallocated', 5],
    ['"School" <Ltd>', 1.3],
    ['"Credit" <Ltd>', -12.5],
  ])
  expect(sums).toEqual({ current: -12.5, days30: 5, days60: 0, days90: 0, days120: 0.3, total: -6.2 })
  // The CSV starts with a byte order mark, doubles quotes inside a field and ends its lines with
  // CRLF, as spreadsheets expect.
  expect(agingCsv(clients, sums)).toBe(
    [
      '\uFEFF"Client","Current","1-30","31-60","61-90","90+","Total"',
      '"Unallocated","0.00","5.00","0.00","0.00","0.00","5.00"',
      '"""School"" <Ltd>","0.00","0.00","0.00","0.00","0.30","1.30"',
      '"""Credit"" <Ltd>","-12.50","0.00","0.00","0.00","0.00","-12.50"',
      '"TOTAL","-12.50","5.00","0.00","0.00","0.30","-6.20"',
    ].join('\r\n'),
  )
  const paper = buildReportHtml(agingReport(clients, sums, { asOf: '2025-03-05' }))
  expect(paper).toContain('Branch: All branches')
  expect(paper).toContain('Period: … → 05 Mar 2025')
  // The tone of a row isn't the sign of its total: School's is above zero and its row is still
  // marked negative.
  expect(paper).toContain('<tr class="negative"><td>&quot;School&quot; &lt;Ltd&gt;</td>')
})

it('spreads money over the oldest invoices', () => {
  const invoices = [300, 500, 400].map(
    (total_amount, place): OpenInvoice => ({
      id: `${place}`,
      invoice_number: null,
      invoice_date: '2025-01-01',
      total_amount,
      amount_paid: 0,
      status: 'issued',
    }),
  )
  // 300 and 500 are settled in full, which leaves 200 for the invoice of 400.
  expect(autoAllocatePayment(1000, invoices)).toEqual({ 0: 300, 1: 500, 2: 200 })
  expect(autoAllocatePayment(0, invoices)).toEqual({})
  // 300.1 - 300 isn't exactly 0.1 in floating point, so this holds only with rounding.
  expect(autoAllocatePayment(300.1, invoices)).toEqual({ 0: 300, 1: 0.1 })
})

it('runs a balance through a statement: payments lower it, and what was given back does too', () => {
  // The lines run -12 + 100 = 88, 88 - 150 = -62 and -62 - 10 = -72, which is also the closing
  // balance.
  const statement: Statement = {
    id: '3fa85f64-0000-0000-0000-000000000000',
    statement_date: '2025-03-05',
    opening_balance: -12,
    total_invoiced: 90,
    total_paid: 150,
    closing_balance: -72,
    line_items: [
      { date: '2025-03-01', type: 'invoice', reference: 'INV-1', amount: 100 },
      { date: '2025-03-02', type: 'payment', reference: null, amount: 150 },
      { date: '2025-03-03', type: 'credit note', reference: '<b>', amount: -10 },
    ],
    issuer: null,
    client: null,
  }
  expect(statementLines(statement).map(({ debit, credit, balance }) => [debit, credit, balance])).toEqual([
    ['R100.00', '', 'R88.00'],
    ['', 'R150.00', 'R-62.00'],
    ['R-10.00', '', 'R-72.00'],
  ])
  const page = statementHtml(statement)
  expect(page).toContain('Ref: 3FA85F64')
  expect(page).toContain('&lt;b&gt;')
  expect(page).toContain('Paid: <b>-R150.00</b>')
})

it('knows when an invoice is due and where its goods go', () => {
  // February 2025 has 28 days, so 30 days after 31 January is 2 March.
  expect(dueDateOf('2025-01-31', { payment_terms_days: 30 })).toBe('2025-03-02')
  expect(dueDateOf('2025-01-31', { payment_terms_days: 0 })).toBe('')
  expect(dueDateOf('', { payment_terms_days: 30 })).toBe('')

  const address = (address_type: string, line1: string, is_default = false) => ({
    address_type,
    line1,
    line2: null,
    city: 'Pretoria',
    province: null,
    postal_code: '0083',
    country: null,
    is_default,
  })
  const [billing, office, shed] = [
    address('billing', 'Box 1', true),
    address('physical', 'Office', true),
    address('delivery', 'Shed'),
  ]
  // A delivery address wins even over defaults of other types, then a physical one, then billing;
  // the typed text serves only when there is no address.
  expect(deliveryAddressOf([billing, office, shed], 'Typed')).toBe('Shed\nPretoria\n0083')
  expect(deliveryAddressOf([billing, office], 'Typed')).toContain('Office')
  expect(deliveryAddressOf([billing], 'Typed')).toContain('Box 1')
  expect(deliveryAddressOf([], 'Typed')).toBe('Typed')
})
