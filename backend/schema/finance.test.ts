/*
 * Checks the rules that the database keeps for the books of a company: journals and their
 * balances, closed periods, VAT returns, bank statements, petty cash, supplier payments and serial
 * units. Each test gets a new company and book in one shared database. An entry is made first and
 * its lines follow in a single statement, and it is the lines that move the balances of a posted
 * entry. Most checks write straight to the tables, so the rules must hold for whoever writes.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import type { Database } from '../db/database'
import { insert, openBook, openSchema, value } from './openSchema'

let db: Database
let tenant: string
let book: string

beforeAll(async () => {
  db = await openSchema()
})
afterAll(() => db.close())
beforeEach(async () => {
  tenant = await insert(db, 'customers', { name: 'Karoo Coffee' })
  book = await openBook(db, tenant)
})

/**
 * The default book is read at each call, so it is the one of the running test; a second book can
 * be named to borrow a foreign account.
 */
const account = (code: string, inBook = book) =>
  value(db, 'select id from accounts where book_id = $1 and account_code = $2', inBook, code)
const balance = (code: string) =>
  value(db, 'select balance from accounts where book_id = $1 and account_code = $2', book, code)

/**
 * Counts as posted unless the caller says otherwise, so its lines move balances as soon as they
 * are added.
 */
const newEntry = (columns: Record<string, unknown> = {}) =>
  insert(db, 'journal_entries', { book_id: book, entry_date: '2026-05-01', ...columns })

/**
 * Turns three parallel arrays into rows of one insert. A posted entry is checked as a whole, so
 * lines sent one at a time would be refused: the first alone does not balance.
 */
async function addLines(entry: string, lines: [accountId: unknown, debit: number, credit: number][]) {
  await db.query(
    `insert into journal_lines (journal_entry_id, account_id, debit, credit)
     select $1, * from unnest($2::uuid[], $3::numeric[], $4::numeric[])`,
    [entry, lines.map((line) => line[0]), lines.map((line) => line[1]), lines.map((line) => line[2])],
  )
}

describe('journals', () => {
  it('moves the balances once, however often a caller applies the entry', async () => {
    const entry = await newEntry()
    await addLines(entry, [
      [await account('1010'), 115, 0],
      [await account('4100'), 0, 100],
      [await account('2200'), 0, 15],
    ])
    // The insert has moved the balances already, so this call must add nothing. Sales of 100 on
    // the credit side read as plus 100, because a balance is given in the direction natural to its
    // account.
    await db.query('select internal.apply_journal_entry_balances($1)', [entry])
    expect([await balance('1010'), await balance('4100'), await balance('2200')]).toEqual([115, 100, 15])
  })

  it('refuses lines as a whole, so that no half of a posting reaches the ledger', async () => {
    const cash = await account('1010')
    const foreign = await account('4100', await openBook(db, tenant))
    const sales = await account('4100')
    // Two ways to be wrong: a credit that falls 0.02 short, and one that balances but lies on an
    // account of another book. The code expected is that of a check violation.
    for (const [second, credit] of [
      [sales, 99.98],
      [foreign, 100],
    ] as const) {
      const entry = await newEntry()
      const lines = addLines(entry, [
        [cash, 100, 0],
        [second, 0, credit],
      ])
      await expect(lines).rejects.toMatchObject({ code: '23514' })
      // The cash line is valid by itself, yet it must not stay behind without its partner.
      expect(await value(db, 'select count(*) from journal_lines where journal_entry_id = $1', entry)).toBe(0)
    }
    expect(await balance('1010')).toBe(0)
  })

  it('takes no second set of lines for a posted entry', async () => {
    const entry = await newEntry()
    // A function and not a promise, so that the same lines can be sent twice.
    const lines = async () =>
      addLines(entry, [
        [await account('1010'), 10, 0],
        [await account('4100'), 0, 10],
      ])
    await lines()
    await expect(lines()).rejects.toThrow('is posted already')
    expect(await balance('1010')).toBe(10)
  })

  it('posts a source once under the name that writers look for, and recurring journals every time', async () => {
    const source = { source_module: 'cash_banking', source_id: 'DAYEND-1' }
    await newEntry(source)
    // The name of the constraint is checked as well as the code, because callers tell this case
    // from other duplicates by it.
    await expect(newEntry(source)).rejects.toMatchObject({
      code: '23505',
      constraint: 'journal_entries_source_unique_posted',
    })
    // A draft may repeat the source, as just posted entries have to be unique.
    await newEntry({ ...source, is_posted: false })
    await newEntry({ source_module: 'recurring', source_id: 'rent' })
    await newEntry({ source_module: 'recurring', source_id: 'rent' })
    // The draft takes a number too, while the refused entry leaves no gap: four entries, four
    // numbers in a row.
    const numbers = await db.query('select entry_number from journal_entries where book_id = $1 order by 1', [
      book,
    ])
    expect(numbers.rows.map((row) => row.entry_number)).toEqual([
      'JE-000001',
      'JE-000002',
      'JE-000003',
      'JE-000004',
    ])
  })

  describe('days that are shut', () => {
    // Amounts carry a sign: plus is a debit, minus a credit, and together they must come to zero.
    // The tax code sits on the sales line, which decides whether a VAT return is concerned.
    const post = (entry: object, tax_code: string | null = null) =>
      value(db, 'select internal.write_journal($1, $2, $3)', book, entry, [
        { account: '1010', amount: 10 },
        { account: '4100', amount: -10, tax_code },
      ])
    // Read as text, so that no time zone can shift the day.
    const dayOf = async (entry: unknown) =>
      value(db, 'select entry_date::text from journal_entries where id = $1', entry)
    const year = { name: 'FY2025/2026', start_date: '2025-03-01', end_date: '2026-02-28' }
    // Takes the route for journals written by hand, which refuses a closed day, where the internal
    // one above moves the entry to a later day.
    const byHand = (entry_date: string) =>
      value(db, 'select post_journal($1, $2, $3)', book, { id: randomUUID(), entry_date }, [
        { account: '1010', amount: 10 },
        { account: '4100', amount: -10 },
      ])

    it('takes nothing into a closed period, and books what comes late on the first open day', async () => {
      const period = await insert(db, 'fiscal_periods', { book_id: book, ...year })
      // The entry is made while the period is open and gets its lines after the closing, so a
      // check of new entries alone would let it through.
      const drafted = await newEntry({ entry_date: '2026-02-28' })
      await db.query('update fiscal_periods set is_closed = true where id = $1', [period])
      const lines = async () =>
        addLines(drafted, [
          [await account('1010'), 10, 0],
          [await account('4100'), 0, 10],
        ])
      await expect(lines()).rejects.toThrow('FY2025/2026 is closed')
      await expect(byHand('2026-02-28')).rejects.toThrow('FY2025/2026 is closed')
      // The period ends on 28 February, so the first open day is 1 March.
      expect(await dayOf(await post({ entry_date: '2026-02-28' }))).toBe('2026-03-01')
      // Cutting the closed period short would open February again by a side door, so its dates are
      // fixed until it is reopened.
      await expect(
        db.query(`update fiscal_periods set end_date = '2026-01-31' where id = $1`, [period]),
      ).rejects.toThrow('reopen it')
      await db.query('update fiscal_periods set is_closed = false where id = $1', [period])
      expect(await dayOf(await byHand('2026-02-28'))).toBe('2026-02-28')
    })

    it('keeps what belongs into a VAT return out of one that was handed in', async () => {
      const vat = { book_id: book, period_start: '2026-03-01', period_end: '2026-04-30' }
      await insert(db, 'vat_returns', { ...vat, status: 'finalised' })
      // The return covers 30 April. A line with a tax code moves to 1 May, the day after it ends,
      // while the same entry without a code keeps its date.
      expect(await dayOf(await post({ entry_date: '2026-04-30' }, 'STD'))).toBe('2026-05-01')
      expect(await dayOf(await post({ entry_date: '2026-04-30' }))).toBe('2026-04-30')
    })
  })

  it('reverses an entry once, and opens again what it was matched with', async () => {
    const entry = await newEntry({ source_module: 'manual' })
    await addLines(entry, [
      [await account('1100'), 10, 0],
      [await account('4100'), 0, 10],
    ])
    const bank_account_id = await insert(db, 'bank_accounts', { book_id: book, name: 'Cheque' })
    const onStatement = await insert(db, 'bank_transactions', {
      bank_account_id,
      amount: 10,
      is_reconciled: true,
    })
    // Ties the debit line to the statement, so that the reversal has a match to undo.
    await db.query('update journal_lines set bank_transaction_id = $1 where debit = 10', [onStatement])
    const reverse = (reason: string, id: unknown = entry) =>
      value(db, 'select reverse_journal($1, $2)', id, reason)
    await expect(reverse(' ')).rejects.toThrow('Say why')
    const reversal = await reverse('twice')
    // Asking twice gives the same reversal back and makes no second one, which would post the
    // entry anew.
    expect(await reverse('twice')).toBe(reversal)
    await expect(reverse('again', reversal)).rejects.toThrow('is a reversal itself')
    expect([await balance('1100'), await balance('4100')]).toEqual([0, 0])
    expect(await value(db, 'select is_reconciled from bank_transactions where id = $1', onStatement)).toBe(
      false,
    )
    // An entry that comes from a sale is not reversed here, or the sale and the ledger would
    // disagree.
    const ofSale = await newEntry({ source_module: 'pos_sale', source_id: 'a sale' })
    await expect(reverse('wrong', ofSale)).rejects.toThrow('correct it there')
  })

  it('keeps an account that has entries what it is', async () => {
    const entry = await newEntry()
    const [cash, sales] = [await account('1010'), await account('4100')]
    await addLines(entry, [
      [cash, 10, 0],
      [sales, 0, 10],
    ])
    // The assignments are pasted into the statement, so a caller can change whichever column he
    // likes.
    const change = (set: string, id = sales) => db.query(`update accounts set ${set} where id = $1`, [id])
    for (const set of [`account_type = 'asset'`, `sub_type = 'header'`, `account_code = '4199'`]) {
      await expect(change(set)).rejects.toThrow('Account 4100 has entries')
    }
    // The name is free to change, and so is the code of an account that has no entries yet.
    await change(`name = 'Turnover'`)
    await change(`account_code = '6201'`, await account('6200'))
    // These lines balance, so the refusal can come just from 1000 being a heading, which takes no
    // postings.
    const heading = [
      [await account('1000'), 5, 0],
      [sales, 0, 5],
    ] as Parameters<typeof addLines>[1]
    await expect(addLines(await newEntry(), heading)).rejects.toThrow('heading')
  })

  it('tells an account between two days, with its balance after each line', async () => {
    for (const [entry_date, amount] of [
      ['2026-04-30', 100],
      ['2026-05-01', 20],
      ['2026-05-02', -5],
    ] as const) {
      await value(db, 'select internal.write_journal($1, $2, $3)', book, { entry_date }, [
        { account: '1010', amount },
        { account: '4100', amount: -amount },
      ])
    }
    // The day before gives the opening 100. The first of May adds 20 and makes 120, the second
    // takes 5 and makes 115. Lines come newest first, so 115 stands before 120.
    const statement = await value(db, 'select account_statement($1, $2)', await account('4100'), '2026-05-01')
    expect(statement).toMatchObject({ opening: 100, debit: 5, credit: 20, closing: 115, count: 2 })
    expect(statement).toMatchObject({ lines: [{ balance: 115 }, { balance: 120 }] })
  })

  it('counts a draft from the moment it is posted, and rebuilds balances from posted lines alone', async () => {
    const draft = await newEntry({ is_posted: false })
    await addLines(draft, [
      [await account('6200'), 500, 0],
      [await account('1100'), 0, 500],
    ])
    expect(await balance('6200')).toBe(0)
    // Posting happens by the flag alone: the lines were there before and count from now on.
    await db.query('update journal_entries set is_posted = true where id = $1', [draft])
    expect([await balance('6200'), await balance('1100')]).toEqual([500, -500])

    // Every balance is spoilt on purpose, also that of 1010, which has no lines and must come back
    // as 0.
    await db.query('update accounts set balance = 7 where book_id = $1', [book])
    await db.query('select rebuild_account_balances($1)', [book])
    expect([await balance('6200'), await balance('1100'), await balance('1010')]).toEqual([500, -500, 0])
  })

  it('gives a new book one chart, however often it is seeded', async () => {
    await db.query('select seed_default_coa($1)', [book])
    // Opening the book has given it a chart already, so this is a second seeding. No code may
    // occur twice, hence no row and an undefined value.
    const doubled =
      'select count(*) from accounts where book_id = $1 group by account_code having count(*) > 1'
    expect(await value(db, doubled, book)).toBeUndefined()
    const inputVat = `select account_code from accounts
      where book_id = $1 and is_vat_account and account_type = 'asset'`
    expect((await db.query(inputVat, [book])).rows).toEqual([{ account_code: '1400' }])
    // A header without children would show R0.00 for ever.
    const orphans = `select account_code from accounts as header where book_id = $1 and sub_type = 'header'
      and not exists (select from accounts where parent_id = header.id)`
    expect((await db.query(orphans, [book])).rows).toEqual([])
  })
})

it('matches a bank statement by priority and moves the account by its sum', async () => {
  const bank = await insert(db, 'bank_accounts', { book_id: book, name: 'Cheque account' })
  // A lower priority number wins, and the case of the letters does not matter.
  const rule = async (match_type: string, match_value: string, code: string, priority: number) =>
    insert(db, 'bank_rules', {
      book_id: book,
      name: match_value,
      match_type,
      match_value,
      priority,
      gl_account_id: await account(code),
    })
  await rule('contains', 'ESK', '6800', 100)
  await rule('contains', 'eskom', '6300', 10)
  // "Current rental" contains this text but does not start with it, so that line stays without a
  // suggestion.
  await rule('starts_with', 'rent', '6200', 1)
  // Wildcards of a pattern are plain text in a rule.
  await rule('contains', '%', '5300', 1)
  await db.query(
    `insert into bank_transactions (bank_account_id, description, amount)
     values ($1, 'Payment Eskom 123', -250.5), ($1, 'Current rental', 1000), ($1, 'Fee 2%', -20)`,
    [bank],
  )
  const suggested = await db.query(
    `select account_code from bank_transactions left join accounts on accounts.id = suggested_gl_account_id
     where bank_account_id = $1 order by amount`,
    [bank],
  )
  // Sorted by amount: -250.5, -20, 1000. Eskom fits the rules with 100 and 10 and takes the
  // latter. Had "%" worked as a wildcard, its priority of 1 would have won that line too.
  expect(suggested.rows.map((row) => row.account_code)).toEqual(['6300', '5300', null])
  // -250.5 + 1000 - 20 = 729.5, so lines without a suggestion count as well.
  expect(await value(db, 'select current_balance from bank_accounts where id = $1', bank)).toBe(729.5)
})

it('takes expenses out of the petty cash and puts replenishments back', async () => {
  const float = { book_id: book, name: 'Till float', float_amount: 500, current_balance: 500 }
  const petty_cash_account_id = await insert(db, 'petty_cash_accounts', float)
  const move = (transaction_type: string, amount: number) =>
    insert(db, 'petty_cash_transactions', { petty_cash_account_id, transaction_type, amount })
  await move('expense', 450)
  await move('replenishment', 200)
  // 500 - 450 + 200 = 250. The query needs no filter as long as no other test here makes a petty
  // cash account.
  expect(await value(db, 'select current_balance from petty_cash_accounts')).toBe(250)
})

describe('sales documents', () => {
  it('gives a client that names only its book the tenant, under both names', async () => {
    const client = await insert(db, 'fin_customers', { book_id: book, name: 'Nomsa Dlamini' })
    const columns = 'select tenant_id, customer_id from fin_customers where id = $1'
    expect((await db.query(columns, [client])).rows).toEqual([{ tenant_id: tenant, customer_id: tenant }])
  })

  it('pays the oldest invoices of a supplier first', async () => {
    const supplier_id = await insert(db, 'fin_suppliers', {
      name: 'Cape Beans',
      tenant_id: tenant,
      book_id: book,
    })
    const invoice = (invoice_date: string, total_cost: number) =>
      insert(db, 'purchase_invoices', { book_id: book, supplier_id, invoice_date, total_cost })
    // Entered out of order, so that paying in the order of entry would show. Of the 250, January
    // takes its 100, March gets the other 150 of its 300 and May nothing.
    await invoice('2026-03-01', 300)
    await invoice('2026-01-01', 100)
    await invoice('2026-05-01', 50)
    await insert(db, 'creditor_payments', { book_id: book, supplier_id, amount: 250 })
    const paid = 'select amount_paid from purchase_invoices where supplier_id = $1 order by invoice_date'
    expect((await db.query(paid, [supplier_id])).rows.map((row) => row.amount_paid)).toEqual([100, 150, 0])
  })

  describe('serial units', () => {
    let unit: string
    let order: string
    let orderLine: string

    // Claims the one serial unit of the test for a line of some document; the tests differ in
    // which document asks for it, and when.
    const pick = (doc_type: string, doc_id: string, doc_line_id: string) =>
      insert(db, 'document_line_units', { tenant_id: tenant, doc_type, doc_id, doc_line_id, unit_id: unit })
    // Returns the document and its line as a fixed pair, which can be spread into the last two
    // arguments of "pick".
    const newOrder = async () => {
      const sales_order_id = await insert(db, 'sales_orders', { tenant_id: tenant })
      return [
        sales_order_id,
        await insert(db, 'sales_order_lines', { tenant_id: tenant, sales_order_id }),
      ] as const
    }
    // The line of the order ties the invoice to that order; null stands for an invoice without
    // one.
    const newInvoice = async (sales_order_line_id: string | null) => {
      const invoice_id = await insert(db, 'sales_invoices', { book_id: book })
      const line = { tenant_id: tenant, invoice_id, sales_order_line_id }
      return [invoice_id, await insert(db, 'sales_invoice_lines', line)] as const
    }

    // Runs after the outer setup, whose company it needs. Every test below therefore starts with
    // the unit held by an open order.
    beforeEach(async () => {
      const branch_id = await insert(db, 'branches', { customer_id: tenant, name: 'Main Road', code: 'MR' })
      const product_id = await insert(db, 'products', { customer_id: tenant, name: 'Grinder', sku: 'GR' })
      unit = await insert(db, 'stock_units', {
        tenant_id: tenant,
        branch_id,
        product_id,
        serial_number: 'G-1',
      })
      ;[order, orderLine] = await newOrder()
      await pick('sales_order', order, orderLine)
    })

    it('refuses a unit of an open order to any document but the invoice of that order', async () => {
      // Another order and an invoice without an order are both refused as duplicates. The invoice
      // whose line names the line of the order may take the unit, as it completes the same sale.
      await expect(pick('sales_order', ...(await newOrder()))).rejects.toMatchObject({ code: '23505' })
      await expect(pick('invoice', ...(await newInvoice(null)))).rejects.toMatchObject({ code: '23505' })
      await pick('invoice', ...(await newInvoice(orderLine)))
    })

    it('sells a returned unit again once its first order is settled', async () => {
      // The claim of the first order is not removed here; its status alone stops it from holding
      // the unit.
      await db.query(`update sales_orders set status = 'invoiced' where id = $1`, [order])
      await pick('sales_order', ...(await newOrder()))
    })

    it('frees the units of a deleted draft', async () => {
      // Deleting the order must release its claim too, or the unit could never be sold again.
      await db.query('delete from sales_orders where id = $1', [order])
      await pick('sales_order', ...(await newOrder()))
    })
  })
})

it('deletes a company with its ledger and its debtors', async () => {
  await addLines(await newEntry(), [
    [await account('1010'), 10, 0],
    [await account('4100'), 0, 10],
  ])
  // The invoice hangs on the client and the book, and both hang on the company. Deleting the
  // client alone breaks a foreign key, but deleting the company has to take all of them along,
  // posted lines included.
  const client = await insert(db, 'fin_customers', { tenant_id: tenant, name: 'Nomsa Dlamini' })
  await insert(db, 'sales_invoices', { book_id: book, customer_id: client })
  // A client alone stays: his invoice would lose its debtor.
  await expect(db.query('delete from fin_customers where id = $1', [client])).rejects.toMatchObject({
    code: '23503',
  })
  await db.query('delete from customers where id = $1', [tenant])
  expect(await value(db, 'select count(*) from accounts where book_id = $1', book)).toBe(0)
})
