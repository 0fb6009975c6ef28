/*
 * Sends sales through `sync_sale` and checks what lands in the ledger: the balances by account
 * code, and the revenue of account 4100 split by tax code. `sell` builds the sale and returns its
 * id, while `accounts` and `taxed` read the result back for the current shop's branch. One backend
 * serves the whole run. Each test gets a shop of its own with an opened book, so balances start
 * empty and expected sums are absolute.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { openBook } from '../../../schema/openSchema'
import { type Backend, startTestBackend } from '../../../testing'
import { runTimedJob, TIMED_JOBS } from '../../../timedJobs'
import { newSale, openShop, type Shop } from '../fixtures'
import type { SaleItem } from './syncSale'

let backend: Backend
let shop: Shop
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

// The order counts: the book needs the new shop's ids, and bread must be zero-rated before a test
// sells it.
beforeEach(async () => {
  shop = await openShop(backend)
  await openBook(backend.context.db, shop.tenant.id, shop.tenant.branchId)
  await rows(`update products set vat_type = 'zero' where id = $1`, shop.bread)
})

/** Cola with VAT and bread without, as it is paid. */
async function sell(parts: [method: string, amount: number][], header: Partial<SaleItem['sale']> = {}) {
  // Payments make up the total, not the goods. The lines below come to 115 + 100 = 215, so a
  // caller whose parts add up to anything else sends a sale with differing amounts.
  const total_amount = parts.reduce((sum, [, amount]) => sum + amount, 0)
  const payment_method = parts.length > 1 ? 'split' : parts[0]![0]
  const item = newSale(shop, { total_amount, payment_method, ...header })
  // Relies on `newSale` listing cola first and bread second.
  const [cola, bread] = item.sale_items
  item.sale_items = [
    { ...cola!, subtotal: 115 },
    { ...bread!, subtotal: 100 },
  ]
  item.pos_payments = parts.map(([method, amount]) => ({ id: randomUUID(), payment_method: method, amount }))
  const { saleId } = await shop.ask('sync_sale', { item })
  return saleId
}

/**
 * Accounts at zero are left out, so an empty object means that nothing is posted or that it all
 * cancels out.
 */
const accounts = async () =>
  Object.fromEntries(
    (
      await rows<{ code: string; balance: number }>(
        `select account_code as code, balance from accounts join branches using (book_id)
         where branches.id = $1 and balance <> 0 order by 1`,
        shop.tenant.branchId,
      )
    ).map(({ code, balance }) => [code, balance]),
  )
/**
 * Credit less debit makes revenue positive. Lines without a tax code form a group of their own,
 * with null as its code.
 */
const taxed = () =>
  rows(
    `select tax_code, sum(credit - debit) as amount from journal_lines join accounts on accounts.id = account_id
     join branches using (book_id) where branches.id = $1 and account_code = '4100' group by 1 order by 1`,
    shop.tenant.branchId,
  )

// The tip comes on top of the 215: the card account takes 235, of which 20 goes to 2330 and never
// into revenue. In the split sale 15 + 40 + 100 is received or owed, and the wallet's 60 lowers
// 2320, which together balance 15 VAT and 200 revenue.
it.each([
  ['in cash', [['cash', 215]], {}, { 1010: 215, 2200: 15, 4100: 200 }],
  ['on a card with a tip', [['card', 215]], { tip_amount: 20 }, { 1110: 235, 2200: 15, 2330: 20, 4100: 200 }],
  [
    'in several ways',
    [
      ['cash', 15],
      ['account', 100],
      ['wallet', 60],
      ['voucher', 40],
    ],
    {},
    { 1010: 15, 1160: 40, 1300: 100, 2200: 15, 2320: -60, 4100: 200 },
  ],
] as const)('posts a sale that is paid %s, with its VAT', async (_, parts, header, balances) => {
  await sell(
    parts.map(([method, amount]) => [method, amount]),
    { tax_amount: 15, ...header },
  )
  expect(await accounts()).toEqual(balances)
  expect(await taxed()).toEqual([
    { tax_code: 'STD', amount: 100 },
    { tax_code: 'ZER', amount: 100 },
  ])
})

it('keeps what was sold without VAT out of what carries it', async () => {
  // With no tax on the sale, the cola's full 115 is revenue. It has no tax code, so it stays apart
  // from the bread's zero-rated 100.
  await sell([['cash', 215]], { tax_amount: 0 })
  expect(await accounts()).toEqual({ 1010: 215, 4100: 215 })
  expect(await taxed()).toEqual([
    { tax_code: 'ZER', amount: 100 },
    { tax_code: null, amount: 115 },
  ])
})

it('follows a sale that is paid otherwise after all, voided or given back, and posts nothing twice', async () => {
  const saleId = await sell([['cash', 215]], { tax_amount: 15 })
  // The payment is changed before the sale's header, and the balances are read only once both
  // agree.
  await rows(`update pos_payments set payment_method = 'card' where sale_id = $1`, saleId)
  await rows(`update sales set payment_method = 'card' where id = $1`, saleId)
  expect(await accounts()).toEqual({ 1110: 215, 2200: 15, 4100: 200 })
  const entries = () => rows('select id from journal_entries where branch_id = $1', shop.tenant.branchId)
  const posted = await entries()
  // Posting the same sale by hand must leave the very same entry ids, neither a second entry nor a
  // replacement.
  await rows('select post_sale_to_gl($1)', saleId)
  expect(await entries()).toEqual(posted)
  await rows(`update sales set payment_status = 'voided' where id = $1`, saleId)
  expect(await accounts()).toEqual({})
})

it('refuses no sale, and says which the books could not take', async () => {
  await rows(
    `delete from accounts using branches where accounts.book_id = branches.book_id and branches.id = $1 and account_code = '2200'`,
    shop.tenant.branchId,
  )
  const saleId = await sell([['cash', 215]], { tax_amount: 15 })
  // Not even the 215 in cash is posted: an entry that lacks one account is left out as a whole.
  expect(await accounts()).toEqual({})
  expect(await rows('select reason from internal.unposted_sources where source_id = $1', saleId)).toEqual([
    { reason: 'The book has no account 2200' },
  ])
  // Reports show it all the same.
  expect(
    await rows('select sum(net_amount + vat_amount) as sold from sale_items where sale_id = $1', saleId),
  ).toEqual([{ sold: 215 }])

  await rows(
    `insert into accounts (book_id, account_code, name, account_type, is_vat_account)
     select book_id, '2200', 'VAT output', 'liability', true from branches where id = $1`,
    shop.tenant.branchId,
  )
  // Ages the note before the job runs, so the outcome doesn't hang on how fresh a note it would
  // take.
  await rows(`update internal.unposted_sources set noted_at = now() - interval '2 hours'`)
  await runTimedJob(
    backend.context.db,
    TIMED_JOBS.find((job) => 'procedure' in job && job.procedure === 'internal.post_next_noted')!,
  )
  expect(await accounts()).toEqual({ 1010: 215, 2200: 15, 4100: 200 })
})

it('makes a sale again when another till locked it out of the books', async () => {
  // A sequence isn't undone with the sale, so the second attempt passes.
  await backend.context.db.exec(`
    create sequence attempts;
    create function lock_out() returns trigger language plpgsql as $$
    begin
      if nextval('attempts') = 1 then raise exception 'deadlock detected' using errcode = 'deadlock_detected'; end if;
      return new;
    end $$;
    create trigger lock_out before insert on journal_entries for each row execute function lock_out();`)
  await sell([['cash', 215]], { tax_amount: 15 })
  // Cascade takes the trigger along with its function. Later tests share this database and would
  // otherwise still run it.
  await backend.context.db.exec('drop function lock_out cascade')
  expect(await accounts()).toEqual({ 1010: 215, 2200: 15, 4100: 200 })
  // The failed first attempt must leave no sale of its own behind.
  expect(await rows('select from sales where branch_id = $1', shop.tenant.branchId)).toHaveLength(1)
})

it('keeps what was paid for a discarded sale as cash over, and what a branch tries out of the books', async () => {
  const discarded = { id: randomUUID(), at: new Date().toISOString(), staffId: null, managerId: null }
  const item = { ...newSale(shop), discarded: discarded as never }
  await shop.ask('sync_sale', { item })
  // The 38 that was paid stays in the cash account, with 6900 as its counterpart and no revenue or
  // VAT.
  expect(await accounts()).toEqual({ 1010: 38, 6900: -38 })
  await sell([['cash', 215]], { is_sandbox: true, offline_sync_status: 'pending' })
  expect(await accounts()).toEqual({ 1010: 38, 6900: -38 })
})
