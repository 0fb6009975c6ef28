/*
 * Drives sales documents from order to delivery, invoice, payment, credit note and voiding, and
 * compares what the client owes, the shelf and the ledger after the steps. Requests go through
 * signed-in clients, so the rights of a cashier and a manager are tested along the way, while
 * direct queries read the results. The backend is shared, but every test gets its own shop, book
 * and client. Within a test the steps build on each other: later sums and document numbers depend
 * on the earlier ones.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { insert as insertInto, openBook } from '../../schema/openSchema'
import { type Backend, type Client, clientFor, startTestBackend } from '../../testing'
import { newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

let backend: Backend
let shop: Shop
let book: string
let client: string
let manager: Client
let cashier: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
/**
 * Gives the first column of the first row, or undefined when no row is found.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await query<object>(text, ...values))[0] ?? {})[0] as unknown
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

// The fresh book and client let a test expect round balances and numbers that start at 000001.
beforeEach(async () => {
  shop = await openShop(backend)
  const { id, branchId, people } = shop.tenant
  book = await openBook(backend.context.db, id, branchId)
  client = await insert('fin_customers', { tenant_id: id, name: 'School', credit_limit: 10_000 })
  manager = await clientFor(backend, people.branch_manager)
  cashier = await clientFor(backend, people.cashier)
})

interface Answer {
  ok: boolean
  number?: string | null
  error?: string
  code?: string
}

/**
 * Refusals are returned and not thrown, so a test can compare their error and code like any other
 * answer.
 */
async function act(person: Client, body: Record<string, unknown>): Promise<Answer> {
  const { data, error } = await person.functions.invoke('sales-documents', { body })
  return error ? { ok: false, ...(await error.context.json()) } : (data as Answer)
}

/** As a page writes it: the server does the rest. */
async function order(quantity: number, price = 100, discount = 0, header: Record<string, unknown> = {}) {
  const { id: tenant_id, branchId: branch_id } = shop.tenant
  const orderId = randomUUID()
  // Ten at 100 with 10% off: 10 × 100 × 90 / 100 = 900 before VAT, and 1035 with it.
  const excl = (quantity * price * (100 - discount)) / 100
  await cashier
    .from('sales_orders')
    .insert({
      id: orderId,
      tenant_id,
      branch_id,
      book_id: book,
      client_id: client,
      total_incl: excl * 1.15,
      ...header,
    })
    .throwOnError()
  // The VAT is rounded to cents: 900 × 15 = 13500, divided by 100 gives 135.
  const line = {
    tenant_id,
    sales_order_id: orderId,
    line_no: 1,
    product_id: shop.cola,
    description: 'Cola',
    quantity_ordered: quantity,
    unit_price_excl: price,
    discount_percent: discount,
    vat_rate: 15,
    line_total_excl: excl,
    vat_amount: Math.round(excl * 15) / 100,
  }
  // The line's id is needed later, to deliver part of a line or to tie a serial unit to it.
  const { data } = await cashier.from('sales_order_lines').insert(line).select('id').single().throwOnError()
  return { orderId, lineId: data.id }
}

const owed = () => value('select internal.client_outstanding($1)::float', client)
const onShelf = () => value('select quantity::float from branch_stock where product_id = $1', shop.cola)
/**
 * The balances come back in the order in which the codes were asked for.
 */
const balances = async (...codes: string[]) =>
  Promise.all(
    codes.map((code) =>
      value('select balance::float from accounts where book_id = $1 and account_code = $2', book, code),
    ),
  )

it('delivers and invoices an order in parts: each thing leaves once, and the paper, the client and the ledger agree', async () => {
  // The cost is set before anything leaves the shelf, so that ten pieces come to the 600 expected
  // further down.
  await query('update products set cost_excl = 60 where id = $1', shop.cola)
  const { orderId, lineId } = await order(10, 100, 10)
  expect(await act(cashier, { action: 'deliver', orderId, noteId: randomUUID() })).toMatchObject({
    error: 'This order is draft.',
  })
  await act(cashier, { action: 'confirm', orderId })
  const available = () =>
    value('select available_quantity::float from v_branch_available_stock where product_id = $1', shop.cola)
  // Confirming moves nothing off the shelf but reserves all ten, so none is available to others.
  expect([await onShelf(), await available()]).toEqual([10, 0])

  // Quantities are keyed by order line: 4 of the 10 go now.
  const first = { action: 'deliver', orderId, noteId: randomUUID(), quantities: { [lineId]: 4 } }
  expect(await act(cashier, first)).toEqual({ ok: true, number: 'DN-000001' })
  // The same noteId sent again answers with the first number and takes no more stock, so a
  // repeated request does no harm.
  expect(await act(cashier, first)).toEqual({ ok: true, number: 'DN-000001' })
  // The six left on the shelf still belong to this order, which is why available stays at 0.
  expect([await onShelf(), await available()]).toEqual([6, 0])
  expect(await value('select status from sales_orders where id = $1', orderId)).toBe('part_delivered')

  const invoiceId = randomUUID()
  const invoice = { action: 'invoice_order', orderId, invoiceId }
  expect(await act(cashier, invoice)).toEqual({ ok: true, number: 'INV-000001' })
  // Here too the document's id decides: another person sending it again gets the same invoice. A
  // new id finds nothing left to invoice.
  expect(await act(manager, invoice)).toEqual({ ok: true, number: 'INV-000001' })
  expect(await act(cashier, { ...invoice, invoiceId: randomUUID() })).toMatchObject({
    error: 'Nothing left to invoice on this order',
  })
  // The invoice took the six that no note had delivered yet. The delivery that follows is accepted
  // but moves no stock, since all ten have already left.
  expect(await onShelf()).toBe(0)
  expect(await act(cashier, { action: 'deliver', orderId, noteId: randomUUID() })).toMatchObject({ ok: true })
  expect(await onShelf()).toBe(0)

  // The client owes 900 + 135 VAT = 1035, and the ledger splits it the same way. The cost is 10 ×
  // 60 = 600.
  expect(await owed()).toBe(1035)
  expect(await balances('1300', '4100', '2200')).toEqual([1035, 900, 135])
  expect(await balances('5100')).toEqual([600])
  // The next invoice is number 2: neither the repeats nor the refused attempt used up a number.
  const next = await order(1)
  await act(cashier, { action: 'confirm', orderId: next.orderId })
  expect(
    await act(cashier, { action: 'invoice_order', orderId: next.orderId, invoiceId: randomUUID() }),
  ).toMatchObject({ number: 'INV-000002' })
})

it('counts every rand of a limit once, at tills and on paper', async () => {
  await query('update fin_customers set credit_limit = 1000 where id = $1', client)
  // The sale's id ties a charge to the sale that is synced later. The default makes a new one, so
  // a call without it stands for another sale.
  const charge = (amount: number, saleClientId = `pos_${randomUUID()}`) =>
    shop.ask('charge_patron_account', {
      accountId: `fc:${client}`,
      amount,
      clientChargeId: `chg_${saleClientId}`,
      saleClientId,
    })
  const sale = newSale(shop, { payment_method: 'account', patron_id: client, total_amount: 600 } as never)
  const line = { id: randomUUID(), product_id: shop.cola, quantity: 1, unit_price: 600, subtotal: 600 }
  sale.sale_items = [line] as never
  sale.order_items = []
  sale.pos_payments = [{ id: randomUUID(), payment_method: 'account', amount: 600 }] as never
  // The till charges the account before its sale is synced. Charge and sale share client_sale_id,
  // so charging twice and syncing twice still leaves 600 owed, not 1200 or more.
  expect(await charge(600, sale.client_sale_id)).toMatchObject({ newBalance: 600, duplicate: false })
  expect(await charge(600, sale.client_sale_id)).toMatchObject({ duplicate: true })
  await shop.ask('sync_sale', { item: sale })
  await shop.ask('sync_sale', { item: sale })
  expect(await owed()).toBe(600)

  // The amount is meant with VAT, hence the division by 1.15. The line names no product, so stock
  // plays no part.
  const goods = (amount: number) => ({
    action: 'invoice',
    invoiceId: randomUUID(),
    bookId: book,
    branchId: shop.tenant.branchId,
    clientId: client,
    lines: [{ description: 'Catering', quantity: 1, unit_price_excl: amount / 1.15, vat_rate: 15 }],
  })
  // Credit isn't what stops the cashier: 600 + 300 = 900 is within the limit, and the manager gets
  // through with the same amount.
  expect(await act(cashier, goods(300))).toMatchObject({ ok: false })
  const invoice = goods(300)
  expect(await act(manager, invoice)).toMatchObject({ ok: true, number: 'INV-000001' })
  // He owes R900 now: another R300 would be refused, and the same are there.
  expect(await act(manager, invoice)).toMatchObject({ ok: true, number: 'INV-000001' })
  // 900 + 200 = 1100 is over the limit of 1000, at the till and on paper alike.
  expect(await charge(200)).toMatchObject({ code: 'OVER_LIMIT', balance: 900, creditLimit: 1000 })
  const tooMuch = await act(manager, goods(200))
  expect(tooMuch).toMatchObject({
    code: 'CREDIT',
    error:
      'Credit limit exceeded for School. Outstanding R900.00 + this document R200.00 = R1100.00, limit R1000.00 (over by R100.00).',
  })

  // Only 300 of the 500 is allocated, but the whole payment lowers the debt: 900 - 500 = 400.
  // Sending the same paymentId twice counts once.
  const payment = {
    action: 'receive_money',
    paymentId: randomUUID(),
    bookId: book,
    clientId: client,
    amount: 500,
    method: 'eft',
    allocations: [{ invoiceId: invoice.invoiceId, amount: 300 }],
  }
  await act(manager, payment)
  await act(manager, payment)
  expect(await owed()).toBe(400)
  // 400 + 600 lands exactly on the limit, which is still allowed.
  expect(await charge(600)).toMatchObject({ newBalance: 1000 })
  // The manager may go past the limit, and the audit entry records the balance this leads to: 1000
  // + 200 = 1200.
  expect(await act(manager, { ...goods(200), override: true })).toMatchObject({ number: 'INV-000002' })
  expect(
    await value(
      `select new_data ->> 'new_balance' from audit_logs where action_type = 'credit_limit_override' and record_id = $1`,
      client,
    ),
  ).toBe('1200')

  // Goods of the first sale come back, and what he owes for them is gone.
  await query(`update sales set payment_status = 'voided' where client_sale_id = $1`, sale.client_sale_id)
  // 1200 less the voided sale of 600.
  expect(await owed()).toBe(600)
})

it('undoes all that an invoice did when it is voided, and money is never spent twice', async () => {
  const { orderId } = await order(4)
  await act(cashier, { action: 'confirm', orderId })
  const invoiceId = randomUUID()
  await act(cashier, { action: 'invoice_order', orderId, invoiceId })
  // Each call makes a new paymentId and so counts as a separate payment.
  const receive = (amount: number, ...allocations: [string, number][]) =>
    act(manager, {
      action: 'receive_money',
      paymentId: randomUUID(),
      bookId: book,
      clientId: client,
      amount,
      method: 'cash',
      allocations: allocations.map(([id, part]) => ({ invoiceId: id, amount: part })),
    })
  // The first attempt allocates more than was paid, the second one rand more than the invoice's
  // 460. Neither may leave a trace, as the balance of exactly 500 below confirms.
  expect(await receive(50, [invoiceId, 460])).toMatchObject({ error: 'Allocated exceeds payment amount' })
  expect(await receive(500, [invoiceId, 461])).toMatchObject({ ok: false })
  await receive(500, [invoiceId, 460])
  const state = async () =>
    (await query('select status, amount_paid::float as paid from sales_invoices where id = $1', invoiceId))[0]
  expect(await state()).toEqual({ status: 'paid', paid: 460 })
  // 460 invoiced less 500 received leaves the client 40 in credit.
  expect(await balances('1010', '1300')).toEqual([500, -40])

  const undo = { action: 'void', document: 'invoice', id: invoiceId, reason: 'Wrong school' }
  expect(await act(cashier, undo)).toMatchObject({ ok: false })
  await act(manager, undo)
  // Voiding a second time must not give back stock or money again; the sums below would show it.
  await act(manager, undo)
  expect(await state()).toEqual({ status: 'cancelled', paid: 0 })
  expect(await onShelf()).toBe(10)
  // The payment outlives the invoice: its 460 is released from it, and the full 500 lies on the
  // client's account.
  expect(await owed()).toBe(-500)
  expect(await balances('1300', '4100', '2200', '5100')).toEqual([-500, 0, 0, 0])

  // The order can be invoiced again, and paid with what lies on the account.
  const again = randomUUID()
  // The voided invoice keeps its number, so the new one gets the next.
  expect(await act(cashier, { action: 'invoice_order', orderId, invoiceId: again })).toMatchObject({
    number: 'INV-000002',
  })
  // A payment of 0 brings in no money and allocates what is already on the account. It uses 460 of
  // the 500.
  expect(await receive(0, [again, 460])).toMatchObject({ ok: true })
  // The invoice is now paid in full, so not even 1 more can be allocated to it, though 40 is left
  // on the account.
  expect(await receive(0, [again, 1])).toMatchObject({ ok: false })
  expect(await owed()).toBe(-40)
})

it('credits an invoice up to its total and takes the goods back', async () => {
  const invoiceId = randomUUID()
  await act(manager, {
    action: 'invoice',
    invoiceId,
    bookId: book,
    branchId: shop.tenant.branchId,
    clientId: client,
    lines: [{ product_id: shop.cola, description: 'Cola', quantity: 4, unit_price_excl: 100, vat_rate: 15 }],
  })
  expect(await onShelf()).toBe(6)
  // The manager writes the note and its item straight into the tables, and posting is a separate
  // call. Its answer is returned unthrown, because one of the posts below is expected to fail.
  const credit = async (quantity: number) => {
    const id = randomUUID()
    const note = { id, book_id: book, branch_id: shop.tenant.branchId, customer_id: client }
    await manager
      .from('credit_notes')
      .insert({ ...note, original_invoice_id: invoiceId, goods_came_back: true })
      .throwOnError()
    await manager
      .from('credit_note_items')
      .insert({
        credit_note_id: id,
        product_id: shop.cola,
        quantity,
        unit_price: 100,
        vat_rate: 15,
        line_total_excl: quantity * 100,
        vat_amount: quantity * 15,
      })
      .throwOnError()
    return { id, posted: await manager.rpc('fn_post_credit_note', { p_credit_note_id: id }) }
  }
  const first = await credit(3)
  expect(first.posted.data).toBe('CRN-000001')
  // Three of the four come back: 6 + 3 = 9 on the shelf, and 460 - 345 = 115 still owed.
  expect([await onShelf(), await owed()]).toEqual([9, 115])
  // Two more would credit another 230, with only 115 left of the invoice.
  expect((await credit(2)).posted.error?.message).toBe(
    'Invoice INV-000001 is credited beyond its total of R460.00',
  )
  // 42501 is PostgreSQL's code for insufficient privilege.
  expect((await cashier.rpc('fn_post_credit_note', { p_credit_note_id: first.id })).error?.code).toBe('42501')
  expect(
    await act(manager, { action: 'void', document: 'invoice', id: invoiceId, reason: 'x' }),
  ).toMatchObject({
    error: 'Void the credit notes of this invoice first',
  })
  // Voiding the note reverses both of its effects: the three pieces leave the shelf again and the
  // full 460 is owed.
  await act(manager, { action: 'void', document: 'credit_note', id: first.id, reason: 'Mistake' })
  expect([await onShelf(), await owed()]).toEqual([6, 460])
  expect(await balances('1300', '4100', '2200')).toEqual([460, 400, 60])
})

it('tells no VAT return of a store that isn’t registered, whether it sells on paper or at a till', async () => {
  const { branchId } = shop.tenant
  // The store has to be unregistered before it sells, as both sales below are made under that
  // setting.
  await query('update branches set is_vat_registered = false where id = $1', branchId)
  await query(`update products set vat_type = 'zero' where id = $1`, shop.bread)
  await act(manager, {
    ...{ action: 'invoice', invoiceId: randomUUID(), bookId: book, branchId, clientId: client },
    lines: [{ product_id: shop.bread, description: 'Bread', quantity: 1, unit_price_excl: 18, vat_rate: 0 }],
  })
  await shop.ask('sync_sale', { item: newSale(shop, { subtotal: 38, tax_amount: 0 }) })
  // 18 on paper and 38 at the till reach the same account: 56.
  expect(await balances('4100')).toEqual([56])
  // The wide range of dates takes in both sales whenever the test runs.
  const { data } = await manager
    .rpc('vat_return_figures', { _book_id: book, _from: '2020-01-01', _to: '2100-01-01' })
    .single()
    .throwOnError()
  expect(data.field_5).toBe(0)
})

it('sells a serial unit of an order once, through its note and its invoice', async () => {
  const { id: tenant_id, branchId: branch_id } = shop.tenant
  const unit = await insert('stock_units', {
    tenant_id,
    branch_id,
    product_id: shop.cola,
    serial_number: 'S1',
  })
  const { orderId, lineId } = await order(1)
  // The unit is tied to the order line while the order is still a draft; confirming then allocates
  // it.
  const pick = { tenant_id, doc_type: 'sales_order', doc_id: orderId, doc_line_id: lineId, unit_id: unit }
  await cashier.from('document_line_units').insert(pick).throwOnError()
  const status = () => value('select status from stock_units where id = $1', unit)
  await act(cashier, { action: 'confirm', orderId })
  expect(await status()).toBe('allocated')
  const noteId = randomUUID()
  expect(await act(cashier, { action: 'deliver', orderId, noteId })).toMatchObject({ ok: true })
  expect(await status()).toBe('picked')
  const invoiceId = randomUUID()
  expect(await act(cashier, { action: 'invoice_order', orderId, invoiceId })).toMatchObject({ ok: true })
  expect(await status()).toBe('sold')
  // This invoice names the unit directly, without the order, and must not get hold of it a second
  // time.
  const other = {
    action: 'invoice',
    invoiceId: randomUUID(),
    bookId: book,
    clientId: client,
    lines: [
      {
        product_id: shop.cola,
        description: 'Cola',
        quantity: 1,
        unit_price_excl: 1,
        vat_rate: 15,
        unit_ids: [unit],
      },
    ],
  }
  expect(await act(manager, other)).toMatchObject({ error: 'The serial unit is on another open document' })

  // Voided from the last document back to the first. With the invoice and the note gone, the order
  // still holds the unit; voiding the order frees it and leaves the shelf at 10.
  await act(manager, { action: 'void', document: 'invoice', id: invoiceId, reason: 'x' })
  await act(manager, { action: 'void', document: 'delivery_note', id: noteId, reason: 'x' })
  expect(await status()).toBe('allocated')
  await act(manager, { action: 'void', document: 'sales_order', id: orderId, reason: 'x' })
  expect([await status(), await onShelf()]).toEqual(['in_stock', 10])
})

it('keeps what was confirmed or issued from the hands of people', async () => {
  const { orderId, lineId } = await order(4)
  await act(cashier, { action: 'confirm', orderId })
  await act(cashier, { action: 'invoice_order', orderId, invoiceId: randomUUID() })
  const repriced = await cashier.from('sales_order_lines').update({ unit_price_excl: 1 }).eq('id', lineId)
  expect(repriced.error?.message).toMatch(/lines can't be changed/)
  const revived = await cashier.from('sales_orders').update({ status: 'draft' }).eq('id', orderId)
  expect(revived.error).not.toBeNull()
  // The rows changed are asked for with select(), so an empty list shows that the update reached
  // no invoice.
  const cheaper = await manager
    .from('sales_invoices')
    .update({ total_amount: 1 })
    .eq('customer_id', client)
    .select()
  expect(cheaper.data).toEqual([])
  // A cashier who could add a client with a limit of his own choosing would get round the credit
  // check.
  const generous = {
    tenant_id: shop.tenant.id,
    customer_id: shop.tenant.id,
    name: 'Friend',
    credit_limit: 1e6,
  }
  expect((await cashier.from('fin_customers').insert(generous)).error?.code).toBe('42501')

  await manager.from('fin_customers').update({ credit_status: 'hold' }).eq('id', client).throwOnError()
  // This order adds only 115 to the 460 owed, far below the limit of 10 000, so the hold alone
  // stops it.
  const more = await order(1)
  expect(await act(cashier, { action: 'confirm', orderId: more.orderId })).toMatchObject({
    error: 'School is ON HOLD. Outstanding R460.00.',
  })
})

it('tells whoever looks at a till’s sale that its quote had become an order before', async () => {
  const { id: tenant_id, branchId: branch_id } = shop.tenant
  const quote = await insert('quotes', { tenant_id, branch_id, customer_name: 'School', status: 'accepted' })
  // The quote becomes an order before the till's sale arrives, and the number returned here is the
  // one the warning must name.
  const { data: number } = await cashier
    .rpc('convert_quote', { _quote_id: quote, _status: 'accepted', _order_id: randomUUID() })
    .throwOnError()
  const { warning } = await shop.ask('sync_sale', { item: { ...newSale(shop), quote_ids: [quote] } })
  expect(warning).toBe(`Its quote became sales order ${number} before`)
})
