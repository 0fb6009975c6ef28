import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { insert as insertInto } from '../../../backend/schema/openSchema'
import { clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { closeAccount, openAccount, readAccount, recordPayment } from './accounts'
import { statementPaper, statementQuery, statementSums } from './statement'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

const backend = await startTestBackend()
afterAll(() => backend.close())
const insert = (table: string, row: Record<string, unknown>) => insertInto(backend.context.db, table, row)

let tenant: Tenant
let accountId: string
let memberId: string
beforeEach(async () => {
  tenant = await newTenant(backend)
  core.backendClient = await clientFor(backend, tenant.people.customer_admin)
  memberId = await insert('patrons', {
    customer_id: tenant.id,
    name: 'Anna <b>',
    phone_number: '+27820000001',
  })
  accountId = crypto.randomUUID()
  await open(accountId)
})

function open(id: string) {
  const values = { patron_id: memberId, credit_limit: null, payment_terms_days: 0 }
  return openAccount(tenant.id)({ id, isNew: true, values, changes: values, seen: {} })
}
const charge = (amount: number, created_at = new Date().toISOString()) =>
  insert('patron_account_transactions', {
    ...{ account_id: accountId, transaction_type: 'charge', amount, created_at },
    reference: `chg_${crypto.randomUUID()}`,
  })

it('opens one account for each member, once under its id', async () => {
  await open(accountId)
  expect(await readAccount(accountId)).toMatchObject({ credit_limit: 0, payment_terms_days: 30, balance: 0 })
  await expect(open(crypto.randomUUID())).rejects.toThrow('This patron already has an account')
})

it('leaves an account open that was charged since it was read', async () => {
  const seen = (await readAccount(accountId))!
  await charge(40)
  await expect(closeAccount(seen)).rejects.toThrow('changed in the meantime')
  const values = { amount: 40, method: 'cash', reference: '', branch_id: '' }
  const payment = { id: crypto.randomUUID(), isNew: true, values, changes: values, seen: {} }
  expect(await recordPayment(accountId)(payment)).toMatchObject({ balance: 0 })
  await closeAccount((await readAccount(accountId))!)
  expect(await readAccount(accountId)).toMatchObject({ status: 'closed' })
})

it('states an account by South African days', async () => {
  await charge(100, '2026-03-04T21:59:59Z')
  await charge(40, '2026-03-04T22:00:00Z')
  await charge(-10, '2026-03-05T21:59:59.5Z')
  await charge(7, '2026-03-05T22:00:00Z')
  const read = (from: string, to: string) => statementQuery({ accountId, from, to }).queryFn()

  const day = await read('2026-03-05', '2026-03-05')
  expect(day).toMatchObject({ opening: 100, charges: 40, payments: 10, closing: 130 })
  expect(day.lines.map(({ amount, balance }) => [amount, balance])).toEqual([
    [40, 140],
    [-10, 130],
  ])
  expect(statementPaper(day, 'March')).toContain('Anna &lt;b&gt;')
  expect(await read('', '')).toMatchObject({ opening: 0, closing: 137 })
  const after = await read('2026-04-01', '')
  expect(after).toMatchObject({ opening: 137, closing: 137, lines: [] })
  expect(statementSums(after)).toEqual([])

  core.backendClient = await clientFor(backend, tenant.people.cashier)
  await expect(read('', '')).rejects.toMatchObject({ code: '42501' })
})
