import 'fake-indexeddb/auto'
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { newSale, openShop, type Shop } from '../../../backend/functions/sync-terminal-data/fixtures'
import { openBook } from '../../../backend/schema/openSchema'
import { type Backend, clientFor, startTestBackend } from '../../../backend/testing'
import { readBalanceHealth } from './balanceHealth'
import {
  addMissingPayments,
  amendDayEnd,
  correctPayments,
  fixLines,
  postMissing,
  previewLineFix,
  readBalanceIssues,
  reconcileDailyBalance,
  reconcileDailyBalanceRange,
} from './balances'
import { readSalesWithoutLines, reattachLines, reclassifyAsHdc } from './saleLines'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Shop
let day: string
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeEach(async () => {
  shop = await openShop(backend)
  await openBook(backend.context.db, shop.tenant.id, shop.tenant.branchId)
  core.backendClient = await clientFor(backend, shop.tenant.people.branch_manager)
  const [today] = await rows<{ day: string }>('select internal.day_of(now())::text as day')
  day = today!.day
})

/** R38 in cash: two colas for R20 and a bread for R18. */
async function sell(header: Parameters<typeof newSale>[1] = {}) {
  const item = newSale(shop, header)
  item.pos_payments = [{ id: randomUUID(), payment_method: 'cash', amount: item.sale.total_amount ?? 38 }]
  const { saleId } = await shop.ask('sync_sale', { item })
  return { saleId: saleId as string, item }
}

const today = async () => (await reconcileDailyBalance(shop.tenant.branchId, day))!
const balance = (code: string) =>
  rows<{ balance: number }>(
    `select balance from accounts join branches using (book_id) where branches.id = $1 and account_code = $2`,
    shop.tenant.branchId,
    code,
  ).then(([account]) => account!.balance)
const repairs = () =>
  rows(
    `select action_type, user_id from audit_logs where branch_id = $1 and (action_type like 'balance%' or action_type like 'sale_%')`,
    shop.tenant.branchId,
  )

describe('a day', () => {
  it('balances with discounts and tips, for managers and bookkeepers alone', async () => {
    await sell({ total_amount: 30, discount_amount: 8 })
    await sell({ tip_amount: 5 })
    expect(await reconcileDailyBalanceRange(shop.tenant.branchId)).toEqual([
      expect.objectContaining({
        trading_date: day,
        sales_total: 68,
        sales_count: 2,
        items_total: 68,
        payments_total: 68,
        overall_ok: true,
      }),
    ])
    const { id } = shop.tenant.people.cashier
    core.backendClient = await clientFor(backend, { id })
    await expect(today()).rejects.toThrow('permission denied')
    // A tile that can't be sure must not say that all is well.
    await expect(readBalanceHealth({ type: 'customer', tenantId: shop.tenant.id })).rejects.toThrow(
      'permission denied',
    )
    await rows(
      `insert into user_permissions (user_id, customer_id, permission) values ($1, $2, 'manage_finance')`,
      id,
      shop.tenant.id,
    )
    expect(await today()).toMatchObject({ overall_ok: true })
  })

  it.each<[string, (saleId: string) => Promise<unknown>, string, string]>([
    [
      'a payment that is missing',
      (id) => rows('delete from pos_payments where sale_id = $1', id),
      'sales_vs_payments_ok',
      'differs_in_payments',
    ],
    [
      'cash that was sent as a voucher',
      (id) => rows(`update pos_payments set payment_method = 'voucher' where sale_id = $1`, id),
      'sales_vs_payments_ok',
      'differs_in_payments',
    ],
    [
      'lines that were changed',
      (id) => rows('update sale_items set subtotal = subtotal + 1 where sale_id = $1', id),
      'sales_vs_items_ok',
      'differs_in_goods',
    ],
    [
      'a total that was changed after it was posted',
      (id) => rows('update sales set total_amount = total_amount + 1 where id = $1', id),
      'closure_vs_ledger_ok',
      'differs_in_books',
    ],
  ])('leads to the sale behind %s', async (_, harm, verdict, mark) => {
    const { saleId } = await sell()
    await sell()
    await harm(saleId)
    expect(await today()).toMatchObject({ [verdict]: false, overall_ok: false })
    expect(await readBalanceHealth({ type: 'branch', branchId: shop.tenant.branchId })).toEqual({
      days: 1,
      branches: 1,
    })
    const issues = await readBalanceIssues(shop.tenant.branchId, day)
    expect(issues).toEqual([expect.objectContaining({ id: saleId, [mark]: true })])
  })

  it('tells a sale that came late, one voided since and one still on its till from what the day end has counted', async () => {
    const { saleId } = await sell()
    const [session] = await rows<{ id: string }>(
      `insert into cash_register_sessions (branch_id, terminal_id, status) values ($1, $2, 'closed') returning id`,
      shop.tenant.branchId,
      shop.identity.terminalId,
    )
    await rows(
      `insert into terminal_shift_closures (branch_id, terminal_id, trading_date, transaction_count, cash_session_id)
       values ($1, $2, $3, 2, $4)`,
      shop.tenant.branchId,
      shop.identity.terminalId,
      day,
      session!.id,
    )
    await rows(
      `insert into day_end_closures (branch_id, trading_date, closed_at, total_revenue, transaction_count)
       values ($1, $2, now(), 38, 1)`,
      shop.tenant.branchId,
      day,
    )
    expect(await today()).toMatchObject({ missing_sales: 2, sales_vs_closure_ok: false })
    await rows('delete from terminal_shift_closures where cash_session_id = $1', session!.id)
    expect(await today()).toMatchObject({ overall_ok: true })

    const late = await sell({ created_at: new Date(Date.now() - 60_000).toISOString() })
    expect(await today()).toMatchObject({ orphan_sale_ids: [late.saleId], closure_vs_ledger_ok: true })
    await rows(`update sales set payment_status = 'voided' where id = $1`, saleId)
    const issues = await readBalanceIssues(shop.tenant.branchId, day)
    expect(issues.map(({ id, is_late, voided_since }) => [id, is_late, voided_since]).sort()).toEqual(
      [
        [late.saleId, true, false],
        [saleId, false, true],
      ].sort(),
    )

    await amendDayEnd(shop.tenant.branchId, day)
    const figures = await rows(
      'select status, total_revenue, transaction_count from day_end_closures where branch_id = $1',
      shop.tenant.branchId,
    )
    // The late one still waits for its manager.
    expect(figures).toEqual([{ status: 'amended', total_revenue: 0, transaction_count: 0 }])
  })
})

describe('a repair', () => {
  it('posts what the ledger lacks once, also for a period that was closed since, and says who did it', async () => {
    const renamed = (from: string, to: string) =>
      rows(
        `update accounts set account_code = $3 from branches
         where branches.book_id = accounts.book_id and branches.id = $1 and account_code = $2`,
        shop.tenant.branchId,
        from,
        to,
      )
    await renamed('2200', '2201')
    const { saleId } = await sell()
    expect(await postMissing(shop.tenant.branchId, [day])).toEqual({
      sales: 0,
      deposits: 0,
      failed: 1,
      reason: 'The book has no account 2200',
    })
    await renamed('2201', '2200')
    await rows(
      `insert into fiscal_periods (book_id, name, start_date, end_date, is_closed)
       select book_id, 'Past', $2::date - 30, $2::date - 1, true from branches where id = $1`,
      shop.tenant.branchId,
      day,
    )
    await rows('update sales set trading_date = trading_date - 1 where id = $1', saleId)
    const [{ yesterday }] = (await rows<{ yesterday: string }>(
      'select trading_date::text as yesterday from sales where id = $1',
      saleId,
    )) as [{ yesterday: string }]
    expect(await postMissing(shop.tenant.branchId, [yesterday])).toEqual({ sales: 1, deposits: 0, failed: 0 })
    expect(await postMissing(shop.tenant.branchId, [yesterday])).toEqual({ sales: 0, deposits: 0, failed: 0 })
    expect([await balance('1010'), await balance('4100'), await balance('2200')]).toEqual([38, 35.39, 2.61])
    expect(await repairs()).toEqual([
      { action_type: 'balance_audit_reposted', user_id: shop.tenant.people.branch_manager.id },
    ])
  })

  it('posts a sale under a source that nobody can take before it', async () => {
    const { saleId } = await sell()
    await rows(`delete from journal_entries where source_id = $1`, saleId)
    const manager = await clientFor(backend, shop.tenant.people.branch_manager)
    const [{ book_id }] = (await rows<{ book_id: string }>(
      'select book_id from branches where id = $1',
      shop.tenant.branchId,
    )) as [{ book_id: string }]
    const _lines = [
      { account: '1010', amount: 1 },
      { account: '4100', amount: -1 },
    ]
    for (const source_module of ['pos_sale', 'cash_banking']) {
      const entry = { source_module, source_type: 'sale', source_id: saleId }
      // By hand a journal has no source, whatever it says.
      const byProcedure = await manager.rpc('post_journal', { _book_id: book_id, _entry: entry, _lines })
      const byRow = await manager.from('journal_entries').insert({ ...entry, book_id })
      expect([byProcedure.error, byRow.error?.code]).toEqual([null, '42501'])
    }
    expect(await rows('select from journal_entries where source_id = $1', saleId)).toEqual([])
    expect(await postMissing(shop.tenant.branchId, [day])).toEqual({ sales: 1, deposits: 0, failed: 0 })
  })

  it('banks the cash of a day end that the ledger refused', async () => {
    const [closure] = await rows<{ source: string }>(
      `with closure as (
         insert into day_end_closures (branch_id, trading_date, closed_at, opening_float, cash_expected, cash_counted)
         values ($1, $2, now(), 500, 1500, 1490) returning *)
       select format('DAYEND-%s-%s', branch_id, trading_date) as source from closure`,
      shop.tenant.branchId,
      day,
    )
    await rows(
      `select internal.note_unposted('cash_banking', $1, 'P0001', 'No account 6900')`,
      closure!.source,
    )
    expect(await today()).toMatchObject({ unbanked: 'No account 6900', closure_vs_ledger_ok: false })
    expect(await postMissing(shop.tenant.branchId, [day])).toEqual({ sales: 0, deposits: 1, failed: 0 })
    expect([await balance('1010'), await balance('1100'), await balance('6900')]).toEqual([-1000, 990, 10])
    expect(await today()).toMatchObject({ overall_ok: true })
  })

  it('puts lines right as it has said before, and leaves a sale whose payments differ too', async () => {
    const [changed, empty, unpaid] = [await sell(), await sell(), await sell()]
    await rows('update sale_items set subtotal = 1 where sale_id = $1', changed.saleId)
    await rows('delete from sale_items where sale_id = any ($1)', [empty.saleId, unpaid.saleId])
    await rows('delete from pos_payments where sale_id = $1', unpaid.saleId)
    const planned = await previewLineFix(shop.tenant.branchId, day)
    expect(planned.map(({ sale_id, added }) => [sale_id, added])).toEqual([
      [changed.saleId, 0],
      [empty.saleId, 38],
    ])
    expect(await repairs()).toEqual([])
    expect(await fixLines(shop.tenant.branchId, day)).toEqual(planned)
    expect(await fixLines(shop.tenant.branchId, day)).toEqual([])
    expect((await readBalanceIssues(shop.tenant.branchId, day)).map(({ id }) => id)).toEqual([unpaid.saleId])
    expect(await repairs()).toHaveLength(2)
  })

  it('adds a missing payment as the sale was paid, and leaves to a person what nobody can know', async () => {
    const [unpaid, partly, split, changed, bare] = [
      await sell(),
      await sell(),
      await sell(),
      await sell(),
      await sell(),
    ]
    await rows('delete from pos_payments where sale_id = any ($1)', [
      unpaid.saleId,
      changed.saleId,
      bare.saleId,
    ])
    await rows('delete from sale_items where sale_id = $1', bare.saleId)
    await rows('update pos_payments set amount = 30 where sale_id = any ($1)', [partly.saleId, split.saleId])
    await rows(`update sales set payment_method = 'split' where id = $1`, split.saleId)
    await rows('update sale_items set subtotal = 1 where sale_id = $1', changed.saleId)
    const planned = await addMissingPayments(shop.tenant.branchId, day, true)
    expect(planned).toEqual([
      expect.objectContaining({ sale_id: unpaid.saleId, payment_method: 'cash', added: 38 }),
      expect.objectContaining({ sale_id: partly.saleId, payment_method: 'cash', added: 8 }),
      expect.objectContaining({ sale_id: bare.saleId, payment_method: 'cash', added: 38 }),
    ])
    expect(await repairs()).toEqual([])
    expect(await addMissingPayments(shop.tenant.branchId, day)).toEqual(planned)
    expect(await addMissingPayments(shop.tenant.branchId, day)).toEqual([])
    expect((await readBalanceIssues(shop.tenant.branchId, day)).map(({ id }) => id)).toEqual([
      split.saleId,
      changed.saleId,
      bare.saleId,
    ])
    expect(await repairs()).toHaveLength(3)
    // What they have been paid for is known now.
    expect((await fixLines(shop.tenant.branchId, day)).map(({ sale_id }) => sale_id)).toEqual([bare.saleId])
  })

  it('takes a manager’s word for how the rest was paid, in place of a voucher that nobody redeemed', async () => {
    const [short, double, voucher] = [await sell(), await sell(), await sell()]
    await rows('update pos_payments set amount = 30 where sale_id = $1', [short.saleId])
    await rows(`insert into pos_payments (sale_id, payment_method, amount) values ($1, 'cash', 38)`, [
      double.saleId,
    ])
    await rows(`update pos_payments set payment_method = 'voucher' where sale_id = $1`, [voucher.saleId])
    for (const { saleId } of [short, double, voucher]) await correctPayments(saleId, 'card')
    expect(
      await rows(
        `select payment_method, sum(amount)::float as amount from pos_payments where sale_id = any ($1) group by 1 order by 1`,
        [short.saleId, double.saleId, voucher.saleId],
      ),
    ).toEqual([
      { payment_method: 'card', amount: 8 },
      { payment_method: 'cash', amount: 106 },
    ])
    expect(await today()).toMatchObject({ overall_ok: true })
  })

  it('gives a sale its own lines back in place of the one that stood for them, once and only whole', async () => {
    const { saleId, item } = await sell()
    await rows('delete from sale_items where sale_id = $1', saleId)
    await fixLines(shop.tenant.branchId, day)
    const [sale] = await readSalesWithoutLines(shop.tenant.branchId)
    expect(sale).toMatchObject({ id: saleId, is_adjusted: true })

    const { offlineStorage, STORES } = await import('@/core/offline/offlineStorage')
    const keep = (items: object[]) =>
      offlineStorage.set(STORES.SALE_ITEMS_HISTORY, { sale_id: saleId, items })
    await expect(reattachLines(sale!)).rejects.toThrow('No local record')
    await keep(item.sale_items.slice(0, 1))
    await expect(reattachLines(sale!)).rejects.toThrow('Nothing was changed')
    await keep(item.sale_items)
    expect(await reattachLines(sale!)).toBe(2)
    await expect(reattachLines(sale!)).rejects.toThrow('has its lines again')
    expect(await readSalesWithoutLines(shop.tenant.branchId)).toEqual([])
    expect(await today()).toMatchObject({ overall_ok: true })
  })

  it('keeps the notes of a sale that is known by its total alone', async () => {
    const { saleId } = await sell({ notes: 'Table by the window' })
    await rows('delete from sale_items where sale_id = $1', saleId)
    const [sale] = await readSalesWithoutLines(shop.tenant.branchId)
    await reclassifyAsHdc(sale!)
    const [stored] = await rows<{ notes: string }>('select notes from sales where id = $1', saleId)
    expect(stored!.notes).toMatch(/^Table by the window \| \[Reclassified as HDC via admin repair on 20/)
    expect(await today()).toMatchObject({ overall_ok: true })
  })
})
