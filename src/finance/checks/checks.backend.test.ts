import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import { openBook } from '../../../backend/schema/openSchema'
import { type Backend, clientFor, startTestBackend } from '../../../backend/testing'
import { backfillInvoiceNumbers, findingsOf, forensicFiguresOf } from './forensicAudit'
import { isHealthy, ledgerAuditOf, postUnposted } from './ledgerAudit'
import { readGlDetail, readTrialBalance } from './ledgerFiles'
import { cashBankingOf, clearingAgesOf, unmatchedBankLinesOf } from './reconciliation'
import { isOut, postMissingSales, tieOutOf } from './tieOut'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Shop
let book: string
let day: string

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows
const one = async <Value>(text: string, ...params: unknown[]) =>
  Object.values((await rows(text, ...params))[0]!)[0] as Value

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  book = await openBook(backend.context.db, shop.tenant.id, shop.tenant.branchId)
  // The shelves were filled before the book was there.
  await rows('delete from branch_stock where branch_id = $1', shop.tenant.branchId)
  await rows('update customers set is_vat_registered = true where id = $1', shop.tenant.id)
  await rows(`update products set vat_type = 'zero_rated' where id = $1`, shop.bread)
  day = await one('select internal.day_of(now())::text')
  core.backendClient = await clientFor(backend, shop.tenant.people.customer_admin)
})

const today = () => ({ from: day, to: day })
const audit = () => ledgerAuditOf(book).queryFn()
const account = (code: string) =>
  one<string>('select id from accounts where book_id = $1 and account_code = $2', book, code)

/** Two colas for R20, with VAT, and a bread for R18, without. */
async function sell(header: Parameters<typeof newSale>[1] = {}) {
  const item = newSale(shop, header)
  item.pos_payments = [{ id: randomUUID(), payment_method: 'cash', amount: 38 }]
  return (await shop.ask('sync_sale', { item })).saleId as string
}

const post = (lines: [code: string, amount: number][], entry: Record<string, unknown> = {}) =>
  one<string>(
    'select internal.write_journal($1, $2, $3)',
    book,
    JSON.stringify({ entry_date: day, ...entry }),
    JSON.stringify(lines.map(([account, amount]) => ({ account, amount }))),
  )

describe('the ledger audit', () => {
  it('names each account that is out of step, and what the books could not take until they can', async () => {
    expect(isHealthy(await audit())).toBe(true)

    await rows('delete from tax_codes where book_id = $1', book)
    await rows(`update accounts set account_code = '4199' where id = $1`, await account('4100'))
    await sell()
    await rows(`update accounts set balance = 7 where id = $1`, await account('6200'))
    await post([
      ['1300', 50],
      ['3100', -50],
    ])
    const found = await audit()
    expect(isHealthy(found)).toBe(false)
    expect(found.unpostedSources).toMatchObject([
      { source_module: 'pos_sale', reason: 'The book has no account 4100' },
    ])
    expect(found.equations.filter(({ is_equal }) => !is_equal)).toMatchObject([
      { key: 'balances' },
      { key: 'balance', name: '6200 Rent', ledger: 7, source: 0 },
      { key: 'debtors', ledger: 50, source: 0 },
    ])

    expect(await postUnposted(book, 1)).toEqual({ posted: 0, failed: 1 })
    await rows(`update accounts set account_code = '4100' where book_id = $1 and account_code = '4199'`, book)
    expect(await postUnposted(book, 1)).toEqual({ posted: 1, failed: 0 })
    expect((await audit()).unposted).toBe(0)
  })

  it('tries payments and pay-outs again by what they were written with', async () => {
    const supplier = await one(
      'insert into fin_suppliers (tenant_id, name) values ($1, $2) returning id',
      shop.tenant.id,
      'Mill',
    )
    await rows(`update accounts set account_code = '2199' where book_id = $1 and account_code = '2100'`, book)
    await rows(
      'insert into creditor_payments (book_id, supplier_id, amount) values ($1, $2, 80)',
      book,
      supplier,
    )
    expect((await audit()).unpostedSources).toMatchObject([{ source_module: 'sales' }])
    await rows(`update accounts set account_code = '2100' where book_id = $1 and account_code = '2199'`, book)
    expect(await postUnposted(book, 1)).toEqual({ posted: 1, failed: 0 })
    expect(await one('select balance from accounts where id = $1', await account('2100'))).toBe(-80)
  })
})

it('writes files that add up, with closed accounts and quotes', async () => {
  await post(
    [
      ['6200', 100.5],
      ['1100', -100.5],
    ],
    { description: 'Rent, "May"' },
  )
  await rows(`update accounts set is_active = false where book_id = $1 and account_code = '6200'`, book)
  const balance = await readTrialBalance(book)
  expect(balance.split('\n')).toEqual(
    expect.arrayContaining([
      'Account Code,Account Name,Type,Debit,Credit',
      '1100,"Bank",asset,0.00,100.50',
      '6200,"Rent",expense,100.50,0.00',
    ]),
  )
  expect(balance.split('\n').at(-1)).toBe(',TOTAL,,100.50,100.50')
  const [, ...detail] = (await (await readGlDetail(book, [day.slice(0, 7)])).text()).split('\n')
  expect(detail).toEqual([
    `${day},JE-000001,,"Rent, ""May""",6200,"Rent",100.50,0.00,""`,
    `${day},JE-000001,,"Rent, ""May""",1100,"Bank",0.00,100.50,""`,
  ])
})

describe('tills against the books', () => {
  it('tie by the day of the sale, also where its month was closed, and what is missing is posted', async () => {
    const before = await one<string>('select ($1::date - 40)::text', day)
    await rows(
      `insert into fiscal_periods (book_id, name, start_date, end_date, is_closed) values ($1, 'Old', $2::date - 5, $2::date + 5, true)`,
      book,
      before,
    )
    await sell({ effective_trading_date: before, is_historical_capture: true })
    const missing = await sell()
    await rows(`select internal.reverse_journals('pos_sale', $1, null)`, missing)
    const period = { from: before, to: day }
    const tie = async () => (await tieOutOf(book, period).queryFn()).days
    expect(await tie()).toMatchObject([
      { trading_date: before, pos_total: 35.39, gl_revenue: 35.39, stores: null },
      { trading_date: day, pos_total: 35.39, gl_revenue: 0, variance: 35.39, stores: expect.any(String) },
    ])
    expect(await postMissingSales(book, [day], () => {})).toEqual({ posted: 1, failed: 0 })
    expect((await tie()).filter(isOut)).toEqual([])
    expect(
      await rows(
        `select customer_id from finance_events where action_type = 'finance.backfill.run' and customer_id = $1`,
        shop.tenant.id,
      ),
    ).toHaveLength(1)
  })

  it('show what each sale lacks, and number it once', async () => {
    await sell()
    const number = () =>
      rows<{ invoice_number: string }>(
        'select invoice_number from sales where branch_id = $1 order by created_at',
        shop.tenant.branchId,
      )
    const [onPaper] = await number()
    await sell()
    await rows(
      'update sales set invoice_number = null where branch_id = $1 and invoice_number <> $2',
      shop.tenant.branchId,
      onPaper!.invoice_number,
    )
    const scope = { bookId: book, ...today() }
    const grades = async () =>
      findingsOf(await forensicFiguresOf(scope).queryFn())
        .filter(({ severity }) => severity !== 'pass')
        .map(({ id, severity }) => `${id} ${severity}`)
    expect(await grades()).toEqual(['vat-returns warn', 'invoice-numbers warn'])
    expect(await backfillInvoiceNumbers(scope)).toBe(1)
    expect((await number())[0]).toEqual(onPaper)
    expect(new Set((await number()).map(({ invoice_number }) => invoice_number)).size).toBe(2)
    await rows(
      'update sales set tax_amount = 4.96, subtotal = 33.04 where branch_id = $1',
      shop.tenant.branchId,
    )
    expect(await grades()).toEqual(['vat-formula warn', 'vat-returns warn'])
  })
})

describe('the bank', () => {
  it('shows only what has no match, on either side', async () => {
    const bank = await account('1100')
    const bankAccount = await one(
      `insert into bank_accounts (book_id, name, linked_gl_account_id) values ($1, 'Bank', $2) returning id`,
      book,
      bank,
    )
    const line = (amount: number) =>
      one<string>(
        'insert into bank_transactions (bank_account_id, transaction_date, amount) values ($1, $2, $3) returning id',
        bankAccount,
        day,
        amount,
      )
    const [matched] = [await line(500), await line(-20)]
    const entry = await post([
      ['1100', 500],
      ['1010', -500],
    ])
    await rows('update bank_transactions set is_reconciled = true where id = $1', matched)
    await rows(
      'update journal_lines set bank_transaction_id = $1 where journal_entry_id = $2 and account_id = $3',
      matched,
      entry,
      bank,
    )
    const wrong = await post([
      ['1100', 9],
      ['1010', -9],
    ])
    await rows(
      'select internal.reverse_entry(journal_entries, null) from journal_entries where id = $1',
      wrong,
    )
    await post([
      ['1100', 70],
      ['1010', -70],
    ])
    const { lines } = await unmatchedBankLinesOf(book, today()).queryFn()
    expect(lines.map(({ amount, entry_id }) => [amount, entry_id !== null]).sort()).toEqual([
      [-20, false],
      [70, true],
    ])
  })

  it('ages what is still open, the oldest being settled first', async () => {
    const on = (days: number) => ({
      entry_date: new Date(Date.parse(day) - days * 86_400_000).toISOString().slice(0, 10),
    })
    await post(
      [
        ['1110', 100],
        ['4100', -100],
      ],
      on(9),
    )
    await post(
      [
        ['1110', 60],
        ['4100', -60],
      ],
      on(5),
    )
    await post(
      [
        ['1110', 40],
        ['4100', -40],
      ],
      on(2),
    )
    const ages = () => clearingAgesOf(book).queryFn()
    expect(await ages()).toMatchObject([{ code: '1110', balance: 200, oldest_days: 9, entries: 3 }])
    await post(
      [
        ['1100', 100],
        ['1110', -100],
      ],
      on(1),
    )
    expect(await ages()).toMatchObject([{ balance: 100, oldest_days: 5, entries: 2 }])
    await post(
      [
        ['1100', 60],
        ['1110', -60],
      ],
      on(1),
    )
    expect(await ages()).toMatchObject([{ balance: 40, oldest_days: 2, entries: 1 }])
    await post([
      ['1100', 40],
      ['1110', -40],
    ])
    expect(await ages()).toEqual([])
  })

  it('gets what a day end has counted, whatever was short or done again', async () => {
    const branch = shop.tenant.branchId
    const closure = await one<string>(
      `insert into day_end_closures (branch_id, trading_date, cash_expected, cash_counted, opening_float, status)
       values ($1, $2, 1520, 1500, 500, 'closed') returning id`,
      branch,
      day,
    )
    const bank = () =>
      rows('select internal.bank_day_end(closure) from day_end_closures as closure where id = $1', closure)
    const tie = async () =>
      (await cashBankingOf(book, today()).queryFn()).map(({ counted, banked }) => [counted, banked])
    expect(await tie()).toEqual([[1000, 0]])
    await bank()
    await rows(`select internal.reverse_journals('cash_banking', $1, null)`, `DAYEND-${branch}-${day}`)
    await rows('update day_end_closures set cash_counted = 1400 where id = $1', closure)
    await bank()
    expect(await tie()).toEqual([[900, 900]])
  })
})
