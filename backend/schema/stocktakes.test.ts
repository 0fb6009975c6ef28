/*
 * Runs stocktakes against a test backend while the shop goes on selling cola, and checks what is
 * on the shelf once a count is posted. Sales go in through the shop's sync call and counts through
 * signed-in clients, while the shelf is read straight from the database. Both tests share one shop
 * and its stock, so they must run in this order: the second starts from the 90 colas that the
 * first one leaves.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { newSale, openShop, type Shop } from '../functions/sync-terminal-data/fixtures'
import { type Backend, clientFor, startTestBackend } from '../testing'

let backend: Backend
let shop: Shop
beforeAll(async () => {
  backend = await startTestBackend()
  shop = await openShop(backend)
})
afterAll(() => backend.close())

const ago = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
const query = async <Row>(text: string, values: unknown[] = []) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
const onShelf = async () =>
  (
    await query<{ quantity: number }>('select quantity from branch_stock where product_id = $1', [shop.cola])
  )[0]?.quantity

/** Two colas, sold so many minutes ago. */
const sell = (minutes: number) => {
  // The sale is made here, once, and the returned function only sends it. Calling that function
  // twice therefore sends the same sale with the same time again.
  const item = newSale(shop, { created_at: ago(minutes) })
  return () => shop.ask('sync_sale', { item })
}

it('counts a shop that goes on selling, with a till that has no line', async () => {
  const { id: tenant_id, branchId: branch_id, people } = shop.tenant
  await query('update branch_stock set quantity = 100 where product_id = $1', [shop.cola])
  await query(`update stock_movements set moved_at = now() - interval '5 hours'`)
  // Made now but sent only after posting, so the database learns of it late.
  const lateSale = sell(90)
  await sell(80)()
  const counter = await clientFor(backend, people.branch_user)
  const manager = await clientFor(backend, people.branch_manager)
  const { data: count } = await counter
    .from('stocktakes')
    .insert({ tenant_id, branch_id, scope_type: 'complete' })
    .select('id, stocktake_number')
    .single()
    .throwOnError()
  expect(count.stocktake_number).toMatch(/^STK/)
  const { data: line } = await counter
    .from('stocktake_items')
    .select('id, system_qty')
    .match({ stocktake_id: count.id, product_id: shop.cola })
    .single()
    .throwOnError()
  // The 100 set above, less the two colas of the sale that was sent. The sale held back is not in
  // it.
  expect(line.system_qty).toBe(98)
  // Till 2 has taken two more by then.
  const counted_at = ago(60)
  const enter = async (counted_qty: number) => {
    const update = counter.from('stocktake_items').update({ counted_qty, counted_at }).eq('id', line.id)
    return (await update.select('system_qty').throwOnError()).data
  }
  expect(await enter(69)).toEqual([{ system_qty: 98 }])
  // Both sales are later than counted_at, so they bring the shelf to 94 but must leave the line's
  // system_qty at 98.
  await sell(30)()
  await sell(20)()
  // A typing error, corrected on the same sheet.
  expect(await enter(96)).toEqual([{ system_qty: 98 }])

  const post = { p_stocktake_id: count.id, p_uncounted_decision: 'exclude' }
  expect((await counter.rpc('post_stocktake', post)).error?.message).toMatch('permission denied')
  const status = await manager.from('stocktakes').update({ status: 'posted' }).eq('id', count.id)
  expect(status.error?.message).toMatch('by its own action')
  expect(
    (await manager.rpc('post_stocktake', { ...post, p_uncounted_decision: 'block' })).data,
  ).toHaveProperty('error')
  expect((await manager.rpc('post_stocktake', post)).data).toMatchObject({ adjustments: 1 })
  // Posting again repeats the first answer with a flag. A second adjustment would show in the
  // shelf quantity below.
  expect((await manager.rpc('post_stocktake', post)).data).toMatchObject({
    adjustments: 1,
    already_posted: true,
  })
  // 96 counted against 98 expected is a variance of -2, and it comes off the 94 that are there
  // now: 92.
  expect(await onShelf()).toBe(92)
  // This sale is from 90 minutes ago and the count from 60 minutes ago, so the 96 counted already
  // lacked these two colas. Taking them off again would leave 90.
  await lateSale()
  await lateSale()
  expect(await onShelf()).toBe(92)
  await sell(0)()
  expect(await onShelf()).toBe(90)

  // The till sends another old sale while the next count is under way.
  const scope = { scope_type: 'single_item', scope_details: { productId: shop.cola } }
  const next = await counter
    .from('stocktakes')
    .insert({ tenant_id, branch_id, ...scope })
    .select('id')
    .single()
  const { id } = next.data!
  await counter.from('stocktake_items').update({ counted_qty: 90 }).eq('stocktake_id', id).throwOnError()
  // At 85 minutes ago this sale also lies before the first count, which covers it. The shelf stays
  // at 90, so the 90 counted here needs no adjustment.
  await sell(85)()
  expect((await manager.rpc('post_stocktake', { p_stocktake_id: id })).data).toMatchObject({ adjustments: 0 })
  expect(await onShelf()).toBe(90)

  const closed = await counter.from('stocktake_items').update({ counted_qty: 1 }).eq('id', line.id)
  expect(closed.error?.message).toMatch('posted already')
  const cancelled = await manager.rpc('cancel_stocktake', { p_stocktake_id: count.id, p_reason: 'wrong day' })
  expect(cancelled.data).toHaveProperty('error')
})

it('counts as nothing what lies there when it is posted, and not what lay there when the count began', async () => {
  const { id: tenant_id, branchId: branch_id, people } = shop.tenant
  const manager = await clientFor(backend, people.branch_manager)
  const scope_details = { productId: shop.cola }
  const { data: count } = await manager
    .from('stocktakes')
    .insert({ tenant_id, branch_id, scope_type: 'single_item', scope_details })
    .select('id')
    .single()
    .throwOnError()
  // Moves the shelf from 90 to 88 after the count has begun, so that the two possible starting
  // figures differ.
  await sell(0)()
  const post = { p_stocktake_id: count.id, p_uncounted_decision: 'zero' }
  expect((await manager.rpc('post_stocktake', post)).data).toMatchObject({ adjustments: 1 })
  expect(await onShelf()).toBe(0)
  const { data: lines } = await manager
    .from('stocktake_items')
    .select('system_qty, counted_qty, variance_qty')
    .eq('stocktake_id', count.id)
  // Measured against the 88 at posting, the variance brings the shelf to exactly 0. Measured
  // against the 90 at the beginning, it would end at -2.
  expect(lines).toEqual([{ system_qty: 88, counted_qty: 0, variance_qty: -88 }])
})
