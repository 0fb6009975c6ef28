/*
 * Plays one day of trade for a tenant that has its own accounting book, then checks that sale
 * lines, journal and reports agree on it. The setup runs once and its rows are shared, with run
 * fetching a report for that single day as whichever client is given. The tests depend on their
 * order, since one of them adds the reasons that the test before it expects to be absent. The last
 * test turns to who may see a report at all.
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
import { playFriday } from './turnover/friday'

let backend: Backend
let tenant: Tenant
let day: string

beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into accounting_books (customer_id, name) values ($1, 'Books') returning id`,
    [tenant.id],
  )
  // The accounts and the branch's link to the book are in place before the day is played, because
  // the first test reads the journal entries that come of it.
  await backend.context.db.query('select seed_default_coa($1)', [rows[0]!.id])
  await backend.context.db.query('update branches set book_id = $1 where id = $2', [
    rows[0]!.id,
    tenant.branchId,
  ])
  ;({ day } = await playFriday(backend.context.db, tenant))
})
afterAll(() => backend.close())

/**
 * Asks for one day by giving it as both start and end. An undefined branchId drops out of the
 * request's JSON, which leaves the branch to the function's own default. Errors are thrown as they
 * came, so that a test can match their code.
 */
const run = async (client: Client, report: string, branchId?: string) => {
  const { data, error } = await client.rpc('run_report', {
    _report: report,
    _customer_id: tenant.id,
    _from: day,
    _to: day,
    _branch_id: branchId,
  })
  if (error) throw error
  return (data as { rows: Record<string, unknown>[] }).rows
}

it('notes with each line what it has brought, as the books have it', async () => {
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
  // Credit less debit makes income and VAT owed come out positive, so these amounts can be held
  // against the sums of the sale lines above: 330 and 18 net, 49.5 VAT.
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
  // Adds up the named columns over all rows. A column that a report lacks gives NaN, which fails
  // the comparison instead of passing as nothing.
  const sumOf = (rows: Record<string, unknown>[], ...figures: string[]) =>
    rows.reduce((sum, row) => sum + figures.reduce((part, name) => part + Number(row[name]), 0), 0)
  // The reports name their turnover differently, and vat-detail has it in two columns: 330 + 18
  // net and 49.5 VAT make the same 397.5.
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
  ]
  for (const [report, ...figures] of turnovers) {
    // The report's name stands on both sides so that a failure shows which report differs.
    expect([report, sumOf(await run(owner, report), ...figures)]).toEqual([report, 397.5])
  }
  expect(await run(owner, 'monthly-overview')).toMatchObject([
    { txns: 4, vat: 49.5, refunds: 23, refunds_count: 1, voids: 100, voids_count: 1 },
  ])
  // The orders add up to 5 although the day has 4 transactions, since an order is counted under
  // each code it contains. A code without sales still gets its row of zeros.
  expect(await run(owner, 'vat-detail')).toEqual([
    { code: 'STD', orders: 4, net: 330, vat: 49.5 },
    { code: 'ZER', orders: 1, net: 18, vat: 0 },
    { code: 'EXM', orders: 0, net: 0, vat: 0 },
  ])
  expect(await run(owner, 'refund-void-reasons')).toEqual([
    { kind: 'Void', reason: 'No reason', count: 1, amount: 100 },
    { kind: 'Refund', reason: 'No reason', count: 1, amount: 23 },
  ])
})

it('names who voided and refunded, and why, and not who had rung it up', async () => {
  const { branch_manager: manager, customer_admin: admin } = tenant.people
  // The sale is found by its status, and the person recorded is the manager, whom the result must
  // name for the void. These rows must not exist while the test above runs, as it expects 'No
  // reason' for both.
  await backend.context.db.query(
    `insert into voids (branch_id, sale_id, reason, voided_by)
     select branch_id, id, 'Wrong table', $2 from sales where branch_id = $1 and payment_status = 'voided'`,
    [tenant.branchId, manager.id],
  )
  // A refund is itself a sale with a negative total, and that is how its row is found here.
  await backend.context.db.query(
    `insert into refunds (branch_id, paid_sale_id, reason, refunded_by, total_amount)
     select branch_id, id, 'Cold', $2, 23 from sales where branch_id = $1 and total_amount < 0`,
    [tenant.branchId, admin.id],
  )
  // The ids are wrapped twice because the whole array is the single parameter $1.
  const { rows: names } = await backend.context.db.query<{ id: string; full_name: string }>(
    'select id, full_name from profiles where id = any ($1)',
    [[manager.id, admin.id]],
  )
  const nameOf = (id: string) => names.find((person) => person.id === id)!.full_name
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
  // No branch is given, and the manager gets the one he manages. The three tenders add up to the
  // day's turnover: 225 + 115 + 57.5 = 397.5.
  expect(await run(manager, 'tender-report')).toEqual([
    { day, txns: 4, cash: 225, card: 115, account: 57.5, total: 397.5 },
  ])
  // Each of them lacks something else: the cashier has the tenant but not the role, the second
  // person is an admin of another tenant, and the third is a manager of this tenant whose branch
  // belongs to another.
  const others = [
    tenant.people.cashier,
    (await newTenant(backend)).people.customer_admin,
    await newPerson(backend, 'branch_manager', {
      tenantId: tenant.id,
      branchId: (await newTenant(backend)).branchId,
    }),
  ]
  for (const person of others) {
    // 42501 is the Postgres code for insufficient privilege, so an empty report would not pass.
    await expect(run(await clientFor(backend, person), 'tender-report')).rejects.toMatchObject({
      code: '42501',
    })
  }
  // Asked by someone who may see reports, so the refusal is about the unknown name.
  await expect(run(manager, 'nothing')).rejects.toThrow('There is no report')
})
