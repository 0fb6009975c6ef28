import { describe, expect, it } from 'vitest'
import { applyPicks, unpickedLines } from '@/pos/lines/trackedLines'
import { addLine, changeCart, EMPTY_CART, repriceLines, setQuantity, unsentLines } from './cart'
import { type CartLine, type NewCartLine, normaliseCartLines } from './cartLine'
import type { ActivePriceLevel } from './priceLevel'
import { withinStock } from './stockEnforcement'
import { goodsBeforeDiscount, saleTotals, spreadDiscount } from './totals'

let keys = 0
const cartOf = (lines: Partial<NewCartLine>[], level: ActivePriceLevel | null = null) =>
  lines.reduce<CartLine[]>(
    (cart, line) =>
      addLine(cart, { key: `${++keys}`, productId: 'bun', name: 'Bun', price: 10, ...line }, level),
    [],
  )
const quantities = (cart: CartLine[]) => cart.map((line) => line.quantity)
const prices = (cart: CartLine[]) => cart.map((line) => line.price)

describe('adding to the cart', () => {
  it.each<[string, Partial<NewCartLine>[], number[]]>([
    ['the same product twice', [{}, {}], [2]],
    ['the same found by picture and by search', [{ imageUrl: 'a' }, { category: 'Bread' }], [2]],
    ['with and without a modifier', [{ modifiers: [{ name: 'Toasted' }] }, {}], [1, 1]],
    // Merged, the allergy would never reach the kitchen.
    ['with and without a note', [{}, { specialNote: 'Nut allergy' }], [1, 1]],
    ['without different ingredients', [{ removedIngredients: ['Onion'] }, {}], [1, 1]],
    [
      'without the same ingredients',
      [{ removedIngredients: ['Onion', 'Egg'] }, { removedIngredients: ['Egg', 'Onion'] }],
      [2],
    ],
    [
      'a combo with different choices',
      [{ comboSelections: [{ productId: 'cola' }] }, { comboSelections: [{ productId: 'tea' }] }],
      [1, 1],
    ],
    ['a pack and a single one', [{ stockMultiplier: 6 }, { stockMultiplier: 1 }, {}], [1, 2]],
    ['goods coming back', [{ refundRef: 'A → B' }, { refundRef: 'A → B' }, {}], [1, 1, 1]],
    ['quoted at two prices', [{ fixedPrice: true }, { fixedPrice: true, price: 9 }], [1, 1]],
    ['quoted at one price', [{ fixedPrice: true }, { fixedPrice: true }], [2]],
    ['before and after a new price', [{}, { price: 11 }, {}], [2, 1]],
    ['weighed twice', [{ quantity: 0.1 }, { quantity: 0.2 }], [0.3]],
  ])('%s', (_, lines, expected) => expect(quantities(cartOf(lines))).toEqual(expected))

  it('never changes a cart that was charged, and gives a changed one another sale id', () => {
    const tried = { ...EMPTY_CART, lines: cartOf([{}]), clientSaleId: 'pos_1_a' }
    // Under the old id the backend would take the new line for stored already.
    expect(changeCart(tried, { lines: [] }).clientSaleId).toMatch(/^pos_\d+_a$/)
    expect(changeCart(tried, { lines: [] }).clientSaleId).not.toBe('pos_1_a')
    expect(changeCart(tried, { lines: tried.lines })).toBe(tried)
    expect(changeCart({ ...tried, chargedTender: 'wallet' }, { lines: [] }).lines).toHaveLength(1)
  })
})

describe('a price level', () => {
  const level = (changes: Partial<ActivePriceLevel>): ActivePriceLevel => ({
    id: 'staff',
    name: 'Staff',
    default_discount_percent: 0,
    prices: {},
    ...changes,
  })

  it.each<[string, Partial<NewCartLine>, Partial<ActivePriceLevel>, number]>([
    ['its own price', { price: 25 }, { prices: { bun: 20 } }, 20],
    ['nothing, when that is its price', { price: 25 }, { prices: { bun: 0 } }, 0],
    ['its discount', { price: 25 }, { default_discount_percent: 10 }, 22.5],
    ['its discount to the cent', { price: 21.9 }, { default_discount_percent: 15 }, 18.62],
    // Six at the price of one would be given away.
    ['as many as are in a pack', { price: 150, stockMultiplier: 6 }, { prices: { bun: 20 } }, 120],
    [
      'what variant and modifiers add',
      { price: 37, variantAdjustment: 5, modifiers: [{ name: 'Ham', priceAdjustment: 7 }] },
      { prices: { bun: 20 } },
      32,
    ],
    [
      'for a combo of one product what that costs',
      { productId: 'lunch', price: 25, comboSelections: [{ productId: 'bun', isWhole: true }] },
      { prices: { bun: 20 } },
      20,
    ],
    [
      'for other combos their own',
      { productId: 'lunch', price: 25, comboSelections: [{ productId: 'bun' }] },
      { prices: { bun: 20 } },
      25,
    ],
    [
      'nothing where a variant takes off more than the price',
      { price: 25, variantAdjustment: -30 },
      { prices: { bun: 20 } },
      0,
    ],
    ['a quoted price as it is', { price: 25, fixedPrice: true }, { prices: { bun: 20 } }, 25],
    ['a refund as it was paid', { price: -25, refundRef: 'A → B' }, { prices: { bun: 20 } }, -25],
  ])('asks %s, and gives the line back as it was', (_, line, changes, price) => {
    const cart = cartOf([line], level(changes))
    expect(prices(cart)).toEqual([price])
    expect(prices(repriceLines(cart, null))).toEqual([line.price])
  })
})

describe('quantities', () => {
  it('end at nothing, and of refunded goods stay as they are', () => {
    const cart = cartOf([{}, { price: -5, refundRef: 'A → B', quantity: 2 }])
    for (const wanted of [0, 1, 3]) expect(quantities(setQuantity(cart, 1, wanted))).toEqual([1, 2])
    expect(quantities(setQuantity(cart, 0, 0))).toEqual([2])
  })

  it('go to the kitchen once, also after a line before them is gone', () => {
    const sent = cartOf([
      { productId: 'soup', sentQuantity: 1 },
      { quantity: 2, sentQuantity: 2 },
    ])
    expect(unsentLines(sent)).toEqual([])
    const one = setQuantity(sent, 0, 0)
    expect(unsentLines(addLine(one, { key: 'x', productId: 'bun', name: 'Bun', price: 10 }))).toMatchObject([
      { productId: 'bun', quantity: 1 },
    ])
    // One taken off and put back was cooked already.
    expect(unsentLines(setQuantity(setQuantity(one, 0, 1), 0, 2))).toEqual([])
    expect(unsentLines(cartOf([{ refundRef: 'A → B' }]))).toEqual([])
  })
})

describe('totals', () => {
  const totals = (lines: Partial<NewCartLine>[], discountAmount = 0) =>
    saleTotals(cartOf(lines), { tipAmount: 0, loyaltyDiscount: 0, discountAmount }, 15)

  it.each<[string, Partial<NewCartLine>[], number, [number, number, number]]>([
    ['standard-rated', [{ price: 115 }], 0, [100, 15, 115]],
    ['with a discount', [{ price: 115 }], 15, [86.96, 13.04, 100]],
    ['goods coming back', [{ price: -50, refundRef: 'A → B' }], 0, [-43.48, -6.52, -50]],
    [
      'bread beside a cola',
      [
        { price: 18, vatType: 'zero' },
        { price: 11.5, name: 'Cola' },
      ],
      0,
      [28, 1.5, 29.5],
    ],
    // Half of the discount falls on the bread, which has no VAT to lower.
    [
      'bread beside a cola, discounted',
      [{ productId: 'bread', price: 23, vatType: 'zero_rated' }, { price: 23 }],
      11.5,
      [32.25, 2.25, 34.5],
    ],
    ['350 g at R12.90', [{ price: 12.9, quantity: 0.35, vatType: 'exempt' }], 0, [4.52, 0, 4.52]],
    // The discount was given while there was more in the cart; the till pays nobody for shopping.
    ['discounted by more than it costs', [{ price: 10 }], 30, [0, 0, 0]],
  ])('%s', (_, lines, discount, [subtotal, taxAmount, total]) => {
    // Different products, so that nothing merges.
    const apart = lines.map((line, at) => ({ productId: `product ${at}`, ...line }))
    expect(totals(apart, discount)).toMatchObject({ subtotal, taxAmount, total })
  })

  it('give a discount on what is sold, not on what is left to pay after an exchange', () => {
    const exchange = cartOf([{ productId: 'jam', price: -35, refundRef: 'A → B' }, { price: 80 }])
    expect(goodsBeforeDiscount(exchange)).toBe(80)
  })

  it('spread a discount to the cent, the rest included', () => {
    expect(spreadDiscount([10, 10, 10], 10)).toEqual([3.33, 3.34, 3.33])
    expect(spreadDiscount([5, -20, 0, 15], 10)).toEqual([2.5, 0, 0, 7.5])
    expect(spreadDiscount([0.01, 0.01, 0.01], 0.02)).toEqual([0.01, 0, 0.01])
  })
})

it('reads stored lines under the names of tables, and drops what has no product', () => {
  const held = [
    { product_id: 7, product_name: 'Koeksister', unit_price: '12.50', quantity: '2' },
    { name: 'Nothing' },
    { productId: 'bun', price: 10, products: { name: 'Bun', vat_type: 'zero' }, specialNote: 'Warm' },
  ]
  expect(normaliseCartLines(held)).toMatchObject([
    { productId: '7', name: 'Koeksister', price: 12.5, quantity: 2, kitchenStationId: null },
    { productId: 'bun', name: 'Bun', vatType: 'zero', specialNote: 'Warm', quantity: 1 },
  ])
  expect(normaliseCartLines(undefined)).toEqual([])
})

it('sells no more than the branch has, packs counted by what is in them', () => {
  const cart = cartOf([{ quantity: 2 }, { stockMultiplier: 6, quantity: 1 }])
  expect(withinStock(cart, 'bun', 8)).toBe(cart)
  expect(quantities(withinStock(cart, 'bun', 7))).toEqual([2])
  expect(quantities(withinStock(cartOf([{ quantity: 3 }]), 'bun', 2))).toEqual([2])
  const weighed = cartOf([0.1, 0.2].map((quantity) => ({ quantity, typedUnit: 'kg' })))
  expect(withinStock(weighed, 'bun', 0.3, 0.2)).toBe(weighed)
  expect(quantities(withinStock(weighed, 'bun', 0.25, 0.2))).toEqual([0.1])
})

it('gives each serial unit to one line only', () => {
  const cart = cartOf([{ quantity: 2 }, { specialNote: 'Gift' }, { refundRef: 'A → B' }])
  const modes = { bun: 'serial' }
  expect(unpickedLines(cart, modes)).toHaveLength(2)
  const picked = applyPicks(cart, { bun: { unitIds: ['a', 'b', 'c'], labels: ['1', '2', '3'] } }, modes)
  expect(picked.map((line) => line.selectedUnitIds)).toEqual([['a', 'b'], ['c'], undefined])
  expect(unpickedLines(picked, modes)).toEqual([])
})
