/*
 * Drives the `sales-documents` function on a test backend and checks how delivery notes, invoices,
 * credit notes, orders and picking slips change shelf quantities and the status of serial units.
 * One backend serves the whole run, while a new shop with its manager and cashier is opened before
 * each test, so absolute counts hold. Requests go through `act` as one of these people, and
 * outcomes are mostly read straight from the database. The picking tests build an order with
 * `order`, which confirms it, and hand its id to `slipFor`, whose `complete` then picks from that
 * slip.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { insert as insertInto, openBook } from '../../schema/openSchema'
import { type Backend, type Client, clientFor, startTestBackend } from '../../testing'
import { openShop, type Shop } from '../sync-terminal-data/fixtures'

/**
 * Filled by the hooks below. The helpers read them when called, so they work only inside a hook or
 * a test.
 */
let backend: Backend
let shop: Shop
let manager: Client
let cashier: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// The tests count from a full shelf of 10 colas and from the first note number, so they can't
// share a shop.
beforeEach(async () => {
  shop = await openShop(backend)
  manager = await clientFor(backend, shop.tenant.people.branch_manager)
  cashier = await clientFor(backend, shop.tenant.people.cashier)
})

/**
 * The row type is asserted and not checked: a misspelt column shows up as undefined at run time.
 */
const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
/**
 * Gives the first column of the first row. Without a row it gives undefined instead of throwing,
 * so a missing record fails in the expectation.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await query<object>(text, ...values))[0] ?? {})[0] as unknown
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)
/**
 * Filters by product alone and takes the first row, so it counts on cola lying at one branch. The
 * cast lets the quantity compare as a plain number.
 */
const onShelf = () => value('select quantity::float from branch_stock where product_id = $1', shop.cola)

/**
 * Turns an error reply into an ordinary value with `ok: false` and the fields of its body. A
 * refusal therefore never throws here: where a test ignores the result, only a later look at shelf
 * or status reveals it.
 */
async function act(person: Client, body: Record<string, unknown>) {
  const { data, error } = await person.functions.invoke('sales-documents', { body })
  return error ? { ok: false, ...(await error.context.json()) } : data
}

/**
 * Adds a serial unit without touching the shelf quantity: the shelf returns to 10 with two units
 * just as it does with one.
 */
const unit = (serial_number: string) =>
  insert('stock_units', {
    tenant_id: shop.tenant.id,
    branch_id: shop.tenant.branchId,
    product_id: shop.cola,
    serial_number,
  })

/**
 * The answers come in the order of the ids, whichever query ends first, so they can be compared by
 * position.
 */
const statuses = async (units: string[]) =>
  Promise.all(units.map((id) => value('select status from stock_units where id = $1', id)))

it('writes a note by hand whole, and puts each of its steps on the history of its serial units', async () => {
  const units = [await unit('S1'), await unit('S2')]
  const line = { description: 'Cola', quantity: 1, unit_price_excl: 100, vat_rate: 15 }
  // Makes a new note id at each call. The second line has no product, so it adds nothing to what
  // leaves the shelf.
  const note = (unit_ids: string[]) => ({
    action: 'write_note',
    noteId: randomUUID(),
    branchId: shop.tenant.branchId,
    customerName: ' Hall ',
    lines: [{ ...line, product_id: shop.cola, quantity: unit_ids.length, unit_ids }, line],
  })
  const first = note([units[0]!])
  expect(await act(cashier, first)).toEqual({ ok: true, number: 'DN-000001' })
  // Sent again under the same id, the note keeps its number and takes no more goods: the shelf
  // below stands at 10 - 1 = 9.
  expect(await act(cashier, first)).toEqual({ ok: true, number: 'DN-000001' })
  expect(await act(cashier, note(units))).toMatchObject({
    ok: false,
    error: 'Serial S1 is no longer in stock',
  })
  // The refused note asked for S1 and S2 together. S2 is still in stock and the shelf is still 9,
  // so nothing of it was kept.
  expect([await onShelf(), ...(await statuses(units))]).toEqual([9, 'picked', 'in_stock'])
  // S2 is free at this point, so it isn't missing stock that stops the manager of another shop.
  const stranger = await openShop(backend)
  const outsider = await clientFor(backend, stranger.tenant.people.branch_manager)
  expect(await act(outsider, note([units[1]!]))).toMatchObject({ ok: false })

  // Updates the table as the cashier, without the function, so the database itself has to enforce
  // the steps. The request is returned unsent, which lets the caller read its error or make it
  // throw.
  const write = (changes: { status: string; recipient_name?: string }) =>
    cashier.from('delivery_notes').update(changes).eq('id', first.noteId).select('id')
  expect((await write({ status: 'delivered', recipient_name: 'Thandi' })).error?.message).toBe(
    "This document is created already and can't become delivered",
  )
  await write({ status: 'dispatched' }).throwOnError()
  await write({ status: 'delivered', recipient_name: 'Thandi' }).throwOnError()
  // The first step came through the function and the others through direct updates, yet all must
  // name the cashier. The refused jump to delivered leaves no event.
  const events = await query(
    `select event_type, notes, actor_id = $2 as "isHis" from stock_unit_events
     where unit_id = $1 and source_type = 'delivery_note' order by occurred_at`,
    units[0],
    shop.tenant.people.cashier.id,
  )
  expect(events).toEqual([
    { event_type: 'picked', notes: null, isHis: true },
    { event_type: 'dispatched', notes: null, isHis: true },
    { event_type: 'delivered', notes: 'Handover to Thandi', isHis: true },
  ])
  // Voiding puts the one cola back, 9 + 1 = 10, and frees S1 although it was delivered already.
  await act(manager, { action: 'void', document: 'delivery_note', id: first.noteId, reason: 'Refused' })
  expect([await onShelf(), ...(await statuses(units))]).toEqual([10, 'in_stock', 'in_stock'])
})

it('invoices what a note has sent once, and takes no goods for it', async () => {
  const { id: tenantId, branchId } = shop.tenant
  const bookId = await openBook(backend.context.db, tenantId)
  const clientId = await insert('fin_customers', { tenant_id: tenantId, name: 'School' })
  const one = await unit('S1')
  const line = {
    product_id: shop.cola,
    description: 'Cola',
    unit_price_excl: 100,
    vat_rate: 15,
    unit_ids: [one],
  }
  const noteId = randomUUID()
  // Three colas leave with one serial named, so a note may carry fewer serials than goods.
  const lines = [{ ...line, quantity: 3 }]
  await act(cashier, { action: 'write_note', noteId, branchId, customerName: 'School', lines })
  const item = await value('select id from delivery_note_items where delivery_note_id = $1', noteId)
  // A new invoice id at each call makes every attempt an invoice of its own and not a repeat.
  // `changes` is spread last, so it can replace fields of the line.
  const invoice = (quantity: number, changes = {}) =>
    act(manager, {
      action: 'invoice',
      invoiceId: randomUUID(),
      bookId,
      branchId,
      clientId,
      lines: [{ ...line, quantity, delivery_note_item_id: item, ...changes }],
    })
  const refused = { error: 'More than the delivery note has left to invoice: Cola' }
  expect(await invoice(4)).toMatchObject(refused)
  // One is well within the three that were sent, so here it is the missing product that gets the
  // line refused.
  expect(await invoice(1, { product_id: null })).toMatchObject(refused)
  expect(await invoice(3)).toMatchObject({ ok: true })
  // All 3 of 3 are invoiced, so even one more is too many. Without the serial, which is sold by
  // now, the quantity alone decides.
  expect(await invoice(1, { unit_ids: [] })).toMatchObject(refused)
  // The note took 10 - 3 = 7 and the invoice took nothing more. It only moves the unit on to sold.
  expect([await onShelf(), ...(await statuses([one]))]).toEqual([7, 'sold'])
  expect(
    await act(manager, { action: 'void', document: 'delivery_note', id: noteId, reason: 'x' }),
  ).toMatchObject({ error: 'This note was invoiced: void the invoice first' })
})

it('follows a serial unit that comes back and leaves again', async () => {
  const { id: tenant_id, branchId } = shop.tenant
  const bookId = await openBook(backend.context.db, tenant_id)
  const clientId = await insert('fin_customers', { tenant_id, name: 'School' })
  const one = await unit('S1')
  const line = { product_id: shop.cola, description: 'Cola', quantity: 1, unit_price_excl: 100, vat_rate: 15 }
  const lines = [{ ...line, unit_ids: [one] }]
  // Sends the same unit on a new note. The check inside matters for the second call: it passes
  // only if the unit really came back into stock.
  const send = async () => {
    const noteId = randomUUID()
    const note = { action: 'write_note', noteId, branchId, customerName: 'School', lines }
    expect(await act(cashier, note)).toMatchObject({ ok: true })
    return noteId
  }
  const first = await send()
  // Jumps from created to delivered on the backend's own connection, a step that the first test
  // sees refused to a cashier.
  await query(`update delivery_notes set status = 'delivered' where id = $1`, first)
  const delivery_note_item_id = await value(
    'select id from delivery_note_items where delivery_note_id = $1',
    first,
  )
  const invoiceId = randomUUID()
  const invoice = { action: 'invoice', invoiceId, bookId, branchId, clientId }
  expect(await act(manager, { ...invoice, lines: [{ ...lines[0], delivery_note_item_id }] })).toMatchObject({
    ok: true,
  })
  // The credit note is put together by hand in three tables: head, line and serial unit. It is
  // posted last, once all of them are there.
  const credit = await insert('credit_notes', {
    ...{ book_id: bookId, branch_id: branchId, customer_id: clientId },
    ...{ original_invoice_id: invoiceId, goods_came_back: true },
  })
  const item = await insert('credit_note_items', {
    ...{ credit_note_id: credit, product_id: shop.cola, quantity: 1, unit_price: 100, vat_rate: 15 },
    ...{ vat_amount: 15, line_total_excl: 100, subtotal: 100 },
  })
  const pick = { tenant_id, doc_type: 'credit_note', doc_id: credit, doc_line_id: item, unit_id: one }
  await insert('document_line_units', pick)
  await manager.rpc('fn_post_credit_note', { p_credit_note_id: credit }).throwOnError()

  const second = await send()
  const undo = (document: string, id: unknown) => act(manager, { action: 'void', document, id, reason: 'x' })
  // The unit is out on the second note, so taking the return back would claim goods that have
  // left.
  expect(await undo('credit_note', credit)).toMatchObject({
    error: 'These goods were set aside or sold again',
  })
  await undo('delivery_note', second)
  // The first note stands, and says nothing of it any more.
  expect([await onShelf(), ...(await statuses([one]))]).toEqual([10, 'in_stock'])
  await undo('credit_note', credit)
  // Without the credit note the invoice counts again: the unit is sold, not merely picked, and the
  // shelf is 10 - 1 = 9.
  expect([await onShelf(), ...(await statuses([one]))]).toEqual([9, 'sold'])
})

/** A confirmed order for cola: a line for each list of serial units, or for each quantity. */
async function order(...lines: (number | string[])[]) {
  const { id: tenant_id, branchId: branch_id } = shop.tenant
  const orderId = await insert('sales_orders', { tenant_id, branch_id })
  const lineIds: string[] = []
  // Line numbers follow the order of the arguments. `slipFor` sorts by them, so place 0 on a full
  // slip is the first argument here.
  for (const [place, goods] of lines.entries()) {
    const lineId = await insert('sales_order_lines', {
      tenant_id,
      sales_order_id: orderId,
      line_no: place + 1,
      product_id: shop.cola,
      description: 'Cola',
      quantity_ordered: typeof goods === 'number' ? goods : goods.length,
    })
    lineIds.push(lineId)
    // A line given as a quantity ties no serial units; one given as a list ties each of them to
    // its own line.
    for (const unit_id of typeof goods === 'number' ? [] : goods) {
      const row = { tenant_id, doc_type: 'sales_order', doc_id: orderId, doc_line_id: lineId, unit_id }
      await insert('document_line_units', row)
    }
  }
  // Confirming comes after the lines and their units are in place. A refusal fails here and not
  // somewhere later in the test.
  expect(await act(cashier, { action: 'confirm', orderId })).toMatchObject({ ok: true })
  return orderId
}

async function slipFor(orderId: string) {
  const slipId = randomUUID()
  expect(await act(cashier, { action: 'pick', orderId, slipId })).toMatchObject({ ok: true })
  const lines = await query<{ id: string; quantity: number }>(
    'select id, qty_to_pick::float as quantity from picking_slip_lines where picking_slip_id = $1 order by line_no',
    slipId,
  )
  // `place` counts from 0 among the lines of this slip, not of the order. Lines that aren't named
  // are simply left out of the request.
  const complete = (...picks: [place: number, quantity: number, unit_ids?: string[]][]) =>
    act(cashier, {
      action: 'complete_pick',
      slipId,
      picks: picks.map(([place, quantity, unit_ids]) => ({ line_id: lines[place]!.id, quantity, unit_ids })),
    })
  return { slipId, quantities: lines.map(({ quantity }) => quantity), complete }
}

const statusOf = (orderId: string) => value('select status from sales_orders where id = $1', orderId)

it('picks what is set aside once, whatever slips list it', async () => {
  const orderId = await order(5, 2)
  // A slip reserves nothing: the second lists the same 5 and 2 as the first while neither is
  // picked.
  const [first, second] = [await slipFor(orderId), await slipFor(orderId)]
  expect([first.quantities, second.quantities]).toEqual([
    [5, 2],
    [5, 2],
  ])
  // Completing with less than is listed closes the slip all the same. 5 - 3 = 2 of the first line
  // and 2 of the second stay open, so the order is still being picked.
  expect(await first.complete([0, 3])).toMatchObject({ ok: true })
  expect(await statusOf(orderId)).toBe('picking')
  expect(await first.complete([0, 1])).toMatchObject({ error: 'Slip is already picked' })
  // Refused as a whole: the second line isn't picked either.
  expect(await second.complete([1, 2], [0, 3])).toMatchObject({
    error: 'Over-pick blocked: line would go to 6 of 5 allocated',
  })
  // A new slip lists 5 - 3 = 2 and the untouched 2. Had the refused call kept its second line,
  // that would be gone from here.
  expect((await slipFor(orderId)).quantities).toEqual([2, 2])
  // The refusal left the slip open, so it can be sent again with less: 3 + 2 = 5 and 2 of 2
  // complete the order.
  expect(await second.complete([1, 2], [0, 2])).toMatchObject({ ok: true })
  expect(await statusOf(orderId)).toBe('picked')
  expect(await act(cashier, { action: 'pick', orderId, slipId: randomUUID() })).toMatchObject({
    error: 'Nothing left to pick on this order',
  })
})

it('lists nothing that was delivered without a slip, until it comes back', async () => {
  const orderId = await order(5)
  const line = await value('select id from sales_order_lines where sales_order_id = $1', orderId)
  const noteId = randomUUID()
  // Delivers 4 of 5 straight from the order, with quantities keyed by order line. Only one is left
  // for a slip.
  await act(cashier, { action: 'deliver', orderId, noteId, quantities: { [line as string]: 4 } })
  const slip = await slipFor(orderId)
  expect(slip.quantities).toEqual([1])
  const cancel = { action: 'cancel_pick', slipId: slip.slipId, reason: 'Mistake' }
  expect(await act(cashier, cancel)).toMatchObject({ ok: true })
  expect(await slip.complete([0, 1])).toMatchObject({ error: 'Slip is already cancelled' })
  await act(manager, { action: 'void', document: 'delivery_note', id: noteId, reason: 'Refused' })
  // The cancelled slip picked nothing and the voided note brings its 4 back, so all 5 are open
  // again.
  expect((await slipFor(orderId)).quantities).toEqual([5])
})

it('picks a serial unit once, for the line that holds it, and delivers it first', async () => {
  const units = [await unit('S1'), await unit('S2'), await unit('S3')] as [string, string, string]
  const [one, two, three] = units
  const orderId = await order([one, two], [three])
  const [first, second] = [await slipFor(orderId), await slipFor(orderId)]
  expect(await first.complete([0, 2, [two]])).toMatchObject({
    error: 'Serial count (1) must equal qty picked (2)',
  })
  // S2 is held for the first line, and place 1 is the line of S3.
  expect(await first.complete([1, 1, [two]])).toMatchObject({
    error: 'Picked already, or not set aside for this line: S2',
  })
  expect(await first.complete([0, 1, [two]])).toMatchObject({ ok: true })
  // The first line still has one of two to pick, so it is the unit and not the quantity that is
  // refused.
  expect(await second.complete([0, 1, [two]])).toMatchObject({ ok: false })
  expect(await statuses(units)).toEqual(['allocated', 'picked', 'allocated'])
  const [line] = await query<{ id: string }>(
    'select id from sales_order_lines where sales_order_id = $1 and line_no = 1',
    orderId,
  )
  // The delivery names no serial. S1 is only set aside and S2 is picked, so S2 has to be the one
  // that goes.
  const noteId = randomUUID()
  await act(cashier, { action: 'deliver', orderId, noteId, quantities: { [line!.id]: 1 } })
  expect(await value('select unit_id from document_line_units where doc_id = $1', noteId)).toBe(two)
})
