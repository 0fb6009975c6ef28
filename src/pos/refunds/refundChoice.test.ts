/*
 * Checks the rules of refundChoice on small made-up sales: what a line is worth, how much of it
 * can be picked, which lines are offered, and when serials must be named. The two helpers below
 * fill in plain defaults, so each test spells out just the fields it is about.
 */
import { describe, expect, it } from 'vitest'
import {
  firstPicks,
  partsOf,
  pick,
  type RefundableSale,
  refundAmount,
  type SaleLine,
  unitsReturned,
  unitsToChoose,
  worthOf,
} from './refundChoice'

const line = (id: string, changes: Partial<SaleLine> = {}): SaleLine =>
  ({
    id,
    name: id,
    product_id: `product-${id}`,
    part_of: null,
    quantity: 1,
    returned: 0,
    refunded: 0,
    paid: 10,
    subtotal: 10,
    ...changes,
  }) as SaleLine

/**
 * The casts let a partial sale pass as a full one, so a function that starts to read another field
 * needs it added here.
 */
const sale = (lines: SaleLine[], changes: object = {}) =>
  ({ sale: { total_amount: 100 }, lines, units: [], refunds: [], ...changes }) as unknown as RefundableSale

describe('a refund', () => {
  it('gives back what was paid, to the cent, however the goods come back', () => {
    // Three at R10 with R10 off.
    const goods = line('Cola', { quantity: 3, subtotal: 30, paid: 20 })
    // One of three is 20 / 3, so 6.67. Two are worth 13.33, less the 6.67 already refunded, which
    // gives 6.66. The third takes the rest up to 20, again 6.67.
    const one = worthOf(goods, 1)
    const two = worthOf({ ...goods, returned: 1, refunded: one }, 1)
    const three = worthOf({ ...goods, returned: 2, refunded: one + two }, 1)
    expect([one, two, three]).toEqual([6.67, 6.66, 6.67])
    expect(worthOf(goods, 3)).toBe(20)
  })

  it('takes no more of a line than is left, and parts of what is weighed', () => {
    const meat = line('Mince', { unit: 'KG', quantity: 1.25, returned: 0.5 })
    expect(partsOf(meat)).toBe('kg')
    // Of 1.25 kg, 0.5 has come back, so a pick of 2 stops at 0.75.
    expect(pick({}, meat, 2)).toEqual({ Mince: 0.75 })
    expect(pick({ Mince: 0.75 }, meat, 0)).toEqual({})
    expect(partsOf(line('Cola', { quantity: 2 }))).toBeUndefined()
  })

  it('offers what can come back: not what did, nor the goods of a combo without it', () => {
    const lines = [
      line('Combo'),
      line('Coffee', { part_of: 'Combo', paid: 0, subtotal: 0 }),
      line('Gone', { returned: 1, refunded: 10 }),
      line('Exchanged', { paid: -50, subtotal: -50 }),
    ]
    // Only Combo passes: Coffee belongs to it, Gone has nothing left, and Exchanged is below zero.
    // With Cake there are two candidates, so nothing is picked beforehand.
    expect(firstPicks(sale(lines))).toEqual({ Combo: 1 })
    expect(firstPicks(sale([...lines, line('Cake')]))).toEqual({})
  })

  it('of a sale that has lost its lines is for all that is left of it', () => {
    expect(refundAmount(sale([], { refunds: [{ totalAmount: 30 }] }), {})).toBe(70)
  })

  it('asks which serials came back only where some stay with the customer', () => {
    const phones = line('Phone', { quantity: 2 })
    const units = ['A', 'B'].map((id) => ({ id, product_id: phones.product_id }))
    const sold = sale([phones], { units })
    expect(unitsToChoose(sold, { Phone: 2 })).toEqual([])
    expect(unitsReturned(sold, { Phone: 2 }, new Set())).toEqual(['A', 'B'])
    expect(unitsToChoose(sold, { Phone: 1 })).toMatchObject([{ needed: 1 }])
    expect(unitsReturned(sold, { Phone: 1 }, new Set())).toBeNull()
    expect(unitsReturned(sold, { Phone: 1 }, new Set(['B']))).toEqual(['B'])
    // Too many serials hold the refund back just as too few do.
    expect(unitsReturned(sold, { Phone: 1 }, new Set(['A', 'B']))).toBeNull()
  })
})
