/*
 * Plays one Friday of sales into a test backend and checks that the reports agree on it, with each
 * other and with the ledger. Reports are called through a signed-in client, so the tests cover who
 * may see a figure as well as the figure itself. The tenant and its Friday are shared, and several
 * tests add to them: reasons for voids and refunds, a new branch name, members on sales. The tests
 * therefore depend on running in the order they stand in.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../testing'
import { openBook } from './openSchema'
import { playFriday } from './reports/friday'

let backend: Backend
let tenant: Tenant
let day: string

beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  await openBook(backend.context.db, tenant.id, tenant.branchId)
  ;({ day } = await playFriday(backend.context.db, tenant))
})
afterAll(() => backend.close())

/**
 * The period defaults to the Friday alone, and passing undefined for it keeps that default. An
 * error is thrown as it came, so that a test can match its code or message.
 */
const run = async (
  client: Client,
  report: string,
  branchId?: string,
  [from, to] = [day, day],
  options: Record<string, string> = {},
) => {
  const { data, error } = await client.rpc('run_report', {
    _report: report,
    _customer_id: tenant.id,
    _from: from,
    _to: to,
    _branch_id: branchId,
    _options: options,
  })
  if (error) throw error
  return (data as { rows: Record<string, unknown>[] }).rows
}

it('notes with each line what it has brought, as the books have it', async () => {
  // Only sales with payment status "completed" count here, which leaves the voided one out. Net
  // and VAT together make 330 + 49.5 + 18 = 397.5, the turnover that the reports below must reach.
  const { rows } = await backend.context.db.query(
    `select vat_code, sum(net_amount) as net, sum(vat_amount) as vat, sum(cost_amount) as cost
     from sale_items join sales on sales.id = sale_id
     where branch_id = $1 and payment_status = 'completed' group by 1 order by 1`,
    [tenant.branchId],
  )
  expect(rows).toEqual([
    { vat_code: 'STD', net: 330, vat: 49.5, cost: 140 },
    { vat_code: 'ZER', net: 18, vat: 0, cost: 12 },
  ])
  // Credit minus debit makes income positive and takes off what a refund has reversed. The amounts
  // must equal the net and VAT sums of the sale lines above, per tax code.
  const { rows: booked } = await backend.context.db.query(
    `select account_code, tax_code, sum(credit - debit) as amount
     from journal_lines join journal_entries on journal_entries.id = journal_entry_id join accounts on accounts.id = account_id
     where branch_id = $1 and account_code in ('2200', '4100') group by 1, 2 order by 1, 2`,
    [tenant.branchId],
  )
  expect(booked).toEqual([
    { account_code: '2200', tax_code: 'STD', amount: 49.5 },
    { account_code: '4100', tax_code: 'STD', amount: 330 },
    { account_code: '4100', tax_code: 'ZER', amount: 18 },
  ])
})

it('says the same of the Friday in every report', async () => {
  const owner = await clientFor(backend, tenant.people.customer_admin)
  const sumOf = (rows: Record<string, unknown>[], ...figures: string[]) =>
    rows.reduce((sum, row) => sum + figures.reduce((part, name) => part + Number(row[name]), 0), 0)
  // Each report is paired with the columns that add up to its turnover. Only the VAT report needs
  // two, because it gives net and VAT apart: 348 + 49.5 = 397.5.
  const turnovers: [report: string, ...figures: string[]][] = [
    ['sales-summary', 'total'],
    ['monthly-overview', 'total'],
    ['monthly-finance', 'total'],
    ['payment-mix', 'amount'],
    ['sales-categories', 'revenue'],
    ['product-performance', 'revenue'],
    ['hourly-sales', 'total'],
    ['daypart', 'total'],
    ['sales-per-hour', 'revenue'],
    ['vat-detail', 'net', 'vat'],
    ['daily-cashup', 'sales'],
    ['staff-performance', 'revenue'],
  ]
  for (const [report, ...figures] of turnovers) {
    // The name stands in both arrays so that a failure says which report is off.
    expect([report, sumOf(await run(owner, report), ...figures)]).toEqual([report, 397.5])
  }
  // The refund of 23 is already taken off the total, while the void of 100 never was in it. Both
  // are shown as positive amounts.
  expect(await run(owner, 'monthly-overview')).toMatchObject([
    { txns: 4, vat: 49.5, refunds: 23, refunds_count: 1, voids: 100, voids_count: 1 },
  ])
  // A code without sales still gets its row, with zeros.
  expect(await run(owner, 'vat-detail')).toEqual([
    { code: 'STD', orders: 4, net: 330, vat: 49.5 },
    { code: 'ZER', orders: 1, net: 18, vat: 0 },
    { code: 'EXM', orders: 0, net: 0, vat: 0 },
  ])
  // These sales have no reason on record yet. A later test adds them, so this expectation holds
  // only before it.
  expect(await run(owner, 'refund-void-reasons')).toEqual([
    { kind: 'Void', reason: 'No reason', count: 1, amount: 100 },
    { kind: 'Refund', reason: 'No reason', count: 1, amount: 23 },
  ])
})

it('sums the kind of receipts that a list is narrowed to', async () => {
  const owner = await clientFor(backend, tenant.people.customer_admin)
  // Invoices and credits split the turnover between them: 420.5 − 23 = 397.5. Tips are a separate
  // choice and no third part of that sum.
  const kinds = { invoices: 420.5, credits: -23, tips: 115 }
  for (const [kind, turnover] of Object.entries(kinds)) {
    const rows = await run(owner, 'sales-summary', undefined, undefined, { kind })
    expect([kind, rows.reduce((sum, { total }) => sum + Number(total), 0)]).toEqual([kind, turnover])
  }
  // The list finds a sale by who made it, and where.
  const search = async (text: string) => {
    const rows = await run(owner, 'sales-summary', undefined, undefined, { search: text })
    return rows.reduce((sum, { total }) => sum + Number(total), 0)
  }
  // The search is for a part of the name in small letters, so the branch needs a known name. It
  // keeps this name for the tests that follow.
  await backend.context.db.query(`update branches set name = 'Sea Point' where id = $1`, [tenant.branchId])
  expect([await search('sea p'), await search('Nobody')]).toEqual([397.5, 0])
})

it('names who voided and refunded, and why, and not who had rung it up', async () => {
  const { branch_manager: manager, customer_admin: admin } = tenant.people
  // An order that was emptied has taken nothing off the takings.
  await backend.context.db.query(
    `insert into sales (branch_id, total_amount, trading_date, payment_status) values ($1, 0, $2, 'voided')`,
    [tenant.branchId, day],
  )
  // This gives a reason to both voided sales, the one of 100 and the empty one just added. The
  // list below must still show one void only.
  await backend.context.db.query(
    `insert into voids (branch_id, sale_id, reason, voided_by)
     select branch_id, id, 'Wrong table', $2 from sales where branch_id = $1 and payment_status = 'voided'`,
    [tenant.branchId, manager.id],
  )
  // The refund is found by its negative total, while the refund record itself holds a positive 23.
  await backend.context.db.query(
    `insert into refunds (branch_id, paid_sale_id, reason, refunded_by, total_amount)
     select branch_id, id, 'Cold', $2, 23 from sales where branch_id = $1 and total_amount < 0`,
    [tenant.branchId, admin.id],
  )
  const { rows: names } = await backend.context.db.query<{ id: string; full_name: string }>(
    'select id, full_name from profiles where id = any ($1)',
    [[manager.id, admin.id]],
  )
  const nameOf = (id: string) => names.find((person) => person.id === id)!.full_name
  // Read as the administrator through the client, not straight from the database, so the row rules
  // apply. Sorting by kind puts the refund before the void.
  const { data } = await (await clientFor(backend, admin))
    .from('sale_reductions')
    .select('kind, staff, reason, amount')
    .eq('branch_id', tenant.branchId)
    .order('kind')
  expect(data).toEqual([
    { kind: 'Refund', staff: nameOf(admin.id), reason: 'Cold', amount: 23 },
    { kind: 'Void', staff: nameOf(manager.id), reason: 'Wrong table', amount: 100 },
  ])
})

it('shows everybody the branches that he manages, and nobody else anything', async () => {
  const manager = await clientFor(backend, tenant.people.branch_manager)
  // The three ways of paying add up to the turnover: 225 + 115 + 57.5 = 397.5.
  expect(await run(manager, 'tender-report')).toEqual([
    { day, txns: 4, cash: 225, card: 115, account: 57.5, total: 397.5 },
  ])
  // Three ways to have no right to this report: too low a role in the right branch, the right role
  // in another company, and a manager of this company whose branch belongs to another one.
  const others = [
    tenant.people.cashier,
    (await newTenant(backend)).people.customer_admin,
    await newPerson(backend, 'branch_manager', {
      tenantId: tenant.id,
      branchId: (await newTenant(backend)).branchId,
    }),
  ]
  for (const person of others) {
    // 42501 is PostgreSQL's code for insufficient privilege. The call must fail with it; an empty
    // report would look like a day without sales.
    await expect(run(await clientFor(backend, person), 'tender-report')).rejects.toMatchObject({
      code: '42501',
    })
  }
  await expect(run(manager, 'nothing')).rejects.toThrow('There is no report')
})

it('puts the Friday beside what its branch sells otherwise', async () => {
  const owner = await clientFor(backend, tenant.people.customer_admin)
  // Net is 330 + 18 = 348 and cost 140 + 12 = 152, the same sums as in the first test.
  const friday = {
    branch_id: tenant.branchId,
    orders: 4,
    total: 397.5,
    refunds: 23,
    items: 7,
    net: 348,
    cost: 152,
  }
  expect(await run(owner, 'branch-summary')).toMatchObject([friday])
  expect(await run(owner, 'branch-categories')).toMatchObject([
    { category: 'Uncategorised', total: 397.5, net: 348, cost: 152 },
  ])
  // "before" is the week ahead of the one asked for. The Friday, 6 March 2026, therefore moves
  // from total to before one week later, and is gone from both the week after.
  const week = async (from: string, to: string) =>
    (await run(owner, 'weekly-performance', undefined, [from, to])).map(({ total, before }) => [
      total,
      before,
    ])
  expect(await week('2026-03-02', '2026-03-08')).toEqual([[397.5, 0]])
  expect(await week('2026-03-09', '2026-03-15')).toEqual([[0, 397.5]])
  expect(await week('2026-03-16', '2026-03-22')).toEqual([[0, 0]])

  const toDate = async (day: string) =>
    (await run(owner, 'branches-to-date', undefined, [day, day])).map(({ today, week, month }) => [
      today,
      week,
      month,
    ])
  // Weeks start on Monday. Sunday 8 March still has the Friday in its week, Monday 9 March has it
  // only in its month, and on 1 April the report has no row at all.
  expect(await toDate(day)).toEqual([[397.5, 397.5, 397.5]])
  expect(await toDate('2026-03-08')).toEqual([[0, 397.5, 397.5]])
  expect(await toDate('2026-03-09')).toEqual([[0, 0, 397.5]])
  expect(await toDate('2026-04-01')).toEqual([])
})

it('shows the members of one company, by days at UTC+2', async () => {
  const { db } = backend.context
  const stranger = await newTenant(backend)
  // A second company gets the same member and the same movements. Had a report mixed the
  // companies, its counts and sums would come out doubled.
  for (const { id, branchId } of [tenant, stranger]) {
    // PostgreSQL runs each inserting WITH part even if nothing reads from it, so the account and
    // the points are written along with the update. At UTC+2 the Friday lasts from 22:00Z on the
    // 5th until just before 22:00Z on the 6th. The two movements of 1000 points lie a minute
    // before it and exactly at its end, so either would show at once if a boundary were off.
    await db.query(
      `with member as (
         insert into patrons (customer_id, name, phone_number, created_at, last_visit, cumulative_spend)
         values ($1, 'Lindiwe', '+27600000999', '2026-03-05T22:30Z', now(), 500) returning id
       ), account as (
         insert into patron_accounts (customer_id, patron_id, credit_limit, balance) select $1, id, 100, 130 from member
       ), moved as (
         insert into loyalty_transactions (patron_id, transaction_type, points_change, created_at)
         select id, kind, change, at::timestamptz from member, (values
           ('earn', 40, '2026-03-05T22:00Z'), ('earn', 2, '2026-03-06T21:59Z'), ('adjust', -5, '2026-03-06T12:00Z'),
           ('earn', 1000, '2026-03-05T21:59Z'), ('earn', 1000, '2026-03-06T22:00Z')) as change(kind, change, at)
       )
       update sales set patron_id = (select id from member) where branch_id = $2 and total_amount in (230, -23)`,
      [id, branchId],
    )
  }
  const owner = await clientFor(backend, tenant.people.customer_admin)
  // The member joined at 22:30Z on the 5th, which is 00:30 on the Friday at UTC+2, and so counts
  // as new that day.
  expect(await run(owner, 'loyalty-members')).toMatchObject([
    { tier: 'bronze', members: 1, new_members: 1, active_30d: 1, spend: 500 },
  ])
  // 40 + 2 = 42 points came in. The adjustment of −5 is shown as 5 points out. The order of the
  // rows is left open.
  expect(await run(owner, 'points-activity')).toEqual(
    expect.arrayContaining([
      { type: 'earn', count: 2, points_in: 42, points_out: 0 },
      { type: 'adjust', count: 1, points_in: 0, points_out: 5 },
    ]),
  )
  expect(await run(owner, 'ar-statements')).toMatchObject([
    { customer: 'Lindiwe', credit_limit: 100, balance: 130 },
  ])
  // The sale of 230 less the refund of 23 makes 207, and the refund is no visit of its own.
  expect(await run(owner, 'customer-insights')).toMatchObject([
    { name: 'Lindiwe', visits: 1, spent: 207, customers: 1, spent_by_all: 207 },
  ])
})

it('shows the royalties of a branch to its manager, and those of no branch to who works for all of them', async () => {
  // The third period starts within the range asked for but ends after it, on 24 April, so its 60
  // must not appear. The second has no branch.
  await backend.context.db.query(
    `insert into royalty_calculations (tenant_id, store_id, period_start, period_end, gross_sales, royalty_amount)
     values ($1, $2, '2026-02-25', '2026-03-24', 1000, 60), ($1, null, '2026-03-01', '2026-03-31', 9000, 540),
       ($1, $2, '2026-03-25', '2026-04-24', 1000, 60)`,
    [tenant.id, tenant.branchId],
  )
  const seenBy = async (person: Parameters<typeof clientFor>[1]) =>
    (
      await run(await clientFor(backend, person), 'royalty-calculations', undefined, [
        '2026-02-25',
        '2026-03-31',
      ])
    ).map(({ royalty }) => royalty)
  // The manager gets the royalty of his own branch and not the 540 that belongs to none; the
  // administrator gets both.
  expect(await seenBy(tenant.people.branch_manager)).toEqual([60])
  expect(await seenBy(tenant.people.customer_admin)).toEqual([540, 60])
})
