import { expect, it } from 'vitest'
import { uncapturedProblem } from './capture'
import { backorderOf, lineTotals, voucherTotals } from './vouchers'

const line = {
  quantity_received: 10,
  unit_cost: 12.5,
  discount_percent: 10,
  trade_disc: 5,
  rebate_disc: 0,
  other_disc: 2.345,
  tax_code: 'Standard',
}

it.each([
  ['takes the percentage first, and rounds last', {}, { net: 105.16, tax: 15.77, total: 120.93 }],
  ['never goes below nothing', { trade_disc: 500 }, { net: 0, tax: 0, total: 0 }],
  ['charges no VAT on what has none', { tax_code: 'Zero' }, { net: 105.16, tax: 0, total: 105.16 }],
  ['takes the rate that the paper says', { vat_rate: 10 }, { net: 105.16, tax: 10.52, total: 115.67 }],
  ['credits what goes back', { quantity_received: -10 }, { net: -105.16, tax: -15.77, total: -120.93 }],
])('%s', (_rule, changes, totals) => expect(lineTotals({ ...line, ...changes })).toEqual(totals))

it('adds freight after the VAT', () => {
  const thousand = {
    ...line,
    quantity_received: 1,
    unit_cost: 1000,
    discount_percent: 0,
    trade_disc: 0,
    other_disc: 0,
  }
  expect(voucherTotals([thousand], 150)).toMatchObject({ net: 1000, tax: 150, freight: 150, total: 1300 })
})

it.each([
  [10, 8, 2],
  [8, 10, 0],
  [null, 8, 0],
  [0.3, 0.1, 0.2],
])('of %s ordered and %s received the supplier owes %s', (quantity_ordered, quantity_received, owed) =>
  expect(backorderOf({ quantity_ordered, quantity_received })).toBe(owed),
)

it('receives nothing from the list that has to be told apart', () => {
  const received = (tracking_mode: string | null) => ({
    ...{ id: '1', product_id: '1', product_name: 'Stove', quantity_received: 1, free_qty: 0, unit_cost: 1 },
    tracking_mode,
  })
  expect(uncapturedProblem([received(null), received('none')])).toBeNull()
  expect(uncapturedProblem([received('none'), received('batch')])?.text).toBe(
    'Line "Stove" is batch-tracked. Open the GRV to capture batch and expiry before receiving.',
  )
})
