/*
 * Checks how an amount due turns into payment parts when goods came back or part of the cart was
 * paid in the web shop. Bare line objects go through `tenderOf`, which must divide the total among
 * the methods, and through `vouchersPaidBack`, which must divide the voucher part among the
 * refunds. One more test turns a refund into a cart line and expects its total to be exactly the
 * amount refunded.
 */
import { describe, expect, it } from 'vitest'
import { refundLines } from '@/pos/refunds/refundCart'
import type { LineRefund } from './cart/cartLine'
import { saleTotals } from './cart/totals'
import { vouchersPaidBack } from './payingBack'
import { tenderOf } from './tender'

const refund = (id: string, credits: Partial<LineRefund['credits']>) => ({
  price: -10,
  quantity: 1,
  refund: { id, credits: { account: 0, wallet: 0, voucher: 0, ...credits }, voucherCode: `VCH-${id}` },
})

const totals = (total: number) => ({ total, tipAmount: 0 }) as Parameters<typeof tenderOf>[0]

describe('a sale below zero', () => {
  // Two lines of refund `b` carry the same credits, which count once per refund id: 40 for the
  // wallet, not 80, and 10 + 20 = 30 for vouchers.
  const ofTwo = [
    refund('b', { wallet: 40, voucher: 10 }),
    refund('a', { voucher: 20 }),
    refund('b', { wallet: 40, voucher: 10 }),
  ]
  it.each<[string, number, string, [string, number][]]>([
    ['in cash', -50, 'cash', [['cash', -50]]],
    [
      'in cash, of what a wallet had paid',
      -100,
      'split',
      [
        ['wallet', -40],
        ['voucher', -30],
        ['cash', -30],
      ],
    ],
    ['for less than the wallet had paid', -25, 'wallet', [['wallet', -25]]],
  ])('gives back %s', (_, total, method, parts) => {
    const lines = total === -50 ? [refund('a', {})] : ofTwo
    // What is pressed beside the cash is no tip.
    const tender = tenderOf(totals(total), { paymentMethod: 'cash', tipAmount: 5 }, lines)
    expect([tender.method, tender.parts.map((part) => [part.method, part.amount]), tender.tipAmount]).toEqual(
      [method, parts, 0],
    )
  })

  it('puts on each voucher what the backend does', () => {
    // The wallet takes 40 of the 65 first, so 25 is left for vouchers. They are filled by refund
    // id, not by place in the cart: `a` gets its 20, `b` 5 of its 10.
    expect(vouchersPaidBack(ofTwo, 65)).toEqual([
      { code: 'VCH-a', amount: 20 },
      { code: 'VCH-b', amount: 5 },
    ])
  })
})

it('asks for what came back exactly what was paid for it', () => {
  // Three for 20 have no unit price in whole cents: 6.67 each would give back 20.01.
  const [line] = refundLines({
    refundId: 'r',
    refundNumber: 'RF-1',
    orderNumber: 'A-1',
    reason: 'Quality issue',
    credits: { account: 0, wallet: 0, voucher: 0 },
    voucher: null,
    lines: [
      {
        id: 'l',
        saleItemId: null,
        productId: null,
        comboId: null,
        name: 'Bread',
        quantity: 3,
        amount: 20,
        vatType: 'zero',
        barcode: null,
      },
    ],
  })
  const cart = [{ ...line!, key: 'k', quantity: 3, basePrice: 0 }]
  const none = { tipAmount: 0, loyaltyDiscount: 0, discountAmount: 0 }
  expect(saleTotals(cart, none, 15)).toMatchObject({ total: -20, taxAmount: 0 })
})

it('takes off what was paid in the web shop, whatever is rung up beside it', () => {
  const web = { price: 102.5, quantity: 2, paidOnline: 205 }
  const coffee = { price: 30, quantity: 1 }
  const parts = (due: number, lines: object[]) =>
    tenderOf(totals(due), { paymentMethod: 'cash' }, lines as never).parts.map(({ method, amount }) => [
      method,
      amount,
    ])
  expect(parts(235, [web, coffee])).toEqual([
    ['paid_online', 205],
    ['cash', 30],
  ])
  // One more of the same was not paid there, and one less was.
  expect(parts(307.5, [{ ...web, quantity: 3 }])).toEqual([
    ['paid_online', 205],
    ['cash', 102.5],
  ])
  // What was paid online is capped by what is still in the cart, 102.50 of the 205.
  expect(parts(102.5, [{ ...web, quantity: 1 }])).toEqual([['paid_online', 102.5]])
})
