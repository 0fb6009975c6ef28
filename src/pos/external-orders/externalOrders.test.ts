/*
 * Pins down the pure rules for outside orders: when a collection is overdue, what the kitchen is
 * told, when cancelling must also void a sale, and how items and amounts are read.
 */
import { expect, it } from 'vitest'
import { formatOrderAmount, getCollectionInfo, needsCancelAndVoid, toKitchenItems } from './externalOrders'
import { isOverdueCollection } from './overdueOrders'

const promised_at = '2027-01-01T10:00:00Z'

// Five minutes of grace run from 10:00:00, so 10:05:00 is overdue and 10:04:59 is not. A
// fulfilment type of null counts as a collection.
it.each([
  ['accepted', 'collection', '10:05:00', true],
  ['accepted', 'collection', '10:04:59', false],
  ['ready', null, '10:05:00', true],
  ['ready', 'delivery', '11:00:00', false],
  ['pending', 'collection', '11:00:00', false],
])('%s order for %s at %s is overdue: %s', (state, fulfilment_type, time, overdue) => {
  const now = Date.parse(`2027-01-01T${time}Z`)
  expect(isOverdueCollection({ state, fulfilment_type, promised_at }, now)).toBe(overdue)
  // 'soon' parses to NaN, and no comparison with NaN holds, so an unreadable time raises no alarm.
  expect(isOverdueCollection({ state, fulfilment_type, promised_at: 'soon' }, now)).toBe(false)
})

// 10:00 UTC is 12:00 in Johannesburg, the default zone. 'curb side' has no entry in the table, so
// it is shown as it came, in capitals.
it.each([
  ['Take-Away', 'COLLECTION'],
  ['curb side', 'CURB SIDE'],
  ['dine_in', undefined],
  [null, undefined],
])('tells the kitchen of %s as %s, at the time of the shop', (fulfilment_type, collectionLabel) => {
  expect(getCollectionInfo({ fulfilment_type, promised_at })).toEqual({
    collectionLabel,
    collectionTime: '12:00',
  })
})

it('voids the sale of an order only while nobody has paid for it', () => {
  const order = { state: 'ready', sale_handoff_status: 'linked', tillora_sale_id: 's1' }
  expect(needsCancelAndVoid({ ...order, payment_state: 'unpaid' })).toBe(true)
  expect(needsCancelAndVoid({ ...order, payment_state: 'paid' })).toBe(false)
  expect(needsCancelAndVoid({ ...order, payment_state: 'unpaid', sale_handoff_status: 'blocked' })).toBe(
    false,
  )
})

// The empty modifier has no name and is left out.
it('reads the lines of every channel', () => {
  const modifiers = ['Large', { name: 'Oat milk' }, {}]
  const items = [{ name: 'Latte', quantity: 2, notes: '', modifiers }]
  expect(toKitchenItems({ items })).toMatchObject([
    { productName: 'Latte', quantity: 2, modifiers: [{ name: 'Large' }, { name: 'Oat milk' }] },
  ])
  expect([formatOrderAmount(12.5, 'ZAR'), formatOrderAmount(12.5, 'USD')]).toEqual(['R12.50', 'USD 12.50'])
})
