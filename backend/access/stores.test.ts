/*
 * Sets up two branches of one company on a test backend and has the kiosk's manager reach for what
 * belongs to the other one. The setup before the test fills the variables that the test shares.
 * The owner first makes real documents in the store's book. Then a snapshot of that store is
 * taken, every attempt runs in turn, and the snapshot must still match. One payout that is allowed
 * closes the test, to show which book it lands in.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openShop, type Shop } from '../functions/sync-terminal-data/fixtures'
import { insert as insertInto, openBook } from '../schema/openSchema'
import { type Backend, type Client, clientFor, newPerson, startTestBackend } from '../testing'

/*
 * Two stores of one company, each with a book of its own. The row rules keep them apart; here are the roads past them, by
 * server functions and procedures that act for a store and name what is the company's.
 */

let backend: Backend
let shop: Shop
let book: string
let kiosk: string
let ownBook: string
let thief: Client

/**
 * Gives the first column of the first row. An update without `returning` has no rows and gives
 * undefined, despite the cast.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await backend.context.db.query<object>(text, values)).rows[0] ?? {})[0] as string
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

beforeAll(async () => {
  backend = await startTestBackend()
  shop = await openShop(backend)
  const { id, branchId } = shop.tenant
  await value('select internal.equip_branch($1)', branchId)
  book = await value('select book_id from branches where id = $1', branchId)
  ownBook = await openBook(backend.context.db, id)
  // The same company as the shop, so a check that compares only companies would let its manager
  // through. Branch and book are all that differ.
  kiosk = await insert('branches', { customer_id: id, name: 'Kiosk', code: 'KSK', book_id: ownBook })
  thief = await clientFor(
    backend,
    await newPerson(backend, 'branch_manager', { tenantId: id, branchId: kiosk }),
  )
})
afterAll(() => backend.close())

/**
 * Only an explicit `ok: true` counts as done; an error or an empty reply counts as refused.
 */
const act = async (person: Client, body: Record<string, unknown>) =>
  (await person.functions.invoke('sales-documents', { body })).data?.ok === true

it('lets nobody write into the books of another store, or take what lies in it', async () => {
  const { id: tenant_id, branchId, people } = shop.tenant
  const owner = await clientFor(backend, people.customer_admin)
  const client = await insert('fin_customers', { tenant_id, name: 'School' })
  const supplier = await insert('fin_suppliers', { tenant_id, name: 'Baker', book_id: book })
  const grv = await insert('grv_headers', { tenant_id, branch_id: branchId, supplier_id: supplier })
  await insert('grv_lines', { grv_id: grv, product_id: shop.cola, quantity_received: 10, unit_cost: 5 })
  await value(`update grv_headers set status = 'received' where id = $1`, grv)
  const lines = [{ description: 'Catering', quantity: 1, unit_price_excl: 1000, vat_rate: 0 }]
  // Each call draws a new id. The book is the store's whatever branch is named, so
  // `invoice(kiosk)` pairs the manager's own branch with a foreign book.
  const invoice = (branch: string | null) => ({
    action: 'invoice',
    invoiceId: randomUUID(),
    bookId: book,
    branchId: branch,
    clientId: client,
    lines,
  })
  const [ofStore, ofOffice] = [invoice(branchId), invoice(null)]
  // Both must succeed, since the credit and the void below need invoices that exist.
  expect([await act(owner, ofStore), await act(owner, ofOffice)]).toEqual([true, true])

  const ask = async (name: string, body: object) => !(await thief.rpc(name as never, body as never)).error
  // The draft goes straight into the database, so only the posting is put to the test. Its 1000
  // without VAT equals the invoice's one line.
  const credit = async (book_id: string, original_invoice_id: string) => {
    const id = randomUUID()
    await insert('credit_notes', { id, book_id, branch_id: kiosk, customer_id: client, original_invoice_id })
    await insert('credit_note_items', {
      credit_note_id: id,
      unit_price: 1000,
      vat_rate: 0,
      vat_amount: 0,
      line_total_excl: 1000,
    })
    return ask('fn_post_credit_note', { p_credit_note_id: id })
  }
  // The manager writes header and line himself, and a refusal there throws and fails the test.
  // Only the step to `in_transit` is judged, by whether it returns an error.
  const transfer = async () => {
    const id = randomUUID()
    const place = { tenant_id, branch_id: kiosk, from_branch_id: branchId, to_branch_id: kiosk }
    await thief
      .from('transfer_headers')
      .insert({ id, ...place })
      .throwOnError()
    await thief
      .from('transfer_lines')
      .insert({ transfer_id: id, product_id: shop.cola, quantity_sent: 5 })
      .throwOnError()
    return !(await thief.from('transfer_headers').update({ status: 'in_transit' }).eq('id', id)).error
  }
  // His own book, but the store's supplier and delivery; 50 is the 10 received at 5 each.
  const purchase = { id: randomUUID(), book_id: ownBook, supplier_id: supplier, total_cost: 50 }
  // Three figures in one string. A sum over no rows is null, which `concat_ws` leaves out.
  const state = async () =>
    value(
      `select concat_ws(' ', (select count(*) from journal_entries where book_id = $1),
         (select sum(amount_paid) from sales_invoices where book_id = $1),
         (select sum(quantity) from branch_stock where branch_id = $2))`,
      book,
      branchId,
    )
  const before = await state()
  const got = {
    invoice: await act(thief, invoice(kiosk)),
    'credit for an invoice of the store': await credit(book, ofStore.invoiceId),
    'void invoice of head office': await act(thief, {
      action: 'void',
      document: 'invoice',
      id: ofOffice.invoiceId,
      reason: 'x',
    }),
    delivery: await ask('record_purchase_invoice', { _invoice: purchase, _deliveries: [grv] }),
    transfer: await transfer(),
  }
  // Keeps the names of attempts that went through, so a failure tells which.
  expect(Object.entries(got).filter(([, isDone]) => isDone)).toEqual([])

  // A drawer may pay a supplier of any store. It is the drawer's own book that pays.
  const payout = { p_branch_id: kiosk, p_supplier_id: supplier, p_amount: 20, p_trading_date: '2026-12-31' }
  expect(
    await ask('pos_register_drawer_payout', {
      ...payout,
      p_terminal_id: null,
      p_kind: 'supplier',
      p_reason: 'x',
    }),
  ).toBe(true)
  expect(await value('select book_id from creditor_payments where supplier_id = $1', supplier)).toBe(ownBook)
  // Compared after the payout too, so that must leave the store's figures alone as well.
  expect(await state()).toBe(before)
})
