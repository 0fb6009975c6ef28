import { expect, it } from 'vitest'
import { lineTotals, voucherTotals } from './vouchers'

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
