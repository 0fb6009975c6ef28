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
  await backend.context.db.query('select seed_default_coa($1)', [rows[0]!.id])
  await backend.context.db.query('update branches set book_id = $1 where id = $2', [
    rows[0]!.id,
    tenant.branchId,
  ])
  ;({ day } = await playFriday(backend.context.db, tenant))
})
afterAll(() => backend.close())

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

it('shows everybody the branches that he manages, and nobody else anything', async () => {
  const manager = await clientFor(backend, tenant.people.branch_manager)
  expect(await run(manager, 'tender-report')).toEqual([
    { day, txns: 4, cash: 225, card: 115, account: 57.5, total: 397.5 },
  ])
  const others = [
    tenant.people.cashier,
    (await newTenant(backend)).people.customer_admin,
    await newPerson(backend, 'branch_manager', {
      tenantId: tenant.id,
      branchId: (await newTenant(backend)).branchId,
    }),
  ]
  for (const person of others) {
    await expect(run(await clientFor(backend, person), 'tender-report')).rejects.toMatchObject({
      code: '42501',
    })
  }
  await expect(run(manager, 'nothing')).rejects.toThrow('There is no report')
})
