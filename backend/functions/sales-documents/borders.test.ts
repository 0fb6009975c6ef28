/*
 * Sends requests to the sales-documents function of a test backend as different people, and checks
 * both the answers and what is left in the database. Before each test a new shop with its own book
 * and client is put into the shared variables, which the helpers read when they are called. Orders
 * and credit notes are written straight to their tables through a person's client, because the
 * function has no action that creates them; notes and invoices go through the function. Setup and
 * read-backs use the backend's own database handle instead of a person's client.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { insert as insertInto, openBook } from '../../schema/openSchema'
import { type Backend, type Client, clientFor, newPerson, startTestBackend } from '../../testing'
import { openShop, type Shop } from '../sync-terminal-data/fixtures'

/** What sales documents refuse to whom they don't concern, and to whoever writes on them what no page would. */
let backend: Backend
let shop: Shop
let book: string
let client: string
let owner: Client
let cashier: Client

// One backend serves all the tests, and nothing here clears its database between them. What keeps
// them apart is the new shop that beforeEach opens.
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

/**
 * Gives the first column of the first row, or undefined where there is no row, so a query should
 * select a single value.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await backend.context.db.query<object>(text, values)).rows[0] ?? {})[0] as unknown
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

async function open() {
  const opened = await openShop(backend)
  const { id, branchId } = opened.tenant
  await value('select internal.equip_branch($1)', branchId)
  return {
    shop: opened,
    book: (await value('select book_id from branches where id = $1', branchId)) as string,
    client: await insert('fin_customers', { tenant_id: id, name: 'School', credit_limit: 10_000 }),
  }
}

// Tests compare with absolute figures, such as 10 colas on the shelf, so they need a shop that no
// earlier test has sold from.
beforeEach(async () => {
  ;({ shop, book, client } = await open())
  owner = await clientFor(backend, shop.tenant.people.customer_admin)
  cashier = await clientFor(backend, shop.tenant.people.cashier)
})

/**
 * Folds both outcomes into one shape. On a refusal, error.context is the response, and its JSON
 * body is spread beside ok: false, so a test can match on error or code without catching anything.
 */
async function act(person: Client, body: Record<string, unknown>) {
  const { data, error } = await person.functions.invoke('sales-documents', { body })
  return (error ? { ok: false, ...(await error.context.json()) } : data) as { ok: boolean; error?: string }
}
const done = { ok: true }

/** Ten colas at R100 without VAT, unless the line says otherwise. */
async function order(line: Record<string, unknown> = {}, header: Record<string, unknown> = {}) {
  const { id: tenant_id, branchId: branch_id } = shop.tenant
  const orderId = randomUUID()
  const lineId = randomUUID()
  await cashier
    .from('sales_orders')
    .insert({
      id: orderId,
      tenant_id,
      branch_id,
      book_id: book,
      client_id: client,
      total_incl: 1150,
      ...header,
    })
    .throwOnError()
  // The defaults agree with each other: 10 x 100 = 1000, 15% of it is 150, and together they make
  // the 1150 of the header. Overriding one field recalculates none of the others, which is how
  // tests write lines that contradict themselves.
  await cashier
    .from('sales_order_lines')
    .insert({
      id: lineId,
      tenant_id,
      sales_order_id: orderId,
      product_id: shop.cola,
      description: 'Cola',
      quantity_ordered: 10,
      unit_price_excl: 100,
      vat_rate: 15,
      line_total_excl: 1000,
      vat_amount: 150,
      ...line,
    })
    .throwOnError()
  return { orderId, lineId }
}

/**
 * Only builds the body; act sends it. Each call makes a new invoiceId, so sending the same object
 * twice is a repeated request, while the same body under another invoiceId is a second invoice.
 */
const direct = (line: Record<string, unknown> = {}, header: Record<string, unknown> = {}) => ({
  action: 'invoice',
  invoiceId: randomUUID(),
  bookId: book,
  branchId: shop.tenant.branchId,
  clientId: client,
  lines: [
    { product_id: shop.cola, description: 'Cola', quantity: 1, unit_price_excl: 100, vat_rate: 15, ...line },
  ],
  ...header,
})
const undo = (document: string, id: string) => ({ action: 'void', document, id, reason: 'x' })
const onShelf = () => value('select quantity::float from branch_stock where product_id = $1', shop.cola)
const owed = () => value('select internal.client_outstanding($1)::float', client)

async function note(quantity: number) {
  const noteId = randomUUID()
  const line = { product_id: shop.cola, description: 'Cola', quantity, unit_price_excl: 0, vat_rate: 15 }
  const { branchId } = shop.tenant
  const written = { action: 'write_note', noteId, branchId, customerName: 'School', lines: [line] }
  expect(await act(cashier, written)).toMatchObject(done)
  // The request carries no id for its lines, so the id of the item is looked up afterwards. The
  // note has one line, hence one row to find.
  const itemId = await value('select id from delivery_note_items where delivery_note_id = $1', noteId)
  return { noteId, itemId: itemId as string }
}

/**
 * Only the error of the posting is returned; a failure while inserting the header or the items
 * throws. The amounts stay at 100 and 15 unless an item overrides them, whatever its quantity is.
 */
async function credit(items: Record<string, unknown>[], header: Record<string, unknown> = {}) {
  const id = randomUUID()
  await owner
    .from('credit_notes')
    .insert({ id, book_id: book, branch_id: shop.tenant.branchId, customer_id: client, ...header })
    .throwOnError()
  const item = { credit_note_id: id, product_id: shop.cola, quantity: 1, unit_price: 100, vat_rate: 15 }
  await owner
    .from('credit_note_items')
    .insert(items.map((each) => ({ ...item, line_total_excl: 100, vat_amount: 15, ...each })))
    .throwOnError()
  const { error } = await owner.rpc('fn_post_credit_note', { p_credit_note_id: id })
  return { id, error: error?.message }
}

it('acts on documents for nobody of another company or branch', async () => {
  const { orderId } = await order()
  await act(cashier, { action: 'confirm', orderId })
  const invoice = direct()
  expect(await act(owner, invoice)).toMatchObject(done)
  const { noteId } = await note(1)
  // A second branch of the same company. Three of the people below belong there, so they share the
  // company with the documents but not the branch; the neighbour shares neither.
  const depot = await insert('branches', { customer_id: shop.tenant.id, name: 'Depot', code: 'DEP' })
  const elsewhere = { tenantId: shop.tenant.id, branchId: depot }
  const neighbour = await open()
  const thieves = {
    neighbour: neighbour.shop.tenant.people.customer_admin,
    franchisee: await newPerson(backend, 'franchisee_admin', elsewhere),
    manager: await newPerson(backend, 'branch_manager', elsewhere),
    cashier: await newPerson(backend, 'cashier', elsewhere),
  }
  const before = [await onShelf(), await owed()]
  // Collects the requests that got through instead of stopping at the first, so a failure lists
  // every one of them with the person who sent it.
  const got: string[] = []
  for (const [name, person] of Object.entries(thieves)) {
    const thief = await clientFor(backend, person)
    // One delivery has a new noteId and the other the id of a note that exists. The second matters
    // because deliver answers a known note with its number, so the right to the order has to be
    // settled before that look.
    const requests = [
      { action: 'confirm', orderId },
      { action: 'deliver', orderId, noteId: randomUUID() },
      { action: 'deliver', orderId, noteId },
      { action: 'invoice_order', orderId, invoiceId: randomUUID() },
      direct(),
      undo('sales_order', orderId),
      undo('delivery_note', noteId),
      undo('invoice', invoice.invoiceId),
    ]
    for (const request of requests) {
      if ((await act(thief, request)).ok) got.push(`${name}: ${JSON.stringify(request)}`)
    }
  }
  // The neighbour may write into his own book, so these requests mix his book or branch with a
  // client who is not his. Refusing a foreign book is not enough here.
  const thief = await clientFor(backend, thieves.neighbour)
  const money = {
    action: 'receive_money',
    paymentId: randomUUID(),
    amount: 5,
    method: 'cash',
    allocations: [],
  }
  for (const request of [
    { ...money, bookId: book, clientId: client },
    { ...money, bookId: neighbour.book, clientId: client },
    direct({}, { bookId: neighbour.book, branchId: null }),
    direct({}, { bookId: neighbour.book, branchId: neighbour.shop.tenant.branchId }),
  ]) {
    if ((await act(thief, request)).ok) got.push(JSON.stringify(request))
  }
  expect(got).toEqual([])
  // A refusal alone would not show that nothing was written, so stock and debt are compared with
  // what they were before the attempts.
  expect([await onShelf(), await owed()]).toEqual(before)
})

it('takes no goods, units or notes of another company onto an invoice', async () => {
  const neighbour = await open()
  const { id: tenant_id, branchId: branch_id } = neighbour.shop.tenant
  const product_id = neighbour.shop.cola
  const unit = await insert('stock_units', { tenant_id, branch_id, product_id, serial_number: 'N1' })
  const foreign = await insert('delivery_notes', { tenant_id, branch_id, customer_name: 'x' })
  const item = await insert('delivery_note_items', {
    tenant_id,
    delivery_note_id: foreign,
    product_id,
    quantity: 1,
  })
  // The owner has every right to the book and the client, and each line swaps in a single foreign
  // reference, so a refusal can only come from that reference.
  for (const line of [{ product_id }, { unit_ids: [unit] }, { delivery_note_item_id: item }]) {
    expect(await act(owner, direct(line)), JSON.stringify(line)).toMatchObject({ ok: false })
  }
  expect(await value('select status from stock_units where id = $1', unit)).toBe('in_stock')
})

it('invoices the goods of a note once, and lets a note stand that was invoiced', async () => {
  const { noteId, itemId } = await note(4)
  // The goods leave with the note: 10 - 4 = 6. Invoicing the item afterwards must not take them a
  // second time.
  expect(await onShelf()).toBe(6)
  const invoice = direct({ quantity: 4, delivery_note_item_id: itemId })
  expect(await act(owner, direct({ quantity: 5, delivery_note_item_id: itemId }))).toMatchObject({
    ok: false,
  })
  expect(await act(owner, invoice)).toMatchObject(done)
  // The same goods under a new invoiceId make a second invoice, not a repeat, and the item has
  // nothing left to invoice.
  expect(await act(owner, { ...invoice, invoiceId: randomUUID() })).toMatchObject({ ok: false })
  expect(await act(owner, undo('delivery_note', noteId))).toMatchObject({
    error: 'This note was invoiced: void the invoice first',
  })
  // Voiding the invoice frees the note, and voiding the note brings the 4 colas back, so the shelf
  // stands at 10 again.
  await act(owner, undo('invoice', invoice.invoiceId))
  expect(await act(owner, undo('delivery_note', noteId))).toMatchObject(done)
  expect(await onShelf()).toBe(10)
  // This invoiceId is known already, so the function answers with the invoice that exists,
  // although it is void, and issues nothing. Under a new id the same goods are refused, because
  // their note is void too.
  expect(await act(owner, invoice)).toMatchObject(done)
  expect(await act(owner, { ...invoice, invoiceId: randomUUID() })).toMatchObject({ ok: false })
})

// The first, second and fourth lines add up in themselves: 10 x 100 less 120% is -200, with -30
// VAT. They must fail on the sign, the rate or the discount. The third fails because 10 x 100 is
// not 1.
it.each([
  { quantity_ordered: -10, line_total_excl: -1000, vat_amount: -150 },
  { vat_rate: 7, vat_amount: 70 },
  { line_total_excl: 1, vat_amount: 0.15 },
  { discount_percent: 120, line_total_excl: -200, vat_amount: -30 },
])('confirms no order with a line like %o', async (line) => {
  const { orderId } = await order(line)
  expect(await act(cashier, { action: 'confirm', orderId })).toMatchObject({ ok: false })
})

it('confirms what the lines of an order say, whatever its header tells', async () => {
  await value('update fin_customers set credit_limit = 1000 where id = $1', client)
  // The header claims a total of 1, and the line claims progress that never happened. Against a
  // limit of 1000 the order only passes if one of these is believed, since its line comes to 1150.
  const cheap = await order({ quantity_delivered: 10, quantity_invoiced: -5 }, { total_incl: 1 })
  expect(await act(cashier, { action: 'confirm', orderId: cheap.orderId })).toMatchObject({ code: 'CREDIT' })
  expect(await act(owner, { action: 'confirm', orderId: cheap.orderId, override: true })).toMatchObject(done)
  // Confirming has replaced the 1 in the header by the sum of the lines. The shelf stays at 10, as
  // confirming moves no goods out.
  expect(await value('select total_incl::float from sales_orders where id = $1', cheap.orderId)).toBe(1150)
  expect(await onShelf()).toBe(10)

  // Neither can a line slip out of an order that was confirmed.
  const other = await order()
  const moved = await cashier
    .from('sales_order_lines')
    .update({ sales_order_id: other.orderId })
    .eq('id', cheap.lineId)
  expect(moved.error?.message).toBe('A line stays on its document')
})

it('counts what an order was invoiced for once against the limit', async () => {
  // The limit equals the order exactly. After the first half, 575 is invoiced; counting it on top
  // of the full 1150 would give 1725 and refuse the second half.
  await value('update fin_customers set credit_limit = 1150 where id = $1', client)
  const { orderId, lineId } = await order()
  await act(cashier, { action: 'confirm', orderId })
  // A function, so that each half gets its own invoiceId. With a shared one, the second request
  // would only be answered with the first invoice.
  const half = () => ({
    action: 'invoice_order',
    orderId,
    invoiceId: randomUUID(),
    quantities: { [lineId]: 5 },
  })
  expect(await act(cashier, half())).toMatchObject(done)
  expect(await act(cashier, half())).toMatchObject(done)
  expect(await owed()).toBe(1150)
})

it('credits what was sold, at the VAT that there is', async () => {
  const invoice = direct({ quantity: 4 })
  await act(owner, invoice)
  const of = { original_invoice_id: invoice.invoiceId, goods_came_back: true }
  // In turn: a negative quantity, a VAT rate that is not in use, 60 of VAT on 100 at 15%, 5
  // returned of 4 sold, a product that was not on the invoice, and a negative line hidden behind a
  // good one.
  const absurd = [
    [{ quantity: -1 }],
    [{ vat_rate: 7, vat_amount: 7 }],
    [{ vat_amount: 60 }],
    [{ quantity: 5 }],
    [{ product_id: shop.bread }],
    [{}, { line_total_excl: -50, vat_amount: -7.5 }],
  ]
  for (const items of absurd) {
    expect((await credit(items, of)).error, JSON.stringify(items)).toBeDefined()
  }
  // Selling 4 left 6 on the shelf, and 3 that came back make 9. A further 2 would bring the
  // credited quantity to 5 of the 4 sold, so earlier credit notes have to be counted.
  const first = await credit([{ quantity: 3 }], of)
  expect([first.error, await onShelf()]).toEqual([undefined, 9])
  expect((await credit([{ quantity: 2 }], of)).error).toBeDefined()

  // It keeps its number once it is void.
  await act(owner, undo('credit_note', first.id))
  // The outcome of the delete is not looked at, since what counts is the row that the next query
  // still finds.
  await owner.from('credit_notes').delete().eq('id', first.id)
  expect(await value('select status from credit_notes where id = $1', first.id)).toBe('cancelled')
})

it('settles an invoice in its own book, for its own client', async () => {
  const { id: tenant_id } = shop.tenant
  const other = await openBook(backend.context.db, tenant_id)
  const friend = await insert('fin_customers', { tenant_id, name: 'Friend' })
  const { invoiceId, ...invoice } = direct()
  await act(owner, { ...invoice, invoiceId })
  // Each pair is wrong in one respect only, the book or the client, so both have to be compared
  // with the invoice.
  for (const [bookId, clientId] of [
    [other, client],
    [book, friend],
  ]) {
    const paid = await act(owner, {
      action: 'receive_money',
      paymentId: randomUUID(),
      bookId,
      clientId,
      amount: 50,
      method: 'eft',
      allocations: [{ invoiceId, amount: 50 }],
    })
    expect(paid.error).toMatch(/can't take/)
    const header = { book_id: bookId, customer_id: clientId, original_invoice_id: invoiceId }
    expect((await credit([{}], header)).error).toMatch(/of another client or book/)
  }
})

it('spreads money that lies on an account once, however often it is asked', async () => {
  const invoice = direct()
  await act(owner, invoice)
  const receive = (amount: number, part: number) => ({
    action: 'receive_money',
    paymentId: randomUUID(),
    bookId: book,
    clientId: client,
    amount,
    method: 'eft',
    allocations: part ? [{ invoiceId: invoice.invoiceId, amount: part }] : [],
  })
  // Puts 100 on the account without allocating it. The next request has amount 0 and spreads 30 of
  // that onto the invoice.
  await act(owner, receive(100, 0))
  const spread = receive(0, 30)
  // Sent twice at the same time and once more afterwards, with one paymentId. The invoice must
  // show 30 paid, not 60 or 90.
  await Promise.all([act(owner, spread), act(owner, spread)])
  expect(await act(owner, spread)).toMatchObject(done)
  expect(await value('select amount_paid::float from sales_invoices where id = $1', invoice.invoiceId)).toBe(
    30,
  )
})

it('keeps the notes of an order and the serial units of what was issued from the hands of people', async () => {
  const { id: tenant_id, branchId: branch_id } = shop.tenant
  const unit = await insert('stock_units', {
    tenant_id,
    branch_id,
    product_id: shop.cola,
    serial_number: 'S1',
  })
  const { orderId, lineId } = await order()
  const pick = { tenant_id, doc_type: 'sales_order', doc_id: orderId, doc_line_id: lineId, unit_id: unit }
  await cashier.from('document_line_units').insert(pick).throwOnError()
  await act(cashier, { action: 'confirm', orderId })
  const noteId = randomUUID()
  await act(cashier, { action: 'deliver', orderId, noteId, quantities: { [lineId]: 5 } })
  const invoiceId = randomUUID()
  await act(cashier, { action: 'invoice_order', orderId, invoiceId, quantities: { [lineId]: 5 } })
  // Neither delete is checked for an error; the counts below tell whether the rows are still
  // there.
  await cashier.from('delivery_notes').delete().eq('id', noteId)
  await cashier.from('document_line_units').delete().eq('unit_id', unit)
  expect(await value('select count(*)::int from delivery_notes where id = $1', noteId)).toBe(1)
  // One row was inserted by hand for the order. Confirming, delivering and invoicing account for
  // the other two, and none of the three may go.
  expect(await value('select count(*)::int from document_line_units where unit_id = $1', unit)).toBe(3)

  // What stands on a note has left, though its invoice was void.
  await act(owner, undo('invoice', invoiceId))
  expect(await value('select status from stock_units where id = $1', unit)).toBe('picked')
})
