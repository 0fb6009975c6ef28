/*
 * Runs the reception of goods against a test backend: at a till, from the office, with the packs
 * learned from deliveries, and with the reading of a photographed note. The tests share one shop
 * and one stock of cola, which earlier tests change. The first relies on the opening stock of 10,
 * so a test that moves cola must not be put before it.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Backend, clientFor, enterCode, startTestBackend } from '../../../testing'
import { asker, openShop, type Shop } from '../fixtures'

let backend: Backend
let shop: Shop
beforeAll(async () => {
  backend = await startTestBackend()
  shop = await openShop(backend)
})
afterAll(() => backend.close())

/**
 * The cast yields a JavaScript number, so that `before + 7` adds and does not join text.
 */
const onShelf = async () => {
  const { rows } = await backend.context.db.query<{ quantity: number }>(
    'select quantity::float from branch_stock where product_id = $1',
    [shop.cola],
  )
  return rows[0]!.quantity
}

/**
 * Each call makes a new voucher id. Spreading the same draft keeps the id, which is how the tests
 * save one voucher again.
 */
const delivery = (quantity: number) => ({
  id: randomUUID(),
  number: `GRV-${quantity}`,
  reference: 'DN-1',
  lines: [{ productId: shop.cola, name: 'Cola', quantity, unitCost: 7 }],
  capture: { modes: ['scan'] },
})

it('receives a delivery at the till, by whoever has entered his code and may', async () => {
  const { branch_manager: manager, cashier } = shop.tenant.people
  await backend.context.db.query(
    `insert into product_barcodes (product_id, barcode, pack_qty) values ($1, '6001', 24)`,
    [shop.cola],
  )
  const { scanned } = await shop.ask('find_goods', { text: '6001', staffId: manager.id })
  expect(scanned).toMatchObject({ id: shop.cola, packQty: 24 })

  const draft = delivery(24)
  // The manager's id alone opens nothing while the cashier stands there.
  await enterCode(backend, shop.tenant, cashier.id)
  // The cashier lacks the right, the manager is not the one whose code was entered last, and
  // without an id there is nobody to check. All three must fail the same way.
  for (const staffId of [cashier.id, manager.id, undefined]) {
    const reply = await shop.ask('save_goods_in', { ...draft, staffId })
    expect(reply.error).toContain('no right to receive')
  }
  await enterCode(backend, shop.tenant, manager.id)
  // The second round repeats the same voucher, as a till does that got no answer, and must succeed
  // too. The stock is still 10 afterwards because saving moves no goods.
  for (const _attempt of [1, 2]) {
    expect(await shop.ask('save_goods_in', { ...draft, staffId: manager.id })).toMatchObject({ id: draft.id })
  }
  expect(await onShelf()).toBe(10)
  const receipt = { grvId: draft.id, staffId: manager.id, captured: [] }
  expect(await shop.ask('receive_goods', receipt)).toMatchObject({ received: true })
  // Receiving again must not add the goods twice: the shelf ends at 10 + 24 = 34 and not at 58.
  // `isOwn` accompanies this repeat by the same person.
  expect(await shop.ask('receive_goods', receipt)).toMatchObject({ received: false, isOwn: true })
  expect(await onShelf()).toBe(34)
})

it('serves a buyer in the office, and nobody without the right', async () => {
  const { branch_user: buyer, cashier } = shop.tenant.people
  // The right comes from this row. The cashier gets none, and so serves as the counterexample
  // below.
  await backend.context.db.query(
    `insert into user_permissions (user_id, permission, customer_id) values ($1, 'edit_goods_received', $2)`,
    [buyer.id, shop.tenant.id],
  )
  const { branchId } = shop.tenant
  const client = await clientFor(backend, buyer)
  // With a branch and no terminal identity, the check falls on the signed-in user, so no `staffId`
  // is sent here.
  const byBuyer = asker(client, { branchId })
  const byCashier = asker(await clientFor(backend, cashier), { branchId })
  const draft = delivery(6)
  expect((await byCashier('save_goods_in', draft)).error).toContain('no right')
  expect(await byBuyer('save_goods_in', draft)).toMatchObject({ ok: true })
  // The time is taken as JSON text because a JavaScript date would cut its microseconds, and
  // `seenAt` could then differ from the stored value.
  const { rows } = await backend.context.db.query<{ seen: string }>(
    'select to_jsonb(updated_at) as seen from grv_headers where id = $1',
    [draft.id],
  )
  const change = { ...draft, lines: [{ ...draft.lines[0]!, quantity: 7 }], seenAt: rows[0]!.seen }
  expect(await byBuyer('save_goods_in', change)).toMatchObject({ ok: true })
  // The first change has moved `updated_at`, so the same `seenAt` is now out of date and the
  // second is refused.
  expect((await byBuyer('save_goods_in', change)).error).toContain('Somebody else has changed')
  const before = await onShelf()
  // Setting the status directly on the table must fail, or a voucher could count as received
  // without its goods reaching the stock.
  const bare = await client.from('grv_headers').update({ status: 'received' }).eq('id', draft.id)
  expect(bare.error?.message).toContain('by their own action')
  expect(await byBuyer('receive_goods', { grvId: draft.id, captured: [] })).toMatchObject({ received: true })
  // Seven and not six: the saved change counts, not the first draft.
  expect(await onShelf()).toBe(before + 7)
})

it('offers goods next time in the packs in which they were bought', async () => {
  const { branch_manager: manager } = shop.tenant.people
  const ask = asker(await clientFor(backend, manager), { branchId: shop.tenant.branchId })
  const { query } = backend.context.db
  await query(
    `insert into product_units (tenant_id, product_id, unit_name, quantity_per_unit) values ($1, $2, 'Case', 24)`,
    [shop.tenant.id, shop.cola],
  )
  // Each pair is the quantity and the pack it was bought in. Two deliveries of 12 singles lead to
  // "Pack of 12", and 48 in packs of 24 makes the existing "Case" a purchase unit. Neither 2.5 nor
  // 9 without a pack leaves a unit behind.
  for (const [quantity, packQuantity] of [
    [12, 1],
    [12, 1],
    [48, 24],
    [2.5, 1],
    [9, null],
  ] as const) {
    const draft = delivery(quantity)
    const lines = [{ ...draft.lines[0]!, packQuantity }]
    // The reference is dropped so that these deliveries do not all carry the same supplier's
    // number from `delivery`.
    await ask('save_goods_in', { ...draft, reference: null, lines })
    expect(await ask('receive_goods', { grvId: draft.id, captured: [] })).toMatchObject({ received: true })
  }
  const { rows } = await query(
    `select unit_name as name, is_sell_unit as sold from product_units
     where product_id = $1 and is_purchase_unit order by quantity_per_unit`,
    [shop.cola],
  )
  // A pack learned from deliveries is for buying only, while the case that was there before stays
  // a unit for selling.
  expect(rows).toEqual([
    { name: 'Pack of 12', sold: false },
    { name: 'Case', sold: true },
  ])
})

it('reads the photo that a local start knows, for whoever receives goods', async () => {
  const photo = readFileSync(join(import.meta.dirname, '../../goods-in/delivery-note.png')).toString('base64')
  const manager = await clientFor(backend, shop.tenant.people.branch_manager)
  // Returns only `data`, since this function's refusals are expected in the body of an ordinary
  // reply, unlike those that `asker` unpacks.
  const read = async (client: typeof manager, imageBase64: string) => {
    const body = { imageBase64, mimeType: 'image/png', tenant_id: shop.tenant.id }
    return (await client.functions.invoke('ocr-grv', { body })).data
  }
  expect((await read(manager, photo)).line_items).toHaveLength(4)
  // Any other image must give an error and not the lines of the known note. The last call has the
  // right photo but nobody signed in, so it is the right that fails there.
  expect((await read(manager, 'AAAA')).error).toContain('no delivery note can be read')
  expect((await read(await clientFor(backend), photo)).error).toContain('no right')
})
