/*
 * Checks a waiter's figures, tips and commission through the procedures that signed-in people
 * call. One backend serves the whole run, while `beforeEach` makes a new tenant, opens its book
 * and plays a day of sales, so that what one test changes does not show in the figures of the
 * next. The tests bend those sales with plain SQL, then compare the reports with the balances of
 * the accounts. `tenant` and `day` are shared and filled again before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, clientFor, newTenant, type Person, startTestBackend, type Tenant } from '../testing'
import { insert, openBook } from './openSchema'
import { playFriday } from './reports/friday'

let backend: Backend
let tenant: Tenant
let day: string

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
  await openBook(backend.context.db, tenant.id, tenant.branchId)
  ;({ day } = await playFriday(backend.context.db, tenant))
  // Gives the branch's sales to one waiter, which the tests that expect a single row rely on.
  // `query` is declared further down; that works because hooks run only after the whole module has
  // been evaluated.
  await query(
    'update sales set waiter_id = $2 where branch_id = $1',
    tenant.branchId,
    tenant.people.waiter.id,
  )
})

const query = async <Row>(text: string, ...values: unknown[]) =>
  (await backend.context.db.query<Row>(text, values)).rows

/**
 * Asks as the given person, for one day only, since `day` is both ends of the period. A refusal
 * throws here instead of coming back as empty data.
 */
const report = async (person: Person, _report: string) => {
  const { data } = await (await clientFor(backend, person))
    .rpc('run_report', {
      ...{ _report, _customer_id: tenant.id, _branch_id: tenant.branchId, _from: day, _to: day },
    })
    .throwOnError()
  return (data as { rows: Record<string, unknown>[] }).rows
}

it('shows of each waiter what the report on staff performance says', async () => {
  const { branch_manager: manager, waiter, cashier } = tenant.people
  await query(
    `update sales set table_number = '5', discount_amount = 10 where branch_id = $1 and payment_method = 'card'`,
    tenant.branchId,
  )
  // Does not throw, unlike `report`, because the last check needs the error code of the refused
  // cashier.
  const performance = async (person: Person) =>
    (await clientFor(backend, person)).rpc('get_waiter_performance', {
      ...{ p_branch_id: tenant.branchId, p_start_date: day, p_end_date: day },
    })
  // The average is 397.5 / 4 = 99.375, rounded to 99.38.
  const { data: rows } = await performance(manager)
  expect(rows).toMatchObject([
    {
      ...{ waiter_id: waiter.id, total_sales: 397.5, order_count: 4, average_bill: 99.38, total_tips: 10 },
      ...{ tables_served: 1, void_count: 1, discount_count: 1, refund_count: 1 },
    },
  ])
  expect(await report(manager, 'staff-performance')).toMatchObject([
    { id: waiter.id, revenue: 397.5, orders: 4, tips: 10 },
  ])
  expect((await performance(cashier)).error?.code).toBe('42501')
})

it('adds tips up by the day of their sale, and knows which the business still owes', async () => {
  const { branchId, people } = tenant
  const { db } = backend.context
  // Finds the sale by its total, so each amount must belong to exactly one sale of the branch.
  // `more` is spread last and can therefore replace the waiter.
  const tip = async (soldFor: number, tip_amount: number, more = {}) => {
    const [sale] = await query<{ id: string }>(
      'update sales set tip_amount = $3 where branch_id = $1 and total_amount = $2 returning id',
      ...[branchId, soldFor, tip_amount],
    )
    await insert(db, 'waiter_tips', {
      ...{ branch_id: branchId, sale_id: sale!.id, waiter_id: people.waiter.id, tip_amount, ...more },
    })
    return sale!.id
  }
  // The till had taken it for cash, and the payment was corrected.
  await tip(115, 10, { tip_type: 'cash' })
  await tip(230, 5, { tip_type: 'cash' })
  await tip(57.5, 4, { tip_type: 'cash', is_pooled: true })
  // The sale of 18 is paid in two parts, 8 in cash with a tip of 2 and 10 by card with a tip of 3.
  // The report must follow these payments, not the tip's own type, which says cash for all 5.
  const shared = await tip(18, 5, { tip_type: 'cash', waiter_id: people.cashier.id })
  await query(`update sales set payment_method = 'split' where id = $1`, shared)
  await query('update pos_payments set amount = 8, tip_amount = 2 where sale_id = $1', shared)
  await insert(db, 'pos_payments', { sale_id: shared, payment_method: 'card', amount: 10, tip_amount: 3 })
  // Posted only after both payments are in place, so that the books see the split.
  await query('select internal.post_sale($1)', shared)

  expect(await report(people.branch_manager, 'waiter-tips')).toMatchObject([
    { waiter_id: people.waiter.id, cash: 5, card: 10, pooled: 4, total: 19 },
    { waiter_id: people.cashier.id, cash: 2, card: 3, pooled: 0, total: 5 },
  ])
  // Only card tips are owed: 10 from the sale of 115 and 3 from the shared one make 13, in the
  // account as in the day's figures.
  expect(
    await query(
      `select balance, (select card_tips from internal.sales_by_day(array[$1::uuid], $2, $2)) as card_tips
       from accounts join branches using (book_id) where branches.id = $1 and account_code = '2330'`,
      ...[branchId, day],
    ),
  ).toEqual([{ balance: 13, card_tips: 13 }])
})

it('pays a commission out once, for the amounts that were seen, and books the tips in it', async () => {
  const { branch_manager: manager, customer_admin: owner, waiter } = tenant.people
  const id = await insert(backend.context.db, 'waiter_commissions', {
    ...{ branch_id: tenant.branchId, user_id: waiter.id, period_start: day, period_end: day },
    ...{ commission_amount: 25, tips_collected: 10 },
  })
  // Turns the outcome into one word or code, so that several attempts can be compared in a list.
  const pay = async (person: Person, tips = 10) => {
    const { error } = await (await clientFor(backend, person)).rpc('pay_waiter_commission', {
      ...{ _commission_id: id, _commission_amount: 25, _tips_collected: tips },
    })
    return error?.code ?? 'paid'
  }
  // The waiter may not pay, and the manager sends tips of 0 where the row says 10. Both attempts
  // must leave the commission unpaid, for the next step still expects one payment to succeed.
  expect([await pay(waiter), await pay(manager, 0)]).toEqual(['42501', 'TL004'])
  // Two people pay at the same moment and only one may succeed. Which one is open, hence the sort;
  // capitals come before small letters.
  expect((await Promise.all([pay(manager), pay(owner)])).sort()).toEqual(['TL004', 'paid'])
  expect(
    await query('select status, paid_at is not null as has_time from waiter_commissions where id = $1', id),
  ).toEqual([{ status: 'paid', has_time: true }])
  // The tips of 10 clear what was owed in 2330 and stand as -10 in 6100.
  expect(
    await query(
      `select account_code, balance from accounts join branches using (book_id)
       where branches.id = $1 and account_code in ('2330', '6100') order by 1`,
      tenant.branchId,
    ),
  ).toEqual([
    { account_code: '2330', balance: 0 },
    { account_code: '6100', balance: -10 },
  ])
})
