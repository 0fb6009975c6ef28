import { expect, it } from 'vitest'
import { totalsOf } from '@/frame/output/reportTable'
import { parseCsv } from '@/shared/csv'
import { readReport } from '../report/readReport'
import { SALES_CATEGORIES } from './goodsSold'
import { journalCsv, type ListedSale, offlineMark, tendersOf } from './saleList'

const sale = (values: Partial<ListedSale>) =>
  ({
    id: 'a1b2c3d4-0000',
    order_number: 'CPT-1',
    created_at: '2026-12-31T22:30:00Z',
    order_type: 'takeaway',
    payment_method: 'cash',
    subtotal: 20,
    discount_amount: 5,
    loyalty_discount_amount: 10,
    tax_amount: 3,
    tip_amount: 0,
    total_amount: 23,
    payments: [],
    items: [],
    refunds: [],
    ...values,
  }) as unknown as ListedSale

it('adds up two months before anything is divided', async () => {
  const months = [
    [
      { category: 'Bar', orders: 1, units: 1, revenue: 100 },
      { category: 'Kitchen', orders: 1, units: 2, revenue: 100 },
    ],
    [{ category: 'Kitchen', orders: 2, units: 2, revenue: 200 }],
  ]
  const asked: string[] = []
  const { rows } = await readReport(
    SALES_CATEGORIES,
    { customerId: 'c', branchId: '', from: '2026-12-15', to: '2027-01-05' },
    async (_, { from, to }) => {
      asked.push(`${from} ${to}`)
      return { rows: months.shift(), undecided: 0 }
    },
  )
  expect(asked).toEqual(['2026-12-15 2026-12-31', '2027-01-01 2027-01-05'])
  expect(rows).toEqual([
    { category: 'Kitchen', orders: 3, units: 4, revenue: 300, share: 75 },
    { category: 'Bar', orders: 1, units: 1, revenue: 100, share: 25 },
  ])
  // R175, the sum of both averages, is the price of nothing.
  expect(totalsOf(SALES_CATEGORIES.columns, rows).get('avg_price')).toBe(80)
})

it('splits a sale into cash, card and the rest', () => {
  const halves = [
    { payment_method: 'cash', amount: 80 },
    { payment_method: 'card', amount: 40 },
  ]
  const cases: [method: string | null, payments: typeof halves, cash: number, card: number, other: number][] =
    [
      ['split', halves, 80, 40, 0],
      ['split', [], 0, 0, 120],
      ['debit_card', [], 0, 120, 0],
      ['eft', [], 0, 0, 120],
      [null, [], 0, 0, 120],
    ]
  for (const [payment_method, payments, cash, card, other] of cases) {
    const parts = tendersOf(sale({ payment_method, payments, total_amount: 120 }))
    expect([payment_method, parts]).toEqual([payment_method, { cash, card, other }])
  }
})

it('calls a sale offline when the queue brought it, and names the number on its slip', () => {
  const mark = (offline_sync_status: string | null, notes: string | null) =>
    offlineMark(sale({ offline_sync_status, notes }))
  expect(mark(null, 'No onions')).toBeNull()
  expect(mark('synced', null)).toBe('Captured offline and later synced')
  expect(mark(null, 'No onions | offline REF: ORD-1234 | x')).toBe(
    'Captured offline • original ref: ORD-1234',
  )
})

it('writes the journal for other programs: each receipt with 15 fields, its lines below it', () => {
  const csv = journalCsv([
    sale({
      total_amount: -50,
      customer_name: 'Dlamini, Sipho',
      refunds: [
        { refund_number: 'CN-1', reason: 'Cold "soup"', original: { order_number: 'CPT-0' } },
      ] as never,
      items: [{ product_name: 'Soup', quantity: 1, unit_price: -50, subtotal: -50 }],
    }),
  ])
  const [receipt, line] = parseCsv(csv).rows
  expect(receipt).toMatchObject({
    Date: '2027-01-01 00:30',
    Type: 'refund',
    Description: 'Credit Note — Cold "soup" (Ref: CPT-0)',
    Discount: '15.00',
    Total: '-50.00',
    Customer: 'Dlamini, Sipho',
  })
  expect(line).toMatchObject({ Type: 'line_item', Total: '-50.00', Notes: 'Qty: 1 × R-50.00' })
})
