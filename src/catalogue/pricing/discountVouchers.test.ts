import { expect, it } from 'vitest'
import { NEW_VOUCHER, voucherSchema } from './discountVouchers'

const check = (typed: object) =>
  voucherSchema.safeParse({ code: '', valid_until: '', ...NEW_VOUCHER(), ...typed })

it('reads an emptied number as the one that was there', () => {
  expect(check({ value: null, max_uses: null, min_order_amount: null }).data).toMatchObject({
    value: 0,
    max_uses: 1,
    min_order_amount: 0,
  })
})

it.each([
  ['more than everything off', 'value', { voucher_type: 'percentage', value: 150 }],
  ['no use at all', 'max_uses', { max_uses: 0 }],
  ['an end before the beginning', 'valid_until', { valid_from: '2027-01-05', valid_until: '2027-01-04' }],
])('refuses %s', (_, field, typed) => {
  expect(check(typed).error?.issues.map(({ path }) => path)).toEqual([[field]])
})
