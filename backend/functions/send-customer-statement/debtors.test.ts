/*
 * Checks that each way of asking what a client owes gives the same sum, and that ageing,
 * statements and their mails keep to their days. Each test starts with a new shop, a book and one
 * client. The branch manager writes documents with `invoice`, `pay` and `credit`, and `act` also
 * voids them; `ageing`, `owedAt` and `statement` read the results back through his rights. `query`
 * goes round those rights to set up or look at what lies beneath.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { addDays, sastDateString } from '../../../src/shared/tradingDay'
import { insert as insertInto, openBook } from '../../schema/openSchema'
import { type Backend, type Client, clientFor, startTestBackend } from '../../testing'
import { newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

let backend: Backend
let shop: Shop
let book: string
let school: string
let manager: Client

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row & object>(text, values)).rows as Row[]
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)
const today = sastDateString()

beforeEach(async () => {
  shop = await openShop(backend)
  const { id: tenant_id, people, branchId } = shop.tenant
  book = await openBook(backend.context.db, tenant_id, branchId)
  // The `&` in the name is there for the mail test, which expects it escaped in the HTML.
  school = await insert('fin_customers', { tenant_id, name: 'School & Co', email: 'office@school.test' })
  manager = await clientFor(backend, people.branch_manager)
})

/**
 * Throws for a failed call as well as for an answer without `ok`, so a step that didn't work ends
 * the test at once, and `rejects.toThrow` can look at the message.
 */
const act = async (body: Record<string, unknown>) => {
  const { data, error } = await manager.functions.invoke('sales-documents', { body })
  if (!data?.ok) throw error ?? new Error(data.error)
}

/**
 * One piece at a VAT rate of 0 makes the total equal to `amount`, which keeps the sums below easy
 * to follow. Without `dueDate` the client's payment terms decide when it is due.
 */
async function invoice(amount: number, invoiceDate: string, dueDate?: string, clientId = school) {
  const invoiceId = randomUUID()
  const line = { description: 'Catering', quantity: 1, unit_price_excl: amount, vat_rate: 0 }
  await act({ action: 'invoice', invoiceId, bookId: book, clientId, invoiceDate, dueDate, lines: [line] })
  return invoiceId
}

/**
 * `parts` says how much goes to which invoice. What is left over stays as the client's credit, and
 * an `amount` of 0 with parts uses up such credit without new money.
 */
const pay = (amount: number, date: string, parts: Record<string, number> = {}, clientId = school) =>
  act({
    action: 'receive_money',
    paymentId: randomUUID(),
    bookId: book,
    clientId,
    amount,
    date,
    method: 'eft',
    allocations: Object.entries(parts).map(([invoiceId, part]) => ({ invoiceId, amount: part })),
  })

/**
 * The note and its line are stored first and posted last, since posting works from what is stored.
 * `throwOnError` makes each refusal reject, which the till test relies on.
 */
async function credit(amount: number, credit_date: string, original_invoice_id?: string) {
  const id = randomUUID()
  const note = { id, book_id: book, customer_id: school, credit_date, original_invoice_id }
  await manager.from('credit_notes').insert(note).throwOnError()
  await manager
    .from('credit_note_items')
    .insert({ credit_note_id: id, unit_price: amount, vat_rate: 0, vat_amount: 0, line_total_excl: amount })
    .throwOnError()
  await manager.rpc('fn_post_credit_note', { p_credit_note_id: id }).throwOnError()
  return id
}

type AgedRow = { customer_id: string; bucket: string; balance: number }

async function ageing(asOf = today): Promise<AgedRow[]> {
  const { data } = await manager
    .rpc('get_ar_aging', { p_tenant_id: shop.tenant.id, p_as_of: asOf })
    .throwOnError()
  return data as AgedRow[]
}
/**
 * A client can have several rows, and credit counts below zero, so the rows are added up. One
 * without rows owes 0.
 */
const owedAt = async (asOf: string, client = school) =>
  (await ageing(asOf)).reduce((sum, row) => sum + (row.customer_id === client ? row.balance : 0), 0)

async function statement(asOf = today) {
  const { data: id } = await manager
    .rpc('fn_generate_customer_statement', {
      p_tenant_id: shop.tenant.id,
      p_debtor_id: school,
      p_as_of: asOf,
    })
    .throwOnError()
  const { data } = await manager.from('client_statements').select().eq('id', id!).single().throwOnError()
  return data
}

it('says the same of what a client owes in his ageing, on his statement, in the ledger and in the figures', async () => {
  const [march, april] = ['2026-03-10', '2026-04-02']
  await pay(1000, march)
  const invoiceId = await invoice(800, april)
  // Brings no money: it sets 800 of the 1000 paid in March against the invoice. The balance in
  // April is 800 - 1000 = -200 with or without it.
  await pay(0, april, { [invoiceId]: 800 })
  expect([await owedAt('2026-03-31'), await owedAt('2026-04-30')]).toEqual([-1000, -200])

  // Voided later: what was owed then stays what it was.
  const wrong = await invoice(500, april)
  await act({ action: 'void', document: 'invoice', id: wrong, reason: 'Wrong client' })
  const old = await invoice(300, april, '2026-04-30')
  await credit(50, '2026-05-05', old)
  const undone = await credit(20, '2026-05-06')
  await act({ action: 'void', document: 'credit_note', id: undone, reason: 'Mistake' })
  await credit(10, today)
  await pay(40, today, { [old]: 40 })
  await invoice(70, today, addDays(today, 40))
  await invoice(5, addDays(today, 3))
  // April: -200 + 500 + 300 = 600, with the wrong invoice still in it because it was voided only
  // today. May takes off 50 and 20 and gives 530, although the 20 is voided by now. This needs
  // today to lie after these months, or today's documents would count in them.
  expect([await owedAt('2026-04-30'), await owedAt('2026-05-31')]).toEqual([600, 530])

  const owed = (
    await query<{ owed: number }>('select internal.client_outstanding($1)::float as owed', school)
  )[0]!.owed
  // Without the two voided documents: invoices of 800 + 300 + 70 + 5, less 1040 paid and 60
  // credited, leave 75. The 5 is in it although its invoice is dated three days ahead.
  expect(owed).toBe(75)
  expect(await owedAt(today)).toBe(owed)
  expect(await statement()).toMatchObject({ closing_balance: owed })
  for (const day of ['2026-03-31', '2026-04-30', '2026-05-31'])
    expect((await statement(day)).closing_balance, day).toBe(await owedAt(day))
  const { data: totals } = await manager.rpc('debtor_totals', { p_book_id: book }).throwOnError()
  expect(totals).toEqual({ outstanding: owed, overdue: 1, clients: 1 })
  // Adds up the whole account without asking for the client, which works because the book is new
  // and `school` is the only one in it who owes anything.
  const ledger = await query<{ balance: number }>(
    `select sum(debit - credit)::float as balance from journal_lines join accounts on accounts.id = account_id
     where accounts.book_id = $1 and account_code = '1300'`,
    book,
  )
  expect(ledger[0]!.balance).toBe(owed)
})

it('counts what a client took on account at a till, until he brings it back', async () => {
  await query('update branches set book_id = $2 where id = $1', shop.tenant.branchId, book)
  await query('update fin_customers set credit_limit = 1000 where id = $1', school)
  const sale = newSale(shop, { payment_method: 'account', patron_id: school, total_amount: 600 } as never)
  const goods = { id: randomUUID(), product_id: shop.cola, quantity: 1, unit_price: 600, subtotal: 600 }
  const payment = { id: randomUUID(), payment_method: 'account', amount: 600 }
  Object.assign(sale, { sale_items: [goods], order_items: [], pos_payments: [payment] })
  // The charge arrives before the sale and names it by `client_sale_id`. The debt has to show at
  // once, and still be 600 and not 1200 when the sale itself is synced.
  await shop.ask('charge_patron_account', {
    accountId: `fc:${school}`,
    amount: 600,
    clientChargeId: `chg_${sale.client_sale_id}`,
    saleClientId: sale.client_sale_id,
  })
  expect(await owedAt(today)).toBe(600)
  await shop.ask('sync_sale', { item: sale })
  expect([await owedAt(today), (await statement()).closing_balance]).toEqual([600, 600])
  const [taken] = await query<{ id: string }>('select id from sales_invoices where customer_id = $1', school)
  // An invoice that came from a till can't be credited by hand; the error points to the sale.
  await expect(credit(10, today, taken!.id)).rejects.toThrow('refund the sale there')
  // The test changes nothing but this row. The posted credit note found below follows from it and
  // takes 600 off the 600 owed.
  await query(`update sales set payment_status = 'voided' where client_sale_id = $1`, sale.client_sale_id)
  expect([await owedAt(today), (await statement()).closing_balance]).toEqual([0, 0])
  const [given] = await query<{ id: string }>(
    `select id from credit_notes where original_invoice_id = $1 and status = 'posted'`,
    taken!.id,
  )
  // Voiding that note by hand would bring the debt back while the sale stays voided, so it is
  // refused too.
  const undo = { action: 'void', document: 'credit_note', id: given!.id, reason: 'Mistake' }
  await expect(act(undo)).rejects.toThrow('correct the sale there')
})

it('counts the age of an invoice from the day on which it is due', async () => {
  // Tries the edges: the due day itself is still 'current', day 30 and day 31 fall into different
  // buckets, and so do 90 and 91. A negative number is a due day still to come.
  const ages: [daysAgo: number, bucket: string][] = [
    [-5, 'current'],
    [0, 'current'],
    [1, 'days30'],
    [30, 'days30'],
    [31, 'days60'],
    [61, 'days90'],
    [90, 'days90'],
    [91, 'days120'],
  ]
  // All are dated 100 days back, so ageing by invoice date would put them into one bucket. The
  // amounts 1 to 8 follow the order of the table, and sorting by balance restores it.
  for (const [place, [daysAgo]] of ages.entries())
    await invoice(place + 1, addDays(today, -100), addDays(today, -daysAgo))
  // With terms of 0 days and no due date given, the invoice is due on its own date. At 31 days it
  // belongs in 'days60', and its amount of 9 sorts it last.
  await query('update fin_customers set payment_terms_days = 0 where id = $1', school)
  await invoice(9, addDays(today, -31))
  const found = (await ageing()).sort((one, other) => one.balance - other.balance)
  expect(found.map(({ bucket }) => bucket)).toEqual([...ages.map(([, bucket]) => bucket), 'days60'])
})

it('mails each client one statement as at a day, and writes anew what nobody has mailed', async () => {
  await invoice(100, '2026-03-10')
  await invoice(200, '2026-04-02')
  const first = await statement('2026-04-30')
  // The statement covers April: the March invoice is its opening 100, and 100 + 200 - 0 = 300.
  expect(first).toMatchObject({
    opening_balance: 100,
    total_invoiced: 200,
    total_paid: 0,
    closing_balance: 300,
  })
  await pay(50, '2026-04-20')
  const second = await statement('2026-04-30')
  // Nobody has mailed the statement yet, so the same row is written anew: 300 - 50 = 250.
  expect(second).toMatchObject({ id: first.id, total_paid: 50, closing_balance: 250 })

  const send = async (more = {}) =>
    (
      await manager.functions.invoke('send-customer-statement', {
        body: { statement_id: second.id, ...more },
      })
    ).data
  expect(await send({ once: true })).toEqual({ ok: true, sent: true })
  // With `once`, a statement that has already gone out is not mailed again, and the answer is
  // still `ok`. The outbox below holds a single mail.
  expect(await send({ once: true })).toEqual({ ok: true, sent: false })
  // Nothing has changed in April since the mail, so asking again gives the mailed statement and no
  // new one.
  expect((await statement('2026-04-30')).id).toBe(second.id)
  const mails = await query<{ subject: string; html: string }>(
    `select subject, html from internal.outbox where recipient = 'office@school.test'`,
  )
  expect(mails).toHaveLength(1)
  expect(mails[0]!.html).toContain('School &amp; Co')
  expect(mails[0]!.html).toContain('R250.00')

  // Something of that month comes in late: he hears of it from whoever wants him to.
  await pay(25, '2026-04-21')
  const late = await statement('2026-04-30')
  // 250 - 25 = 225 no longer matches what was mailed. A new row takes the new sum, unmailed, and
  // the old one stays as the client received it.
  expect(late).toMatchObject({ closing_balance: 225, emailed_at: null })
  expect(late.id).not.toBe(second.id)
})
