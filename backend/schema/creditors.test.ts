/*
 * Follows one supplier through a single long story: a payment in advance, a delivery, invoices, a
 * second payment and the undoing of most of it. The steps under test mostly go through the client
 * of a branch manager, while fixtures and ledger checks reach the database directly. Each step
 * builds on the balances that the one before left, so none can be moved or dropped without working
 * out the later figures again. Account 2100 carries what is owed, and falls below zero when too
 * much is paid.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Json } from '../../src/core/database.types'
import { openShop, type Shop } from '../functions/sync-terminal-data/fixtures'
import { type Backend, type Client, clientFor, startTestBackend } from '../testing'
import { insert as insertInto, openBook } from './openSchema'

let backend: Backend
let shop: Shop
let manager: Client
let book: string
let supplier: string

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

beforeAll(async () => {
  backend = await startTestBackend()
  shop = await openShop(backend)
  manager = await clientFor(backend, shop.tenant.people.branch_manager)
  book = await openBook(backend.context.db, shop.tenant.id, shop.tenant.branchId)
  supplier = await insert('fin_suppliers', { tenant_id: shop.tenant.id, book_id: book, name: 'Bakery' })
})
afterAll(() => backend.close())

/**
 * Each capture gets a new id, so a repeated invoice is recognised by something other than its id.
 * The expense account is left out of the call altogether when none is given.
 */
const capture = (invoice: Record<string, Json>, deliveries: string[] = [], expense?: string) =>
  manager.rpc('record_purchase_invoice', {
    _invoice: { id: randomUUID(), book_id: book, supplier_id: supplier, ...invoice },
    _deliveries: deliveries,
    ...(expense && { _expense_account_id: expense }),
  })
/**
 * Balances come back in the order of the codes asked for; a code that the book lacks gives
 * undefined.
 */
const balances = async (...codes: string[]) => {
  const found = await query<{ code: string; balance: number }>(
    'select account_code as code, balance::float from accounts where book_id = $1',
    book,
  )
  return codes.map((code) => found.find((account) => account.code === code)?.balance)
}
const invoices = () =>
  query(
    'select invoice_number, amount_paid::float as paid from purchase_invoices where supplier_id = $1 order by invoice_date',
    supplier,
  )

it('owes a supplier for what he delivered once, whatever came first: the money, the goods or the paper', async () => {
  const pay = (amount: number, method: string) =>
    manager
      .from('creditor_payments')
      .insert({ book_id: book, supplier_id: supplier, amount, method })
      .select('id')
      .single()
      .throwOnError()
  // Nothing is owed yet, so the 500 stands as a debt of the supplier: minus 500 on 2100 and in the
  // list of creditors.
  await pay(500, 'Cash')
  expect(await balances('2100', '1010')).toEqual([-500, -500])
  const owed = async () => (await manager.rpc('creditor_balances', { _book_id: book }).throwOnError()).data
  expect(await owed()).toMatchObject({ suppliers: [{ name: 'Bakery', total: -500 }] })

  const { id: tenant_id, branchId: branch_id, people } = shop.tenant
  const grv = await insert('grv_headers', { tenant_id, branch_id, supplier_id: supplier })
  await insert('grv_lines', { grv_id: grv, product_id: shop.cola, quantity_received: 10, unit_cost: 40 })
  // Header and line must exist before the goods are received. The delivery then waits for its
  // invoice with 10 x 40 = 400.
  await query(`select internal.receive_goods($1, '[]', $2, false)`, grv, people.branch_manager.id)
  const { data: waiting } = await manager.rpc('uninvoiced_deliveries', { _supplier_id: supplier })
  expect(waiting).toMatchObject([{ id: grv, amount: 400 }])
  // The goods are owed for in the book of the store that has them.
  const elsewhere = await insert('accounting_books', { customer_id: tenant_id, name: 'Other stores' })
  const owner = await clientFor(backend, people.customer_admin)
  const wrong = { id: randomUUID(), book_id: elsewhere, supplier_id: supplier, total_cost: 400 }
  const misplaced = await owner.rpc('record_purchase_invoice', { _invoice: wrong, _deliveries: [grv] })
  expect(misplaced.error?.message).toMatch(/look at them again/)

  // Without its VAT the invoice comes to 575 - 75 = 500. The delivery explains 400, so 100 is left
  // over, and the capture is refused until an account for that rest is named.
  const invoice = { invoice_number: 'BK-77', invoice_date: '2026-11-02', total_cost: 575, vat_amount: 75 }
  expect((await capture(invoice, [grv])).error?.message).toMatch(/^R100.* are for no delivery/)
  const [fuel] = await query<{ id: string }>(
    `select id from accounts where book_id = $1 and account_code = '6800'`,
    book,
  )
  expect((await capture(invoice, [grv], fuel!.id)).error).toBeNull()
  // Same number, new id: the invoice number gives the repeat away.
  expect((await capture(invoice, [], fuel!.id)).error?.message).toMatch(/was captured before$/)
  // A new number does not help either, since the delivery belongs to BK-77 by now.
  const again = await capture({ invoice_number: 'BK-78', total_cost: 400 }, [grv], fuel!.id)
  expect(again.error?.message).toMatch(/invoiced or voided meanwhile/)
  // The link from a delivery to its invoice cannot be cleared by hand, not even by a manager.
  const taken = await manager.from('grv_headers').update({ purchase_invoice_id: null }).eq('id', grv)
  expect(taken.error?.message).toMatch(/is written with the invoice/)
  // The 400 that the delivery had put on 2400 is cleared, the rest of 100 lies on 6800 and the VAT
  // of 75 on 1400. Owed are 575 less the 500 paid in advance, which is 75.
  expect(await balances('2400', '6800', '1400', '2100')).toEqual([0, 100, 75, 75])
  expect(await invoices()).toEqual([{ invoice_number: 'BK-77', paid: 500 }])
  expect((await manager.rpc('uninvoiced_deliveries', { _supplier_id: supplier })).data).toEqual([])

  // An older one turns up: it is paid first.
  await capture({ invoice_number: 'BK-70', invoice_date: '2026-10-01', total_cost: 300 }, [], fuel!.id)
  // The 500 is shared out anew by invoice date: 300 settles BK-70, and 200 remains for BK-77,
  // which had all of it before.
  expect(await invoices()).toEqual([
    { invoice_number: 'BK-70', paid: 300 },
    { invoice_number: 'BK-77', paid: 200 },
  ])
  // Both invoices come to 875, of which 500 is paid, so 375 settles the supplier and he drops out
  // of the list.
  const { data: last } = await pay(375, 'EFT')
  expect(await owed()).toMatchObject({ invoices: 2, paid: 875, suppliers: [] })
  const { data: trade } = await manager.rpc('creditor_trade', { _supplier_id: supplier, _book_id: book })
  expect(trade).toEqual({ purchases: 875, invoices: 2, payments: 2 })
  // As a voided pay-out does.
  await query('delete from creditor_payments where id = $1', last.id)
  // Deleting the payment takes its posting back as well: 375 is owed again and 1100 returns to
  // zero.
  expect(await owed()).toMatchObject({ paid: 500, suppliers: [{ name: 'Bakery', total: 375 }] })
  expect(await balances('2100', '1100')).toEqual([375, 0])

  // Captured by mistake, each goes with its entry; its goods wait for the right invoice.
  const entryOf = async (table: string, where: string) =>
    (
      await query<{ id: string }>(
        `select entry.id from journal_entries as entry join ${table} as source on source.id::text = source_id where ${where}`,
      )
    )[0]!.id
  const reverse = async (entry: string) =>
    (await manager.rpc('reverse_journal', { _entry_id: entry, _reason: 'Another supplier' })).error?.message
  // The entry is found through the row it was posted for; source ids are stored as text, hence the
  // cast in the join.
  const fromTill = await entryOf('creditor_payments', 'amount = 500')
  // A pay-out with the same id as the payment marks it as coming from a till. While that row
  // exists the entry cannot be reversed from the ledger; once it is deleted, the same call
  // succeeds.
  const [payout] = await query<{ id: string }>(
    `insert into drawer_payouts (id, branch_id, trading_date, amount, kind, reason)
     select id, $1, payment_date, amount, 'petty', 'Bread' from creditor_payments where amount = 500 returning id`,
    branch_id,
  )
  expect(await reverse(fromTill)).toMatch(/correct it there$/)
  await query('delete from drawer_payouts where id = $1', payout!.id)
  expect(await reverse(fromTill)).toBeUndefined()
  expect(await reverse(await entryOf('purchase_invoices', `invoice_number = 'BK-77'`))).toBeUndefined()
  expect(await invoices()).toEqual([{ invoice_number: 'BK-70', paid: 0 }])
  // Just BK-70 is left, with 300 owed and nothing paid. The 400 is back on 2400, because the goods
  // of BK-77 wait for an invoice once more.
  expect(await balances('2400', '1400', '2100', '1010')).toEqual([400, 0, 300, 0])
  expect((await manager.rpc('uninvoiced_deliveries', { _supplier_id: supplier })).data).toHaveLength(1)
})
