/*
 * Checks how taps, packs and combos turn into cart lines, and how serial units are shared out over
 * lines, on plain objects without a backend. The small builders give an item and its group the
 * same id 'g', and tapAll folds taps over the default selection. The resulting choices go through
 * choicesOf onto a line, and addLine and saleItems then show what is charged and what leaves the
 * stock. The serial cases run from cart lines to needs, then to a pick map and back onto the
 * lines.
 */
import { describe, expect, it } from 'vitest'
import { addLine } from '@/sale/cart/cart'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { ActivePriceLevel } from '@/sale/cart/priceLevel'
import { saleItems } from '@/sale/saleRows'
import { comboLine, inUnit, withModifiers } from './chosenLine'
import { type ComboGroup, hasEnough, picksOf } from './combos'
import {
  choicesOf,
  defaultSelection,
  type ModifierSelection,
  openQuestions,
  type PosModifierGroup,
  type PosModifierItem,
  step,
  sumAdjustments,
  tap,
} from './modifiers'
import { matching, pickMapOf, type SerialNeed, type StockUnit, serialNeeds } from './serials'
import { applyPicks } from './trackedLines'

/**
 * The group_id has to equal the id that group() gives: tap stores a choice under the group's id,
 * while isChosen looks it up under the item's group_id. Bounds left at null fall back to 1 and 10.
 */
const item = (id: string, price_adjustment = 0, more: Partial<PosModifierItem> = {}): PosModifierItem => ({
  id,
  group_id: 'g',
  name: id,
  price_adjustment,
  is_default: false,
  display_order: 0,
  ask_quantity: false,
  quantity_prompt: null,
  quantity_min: null,
  quantity_max: null,
  default_quantity: null,
  ...more,
})

/**
 * The overrides are spread last, so a case can replace even the items.
 */
const group = (items: PosModifierItem[], more: Partial<PosModifierGroup> = {}): PosModifierGroup => ({
  id: 'g',
  name: 'Group',
  min_select: 0,
  max_select: 1,
  is_required: false,
  display_order: 0,
  items,
  ...more,
})

/**
 * Each id must be in the group, as tap reads the id of what find returns. An id given twice is a
 * choice taken back.
 */
const tapAll = (from: PosModifierGroup, ids: string[]): ModifierSelection =>
  ids.reduce(
    (selection, id) => tap(selection, from, from.items.find((other) => other.id === id)!),
    defaultSelection([from]),
  )

describe('what can be chosen in a group', () => {
  const items = ['a', 'b', 'c', 'd'].map((id) => item(id))
  // Each row holds a title, the group's rules, the taps and what stays chosen. With room for two,
  // a, b, a, c goes through [a], [a, b] and [b] to [b, c]; with room for three, the fourth tap
  // returns the list unchanged.
  it.each<[string, Partial<PosModifierGroup>, string[], string[]]>([
    ['the last tap wins where one may be had', { max_select: 1 }, ['a', 'b'], ['b']],
    ['a second tap takes it back', { max_select: 1 }, ['a', 'a'], []],
    ['a full group takes no more', { max_select: 3 }, ['a', 'b', 'c', 'd'], ['a', 'b', 'c']],
    ['one taken back makes room', { max_select: 2 }, ['a', 'b', 'a', 'c'], ['b', 'c']],
  ])('%s', (_, rules, taps, chosen) => {
    expect(tapAll(group(items, rules), taps).chosen.g).toEqual(chosen)
  })

  // One item is tapped in each row. The first needs min(2, 3, 4) = 2 and stays open; the last has
  // a single item to offer, so its minimum of 2 drops to 1 and the tap is enough.
  it.each<[string, Partial<PosModifierGroup>, boolean]>([
    ['required, with too few', { is_required: true, min_select: 2, max_select: 3 }, true],
    ['required, with enough', { is_required: true, min_select: 1 }, false],
    ['required, with a minimum of none', { is_required: true, min_select: 0 }, false],
    ['not required', { min_select: 2, max_select: 3 }, false],
    ['required, with all that there is', { is_required: true, min_select: 2, items: [item('a')] }, false],
  ])('holds the order up: %s', (_, rules, isOpen) => {
    const asked = group(items, rules)
    expect(openQuestions([asked], tapAll(asked, ['a'])).length > 0).toBe(isOpen)
  })
})

it('charges each of several, and tells the kitchen how many', () => {
  const shot = item('Extra shot', 9, { ask_quantity: true, quantity_max: 3 })
  // Room for two is needed here: with a maximum of one, the tap on Decaf would replace the shot.
  const asked = group([shot, item('Decaf', -2)], { max_select: 2 })
  let selection = tapAll(asked, ['Extra shot', 'Decaf'])
  // A counted item starts at its least, here 1, so three steps give 2, 3 and again 3, held by
  // quantity_max.
  for (const by of [1, 1, 1]) selection = step(selection, shot, by)
  const choices = choicesOf([asked], selection)
  expect(choices.map(({ name, priceAdjustment }) => [name, priceAdjustment])).toEqual([
    ['Extra shot ×3', 27],
    ['Decaf', -2],
  ])
  // 3 × 9 - 2 = 25; Decaf isn't counted and so goes in once.
  expect(sumAdjustments(choices)).toBe(25)
})

describe('the price of a line', () => {
  const cola: NewCartLine = { productId: 'cola', name: 'Cola', price: 14 }
  // Less than six single colas at 14, which make 84, so a price worked out from the plain item
  // would show up.
  const sixPack = { unitId: 'u', unitName: '6-pack', unitPrice: 74.99, quantityPerUnit: 6 }
  // The group is built twice without harm, because a selection refers to groups and items by id
  // and not by object.
  const ice = choicesOf([group([item('Ice', 5)])], tapAll(group([item('Ice', 5)]), ['Ice']))
  const staff: ActivePriceLevel = {
    id: 's',
    name: 'Staff',
    default_discount_percent: 0,
    prices: { cola: 10 },
  }

  it('has the modifiers of a pack once, at every price level', () => {
    const line = withModifiers(inUnit(cola, sixPack), ice)
    expect(line).toMatchObject({ name: 'Cola (6-pack)', price: 79.99, stockMultiplier: 6 })
    // Six colas at the level's 10 make 60, and the ice adds its 5 once, not six times.
    expect(addLine([], { ...line, key: 'k' }, staff)[0]!.price).toBe(65)
  })

  it('counts packs of what is else weighed, also those of less than a kilogram', () => {
    const biltong: NewCartLine = { productId: 'biltong', name: 'Biltong', price: 400, typedUnit: 'kg' }
    const pack = inUnit(biltong, { unitId: 'u', unitName: '250 g', unitPrice: 100, quantityPerUnit: 0.25 })
    // The quantity now counts packs; with the unit left on, 3 would read as three kilograms.
    expect(pack.typedUnit).toBeUndefined()
    // Three packs of 0.25 are 0.75 kg, and 100 / 0.25 brings the price back to 400 per kilogram.
    // The subtotal is the same either way: 3 × 100 or 0.75 × 400.
    const [sold] = saleItems(addLine([], { ...pack, key: 'k', quantity: 3 }))
    expect(sold).toMatchObject({ quantity: 0.75, unit_price: 400, subtotal: 300 })
  })

  it('has what the choices of a combo cost more or less', () => {
    const choice = (id: string, price_adjustment: number) => ({
      id,
      product_id: id,
      name: id,
      price_adjustment,
      isOff: false,
    })
    const groups: ComboGroup[] = [
      {
        id: 'main',
        name: 'Main',
        min_select: 1,
        max_select: 1,
        items: [choice('burger', 10), choice('wrap', 0)],
      },
      {
        id: 'drink',
        name: 'Drink',
        min_select: 1,
        max_select: 2,
        items: [choice('water', -5), choice('tea', 3)],
      },
    ]
    const picks = { main: ['burger'], drink: ['water'] }
    expect(groups.map((asked) => hasEnough(asked, picks))).toEqual([true, true])
    // A group without an entry in the picks counts as one with nothing picked, which is below its
    // minimum of 1.
    expect(hasEnough(groups[1]!, { main: ['burger'] })).toBe(false)
    // 65 + 10 - 5 = 70: a choice can also lower the price of the combo.
    const line = comboLine({ id: 'lunch', name: 'Lunch', price: 65 }, picksOf(groups, picks))
    expect(line).toMatchObject({ price: 70, comboId: 'lunch' })
    expect(line.comboSelections).toEqual([
      { groupName: 'Main', productId: 'burger', productName: 'burger', priceAdjustment: 10 },
      { groupName: 'Drink', productId: 'water', productName: 'water', priceAdjustment: -5 },
    ])
  })
})

it('sells no serial unit twice when a product stands on two lines', () => {
  const phone = { productId: 'phone', name: 'Phone', trackingMode: 'serial' }
  const lines = [
    { ...phone, quantity: 2, selectedUnitIds: ['a', 'b'], selectedUnitLabels: ['A1', 'B1'] },
    { ...phone, quantity: 1, selectedUnitIds: ['a'], selectedUnitLabels: ['A1'] },
    // Goods receipt makes no units for batches: asked for, they could never be paid.
    { ...phone, productId: 'vaccine', trackingMode: 'batch', quantity: 1 },
  ]
  // The two phone lines merge into one need of 2 + 1 = 3. Unit 'a' stands on both but is listed
  // once, so one pick is still lacking.
  const [need, ...others] = serialNeeds(lines)
  expect(others).toEqual([])
  expect(need).toMatchObject({
    quantity: 3,
    picked: [
      { id: 'a', label: 'A1' },
      { id: 'b', label: 'B1' },
    ],
  })

  const complete: SerialNeed = { ...need!, picked: [...need!.picked, { id: 'c', label: 'C1' }] }
  const cart = lines.map((line, at) => ({ ...line, key: `${at}`, price: 1, basePrice: 1 }))
  // The picks are dealt out in cart order: the first line takes positions 0 and 1, the second
  // position 2. Its earlier 'a' thus gives way to 'c', and the vaccine, which has no entry in the
  // map, passes through unchanged.
  const sold = applyPicks(cart, pickMapOf([complete]), { phone: 'serial' })
  expect(sold.map((line) => line.selectedUnitLabels)).toEqual([['A1', 'B1'], ['C1'], undefined])
})

it('finds a unit by its number where the shop has more of them than are listed', () => {
  // One more than the list shows. The unit_number is left out, which the search takes as no match.
  const units = Array.from({ length: 501 }, (_, at) => ({ serial_number: `SN-${at}` }) as StockUnit)
  expect(matching(units, '')).toHaveLength(500)
  // The search runs over all units before the list is cut to 500, so the last one is found, in
  // lower case too.
  expect(matching(units, 'sn-500')).toEqual([units[500]])
})
