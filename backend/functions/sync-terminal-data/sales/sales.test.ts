/*
 * Runs the sale actions of a till against a test backend and checks both the reply and what the
 * database then holds. A test usually builds a sale with `newSale`, sends it through `shop.ask`
 * and reads it back with `row` or `stored`, often after sending it twice, since a till may repeat
 * itself when an answer is lost. The backend is shared, but each test has a new shop, so stock and
 * number series start afresh. The last group needs a database server and sends batches at the same
 * time.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import {
  type Backend,
  clientFor,
  newTenant,
  serviceClient,
  startServerBackend,
  startTestBackend,
  trustDevice,
} from '../../../testing'
import { asker, newSale, openShop, type Shop } from '../fixtures'

let backend: Backend
let shop: Shop

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
})

/**
 * Gives undefined when nothing is found, whatever its type says. One test relies on that to show
 * that a failed sale left no header, and statements without `returning` pass through here too.
 */
async function row<Row = Record<string, unknown>>(text: string, params: unknown[] = []): Promise<Row> {
  return (await backend.context.db.query<Row>(text, params)).rows[0]!
}

/** What the backend holds of a sale, and what it did to the shelf. */
const stored = (clientSaleId: string) =>
  row(
    `select order_status, total_amount as total,
       (select count(*) from sale_items where sale_id = s.id) as lines,
       (select count(*) from sale_modifiers m join sale_items i on i.id = m.sale_item_id where sale_id = s.id) as modifiers,
       (select count(*) from order_items where sale_id = s.id) as kitchen,
       (select sum(amount) from pos_payments where sale_id = s.id) as paid,
       (select quantity from branch_stock where product_id = $2) as colas
     from sales s where client_sale_id = $1`,
    [clientSaleId, shop.cola],
  )
/**
 * What `newSale` leaves behind when it is stored exactly once. The shelf starts at 10 colas and
 * the sale takes 2, so 8 remain; a sale applied twice would show as 6.
 */
const WHOLE = { order_status: 'completed', total: 38, lines: 2, modifiers: 1, kitchen: 1, paid: 38, colas: 8 }

describe('a sale from a till', () => {
  it('is written whole, and again changes nothing', async () => {
    const item = newSale(shop)
    const first = await shop.ask('sync_sale', { item })
    // A sale that doesn't wait offline keeps the number its till gave it. Cashier and terminal are
    // filled in as well.
    expect(first).toMatchObject({
      ok: true,
      duplicate: false,
      warning: null,
      order_number: 'OFF-001',
      sale: { id: first.saleId, user_id: shop.tenant.people.cashier.id, terminal_id: shop.tenant.terminalId },
    })
    expect(await stored(item.client_sale_id)).toEqual(WHOLE)
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ duplicate: true, saleId: first.saleId })
    expect(await stored(item.client_sale_id)).toEqual(WHOLE)
  })

  it('is completed from wherever the direct road broke off', async () => {
    const manager = await clientFor(backend, shop.tenant.people.branch_manager)
    const item = newSale(shop)
    const { data: header, error } = await manager.from('sales').insert(item.sale).select('id').single()
    expect(error).toBeNull()
    // Modifiers have a table of their own, so they are taken off before the line is inserted. The
    // second line, the modifier and the payment are left for the sync to add.
    const [{ modifiers: _, ...line }] = item.sale_items as [(typeof item.sale_items)[0]]
    await manager.from('sale_items').insert({ ...line, sale_id: header!.id })

    // The id must be that of the header already there: the sale is recognised and filled up, not
    // made anew.
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true, saleId: header!.id })
    expect(await stored(item.client_sale_id)).toEqual(WHOLE)
  })

  it('is made whole when an older till has written no more of it than that it was completed', async () => {
    const item = newSale(shop)
    const manager = await clientFor(backend, shop.tenant.people.branch_manager)
    // The header alone says completed, with no lines or payments. Such a status must not make the
    // sync take the sale for a finished duplicate.
    await manager.from('sales').insert({ ...item.sale, order_status: 'completed' })
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true })
    expect(await stored(item.client_sale_id)).toEqual(WHOLE)
  })

  it('does not bring back a line that a manager has taken off since', async () => {
    const item = newSale(shop)
    await shop.ask('sync_sale', { item })
    await row('delete from sale_items where id = $1', [item.sale_items[0]!.id])
    await shop.ask('sync_sale', { item })
    // Deleting the cola line put its 2 back on the shelf, 8 + 2 = 10. Sending the sale again must
    // neither restore the line nor take the stock once more.
    expect(await stored(item.client_sale_id)).toMatchObject({ lines: 1, colas: 10 })
  })

  it('that fails in the middle leaves nothing behind, and the others of its batch arrive', async () => {
    const broken = newSale(shop)
    // Far too large an amount, in the payment, so the failure comes from a part of the sale and
    // not from its header.
    broken.pos_payments[0]!.amount = 1e15
    const stranger = newSale(shop, { branch_id: (await newTenant(backend)).branchId })
    const good = newSale(shop)
    const { results } = await shop.ask('sync_sales', { items: [broken, stranger, good] })
    // Results come in the order of the items. A refused sale still names its `client_sale_id`, by
    // which the till can tell which one to keep.
    expect(results).toMatchObject([
      { ok: false, code: 'INVALID', client_sale_id: broken.client_sale_id },
      { ok: false, code: 'OTHER_BRANCH' },
      { ok: true, client_sale_id: good.client_sale_id },
    ])
    // No header may remain of the broken sale, or a later attempt would find half of it.
    expect(await stored(broken.client_sale_id)).toBeUndefined()
    expect(await stored(good.client_sale_id)).toEqual(WHOLE)
    expect(await shop.ask('sync_sale', { item: broken })).toMatchObject({ ok: false, code: 'INVALID' })
  })

  it('is kept although its amounts differ, and says so', async () => {
    const item = newSale(shop, { total_amount: 30 })
    // All three sums are named: the header was lowered to 30 while goods and payment still come to
    // 38. The sale is stored regardless, and the same text goes into its notes for whoever looks
    // later.
    const differ = 'Amounts differ: total R30.00, goods R38.00, paid R38.00'
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true, warning: differ })
    expect(await row('select notes from sales where client_sale_id = $1', [item.client_sale_id])).toEqual({
      notes: differ,
    })
  })

  it('that waited gets a number of the branch, its points, and its quote settled', async () => {
    const { id: customer_id, branchId, people } = shop.tenant
    const patron = randomUUID()
    const [quote, elsewhere] = [randomUUID(), randomUUID()]
    await row(`insert into patrons (id, customer_id, phone_number) values ($1, $2, '0791234567')`, [
      patron,
      customer_id,
    ])
    await row('insert into loyalty_settings (customer_id) values ($1)', [customer_id])
    await row(`insert into quotes (id, tenant_id, customer_name) values ($1, $2, 'Lerato')`, [
      quote,
      customer_id,
    ])
    // This quote belongs to a second branch of the same tenant. The sale names it too, but must
    // not settle it.
    await row(
      `with second as (insert into branches (customer_id, name, code) values ($2, 'Second', $1) returning id)
       insert into quotes (id, tenant_id, branch_id, customer_name) select $1::uuid, $2, id, 'Sipho' from second`,
      [elsewhere, customer_id],
    )
    // Each value here is one that can't be stored as sent: a time in the future, a session id
    // known only to the device, a waiter of another tenant and a quote of another branch.
    const item = {
      ...newSale(shop, {
        offline_sync_status: 'retrying',
        // The device's clock runs two hours fast.
        created_at: new Date(Date.now() + 7_200_000).toISOString(),
        cash_session_id: 'offline_sess_1',
        patron_id: patron,
        waiter_id: (await newTenant(backend)).people.waiter.id,
      }),
      quote_ids: [quote, elsewhere],
      loyalty: { patron_id: patron, points_to_award: 38, description: 'Offline sale' } as never,
    }
    await row(
      `insert into cash_register_sessions (branch_id, client_session_id) values ($1, 'offline_sess_1')`,
      [branchId],
    )
    // The till's own award follows the answer to its sale, and that answer may be lost.
    const { order_number, saleId } = await shop.ask('sync_sale', { item: { ...item, loyalty: null } })
    // The points are offered twice, by the repeated sale that now carries its loyalty part and by
    // the separate award. The patron must end up with 38, not 76.
    await shop.ask('sync_sale', { item })
    await shop.ask('award_offline_loyalty', { saleId, patronId: patron, points: 38 })
    // A sale that waited offline gets the branch's next number. The till's own OFF-001 survives in
    // the notes, so a printed slip can still be matched.
    expect(order_number).toMatch(/-0001$/)
    expect(
      await row(
        `select notes, waiter_id, user_id, offline_sync_status, created_at <= now() as past,
           cash_session_id is not null as has_session, loyalty_points_earned as earned,
           (select loyalty_points from patrons where id = $2) as points,
           (select string_agg(customer_name, '') from quotes where converted_sale_id = sales.id) as quotes
         from sales where client_sale_id = $1`,
        [item.client_sale_id, patron],
      ),
    ).toEqual({
      notes: 'Offline ref: OFF-001',
      waiter_id: null,
      user_id: people.cashier.id,
      offline_sync_status: 'synced',
      past: true,
      has_session: true,
      earned: 38,
      points: 38,
      quotes: 'Lerato',
    })
  })

  it('takes its serial units along until it is voided, and tells when one was sold before', async () => {
    const { id: tenant_id } = shop.tenant
    const unit = randomUUID()
    await row('insert into stock_units (id, tenant_id, product_id) values ($1, $2, $3)', [
      unit,
      tenant_id,
      shop.cola,
    ])
    const sell = async () => shop.ask('sync_sale', { item: { ...newSale(shop), stock_unit_ids: [unit] } })
    const { saleId } = await sell()
    // The second sale is accepted with a warning, as its goods have already left the shop. The
    // unit stays with the first sale.
    expect(await sell()).toMatchObject({ ok: true, warning: 'A serial unit of this sale was sold before' })
    expect(await row('select status, sale_id from stock_units where id = $1', [unit])).toEqual({
      status: 'sold',
      sale_id: saleId,
    })
    // Voiding the sale releases its unit.
    await row(`update sales set payment_status = 'voided' where id = $1 returning id`, [saleId])
    const discarded = {
      id: randomUUID(),
      at: new Date().toISOString(),
      staffId: null,
      managerId: null,
      managerName: null,
      approvalId: null,
    }
    const item = { ...newSale(shop), stock_unit_ids: [unit], discarded }
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true, warning: null })
    // A discarded sale may name the unit but must not take it, so it is still in stock after the
    // void.
    expect(await row('select status from stock_units where id = $1', [unit])).toEqual({ status: 'in_stock' })
  })

  it('names its held order, and tells when that was paid before', async () => {
    const held = randomUUID()
    await row(`insert into held_orders (id, branch_id, status) values ($1, $2, 'recalled')`, [
      held,
      shop.tenant.branchId,
    ])
    // Two separate sales that name the same held order, as when two tills recalled it.
    const [first, second] = [newSale(shop), newSale(shop)].map((item) => ({
      ...item,
      held_order_ids: [held],
    }))
    const { order_number } = await shop.ask('sync_sale', { item: first! })
    // Sending the first sale again is no second payment, so the held order it settled itself must
    // raise no warning.
    expect(await shop.ask('sync_sale', { item: first! })).toMatchObject({ duplicate: true, warning: null })
    expect(await shop.ask('sync_sale', { item: second! })).toMatchObject({
      ok: true,
      warning: `Its held order was paid before, as order ${order_number}`,
    })
  })

  it('pays the open order that it names, once, with the lines of the cart', async () => {
    const server = serviceClient(backend)
    // As an order from the app is left: nothing but its payment is open.
    const { branchId, people } = shop.tenant
    const order = { branch_id: branchId, order_number: 'T-7', order_status: 'completed', total_amount: 50 }
    const { data } = await server.from('sales').insert(order).select('id').single()
    const open_sale_id = data!.id
    // Five colas for 50 on the order, against a cart worth 38. The difference shows which lines
    // survive the payment.
    const line = { sale_id: open_sale_id, product_id: shop.cola, quantity: 5, unit_price: 10, subtotal: 50 }
    await server.from('sale_items').insert(line)
    const item = { ...newSale(shop), open_sale_id }
    const paid = { ok: true, saleId: open_sale_id, order_number: 'T-7' }
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ...paid, duplicate: false })
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ...paid, duplicate: true })
    // The cart has replaced the order's line: total 38, two lines, and a shelf of 8, so only the
    // cart's 2 colas count and not the 5 ordered before.
    expect(await stored(item.client_sale_id)).toEqual(WHOLE)
    const again = { ...newSale(shop), open_sale_id }
    // A repeat of the paying sale is a duplicate, but another sale can't pay the same order again.
    expect(await shop.ask('sync_sale', { item: again })).toMatchObject({ ok: false, code: 'ORDER_SETTLED' })

    // Less was paid than had been ordered. Nothing else would tell of the lines that are gone.
    const { rows: notes } = await backend.context.db.query(
      `select user_id, old_data #> '{sale_items,0,subtotal}' as gone, new_data ->> 'reason' as reason
       from audit_logs where record_id = $1`,
      [open_sale_id],
    )
    // Exactly one entry, although three sales were sent: neither the repeat nor the refused sale
    // adds another. It keeps the old line's 50 and the cashier who took the payment.
    expect(notes).toEqual([{ user_id: people.cashier.id, gone: 50, reason: 'The order came to R50.00' }])
  })

  it('brings its waiter no more of a tip than was paid with it', async () => {
    const { branchId: branch_id, people } = shop.tenant
    const tip = {
      id: randomUUID(),
      branch_id,
      waiter_id: people.waiter.id,
      tip_amount: 500,
      tip_type: 'card',
    }
    // The tip record claims 500 while the sale holds only 5, so the waiter is credited with 5.
    const { saleId } = await shop.ask('sync_sale', { item: { ...newSale(shop, { tip_amount: 5 }), tip } })
    const { rows } = await backend.context.db.query('select tip_amount from waiter_tips where sale_id = $1', [
      saleId,
    ])
    expect(rows).toEqual([{ tip_amount: 5 }])
  })

  it('is never one of a day to come, which no day end would look at', async () => {
    // Asks outright for a trading day far ahead. The sale must be filed under the current one
    // instead.
    const item = newSale(shop, { is_historical_capture: true, effective_trading_date: '2099-01-01' } as never)
    const { saleId } = await shop.ask('sync_sale', { item })
    const { rows } = await backend.context.db.query(
      'select trading_date = internal.day_of(now()) as today from sales where id = $1',
      [saleId],
    )
    expect(rows).toEqual([{ today: true }])
  })

  it('that was discarded keeps its cash in the drawer, also when a cheaper one names it as its order', async () => {
    const given = { ...newSale(shop), discarded: { id: randomUUID(), at: new Date().toISOString() } as never }
    const { saleId } = await shop.ask('sync_sale', { item: given })
    const cheaper = { ...newSale(shop, { total_amount: 1 }), open_sale_id: saleId }
    // Were the discarded sale taken for an open order, this one would overwrite its total of 38
    // with 1, and the cash in the drawer would no longer be accounted for.
    expect(await shop.ask('sync_sale', { item: cheaper })).toMatchObject({ ok: false, code: 'ORDER_SETTLED' })
    const { rows } = await backend.context.db.query(
      'select total_amount, payment_status, offline_sync_status from sales where id = $1',
      [saleId],
    )
    expect(rows).toEqual([{ total_amount: 38, payment_status: 'voided', offline_sync_status: 'discarded' }])
  })

  it('of a day that was closed without it waits for a manager', async () => {
    const { branchId } = shop.tenant
    // Closes a day at 18:00 UTC on its own date. The sales below fall just before or after that
    // moment.
    const close = (date: string) =>
      row(
        `insert into day_end_closures (branch_id, trading_date, closed_at)
         values ($1, $2::date, ($2::date + time '18:00') at time zone 'UTC')`,
        [branchId, date],
      )
    await close('2026-12-24')
    const at = (time: string) =>
      newSale(shop, { created_at: `2026-12-24T${time}Z`, offline_sync_status: 'retrying' })
    // One minute before the close, so it belongs to the 24th and has to wait. The sale of 18:01
    // comes after it, and no later day is closed yet, so that one isn't queued.
    const late = at('17:59')
    await shop.ask('sync_sales', { items: [late, at('18:01')] })
    // What was sold after a day's close belongs to the next day end, and that one has been made too.
    await close('2026-12-27')
    const later = at('18:02')
    await shop.ask('sync_sales', { items: [later] })
    const { rows } = await backend.context.db.query(
      `select client_sale_id, amount, status, original_trading_date::text as day
       from late_sales_reconciliation_queue where branch_id = $1 order by created_at`,
      [branchId],
    )
    const waiting = { amount: 38, status: 'awaiting_review' }
    // The sale of 18:02 on the 24th is listed under the 27th, the next day that was closed after
    // it. The days between had no close and are passed over.
    expect(rows).toEqual([
      { client_sale_id: late.client_sale_id, ...waiting, day: '2026-12-24' },
      { client_sale_id: later.client_sale_id, ...waiting, day: '2026-12-27' },
    ])
  })
})

describe('whoever asks', () => {
  // Serves as a probe for access: the action needs no fields, so the reply depends only on who
  // asks and for which branch.
  const numbers = (ask: Shop['ask']) => ask('generate_numbers', {})

  it('is the terminal itself, or a person with rights at the branch', async () => {
    const { tenant, identity, client } = shop
    const { branchId } = tenant
    const other = await newTenant(backend)
    const manager = await clientFor(backend, tenant.people.branch_manager)
    expect(await numbers(shop.ask)).toMatchObject({
      ok: true,
      order_number: expect.stringMatching(/-0001$/),
      invoice_number: expect.stringMatching(/^INV-.*-000001$/),
    })
    expect(await numbers(asker(manager, { branchId }))).toMatchObject({ ok: true })
    expect(await numbers(asker(manager, { terminalAuth: identity }))).toMatchObject({ ok: true })
    // The terminal's client without its identity counts as nobody, hence 401. A manager at a
    // foreign branch is known but has no rights there, hence 403.
    expect(await numbers(asker(client, { branchId }))).toMatchObject({ status: 401 })
    expect(await numbers(asker(manager, { branchId: other.branchId }))).toMatchObject({ status: 403 })
    // A valid identity doesn't let a terminal choose its branch; naming another one is refused.
    expect(await numbers(asker(client, { terminalAuth: identity, branchId: other.branchId }))).toMatchObject({
      status: 403,
      error: 'This terminal belongs to another branch.',
    })
  })

  // The cases are functions because the table is built before any hook has run, when `shop` is
  // still unset. Each is called inside its test.
  it.each([
    ['an unknown device', async () => ({ ...shop.identity, deviceId: 'stranger' })],
    [
      "another terminal's device",
      async () => ({
        ...shop.identity,
        deviceId: (await trustDevice(backend, await newTenant(backend))).deviceId,
      }),
    ],
    ['another company', async () => ({ ...shop.identity, customerId: (await newTenant(backend)).id })],
    [
      'a blocked device',
      async () => {
        // The identity is returned unchanged, so the refusal can only come from what the database
        // now says about the device.
        await row('update terminal_trusted_devices set revoked_at = now() where device_id = $1', [
          shop.identity.deviceId,
        ])
        return shop.identity
      },
    ],
    [
      'a terminal that was switched off',
      async () => {
        await row('update terminals set is_active = false where id = $1', [shop.identity.terminalId])
        return shop.identity
      },
    ],
  ])('is refused as %s, also with a manager signed in', async (_, identify) => {
    const terminalAuth = await identify()
    const manager = await clientFor(backend, shop.tenant.people.branch_manager)
    // A manager's own rights must not make up for a bad terminal identity. With a good one the
    // same kind of manager gets through, as the test above shows.
    for (const client of [shop.client, manager]) {
      expect(await numbers(asker(client, { terminalAuth }))).toMatchObject({
        status: 403,
        error: expect.stringContaining('not trusted'),
      })
    }
  })
})

// Skipped unless `DATABASE_URL` is set.
describe.runIf(process.env.DATABASE_URL)('tills at the same moment', () => {
  let server: Backend
  beforeAll(async () => {
    server = await startServerBackend()
  })
  afterAll(() => server.close())

  it('write each sale once, whichever of them sends it', async () => {
    const busy = await openShop(server)
    // As waiting sales they all draw numbers from the branch's series, which puts that series
    // under contention too.
    const items = Array.from({ length: 20 }, () => newSale(busy, { offline_sync_status: 'retrying' }))
    // The same 20 sales go out three times, 50 sendings in all. Forward and reversed batches meet
    // in the opposite order, which is where transactions would block each other.
    const roads = [items, items.toReversed(), items.slice(5, 15)]
    const replies = await Promise.all(roads.map((batch) => busy.ask('sync_sales', { items: batch })))
    const results = replies.flatMap((reply) => reply.results)
    // Comparing with an empty list prints the failed results themselves when the test breaks.
    expect(results.filter((result) => !result.ok)).toEqual([])
    // Exactly one sending of each sale may count as new, and the other 30 must come back as
    // duplicates.
    expect(results.filter((result) => result.ok && !result.duplicate)).toHaveLength(items.length)
    const { rows } = await server.context.db.query(
      `select count(*) as sales, count(distinct order_number) as numbers,
         (select quantity from branch_stock where product_id = $2) as colas
       from sales where branch_id = $1 and order_status = 'completed'`,
      [busy.tenant.branchId, busy.cola],
    )
    // 20 sales of 2 colas from a shelf of 10 give 10 - 40 = -30. Stock may go below zero, and any
    // other figure means that a sale was counted twice or that an update was lost.
    expect(rows).toEqual([{ sales: 20, numbers: 20, colas: -30 }])
  })
})
