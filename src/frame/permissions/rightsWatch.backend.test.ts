/*
 * Checks what readRights reports, and what the predicates make of it, against a started test
 * backend. The tests put a client into the mocked core module, where readRights picks it up, and
 * set up rows by plain SQL. The backend and the first tenant are shared and changes stay: the
 * first test deletes its manager's profile, so the second takes the cashier and the third a tenant
 * of its own.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { hasNothingLeft, isTakenAway, mayAdminister, readRights, runsCompany, worksAt } from './rightsWatch'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
// The mock hands out this very object, so a client assigned inside a test is what the next read
// uses.
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let tenant: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
  tenant = await newTenant(backend)
})
afterAll(() => backend.close())

const sql = (text: string, ...values: string[]) => backend.context.db.query(text, values)

it('sees each right come and go, down to an account that is gone', async () => {
  const { id } = tenant.people.branch_manager
  const here = { type: 'branch', tenantId: tenant.id, branchId: tenant.branchId } as const
  core.backendClient = await clientFor(backend, tenant.people.branch_manager)
  const read = async () => (await readRights(id))!

  const before = await read()
  expect(before.role).toBe('branch_manager')
  expect(worksAt(before, here)).toBe(true)
  expect(worksAt(before, { type: 'customer', tenantId: tenant.id })).toBe(false)

  await sql('insert into user_permissions (user_id, permission) values ($1, $2)', id, 'manage_finance')
  const granted = await read()
  // isTakenAway looks one way only: a new grant is no loss from before to granted, but is one from
  // granted back to before.
  expect([isTakenAway(before, granted), isTakenAway(granted, before)]).toEqual([false, true])

  await sql('delete from user_assignments where user_id = $1', id)
  const without = await read()
  expect(worksAt(without, here)).toBe(false)
  // Grants aren't looked at here: without an assignment, only an operator has something left.
  expect([hasNothingLeft(granted), hasNothingLeft(without)]).toEqual([false, true])

  await sql('delete from profiles where id = $1', id)
  // A missing profile is an answer with a null role, not the null that means nobody said.
  expect(hasNothingLeft(await read())).toBe(true)
})

it('takes no silence for a no', async () => {
  const { id } = tenant.people.cashier
  core.backendClient = await clientFor(backend)
  expect(await readRights(id)).toBeNull()
  // The password was right, and the code is still to come.
  core.backendClient = await clientFor(backend, tenant.people.cashier)
  await sql('insert into user_mfa_settings (user_id, sms_mfa_enabled) values ($1, true)', id)
  // 42501 is PostgreSQL's code for insufficient privilege. Empty rights in its place would pass
  // for an account with nothing left.
  await expect(readRights(id)).rejects.toMatchObject({ code: '42501' })
})

it('offers what the row rules allow, branch by branch', async () => {
  const { id: tenantId, branchId: here } = await newTenant(backend)
  const { rows } = await sql(
    `insert into branches (customer_id, name, code) values ($1, 'Other', 'OTHER') returning id`,
    tenantId,
  )
  const there = (rows[0] as { id: string }).id
  // A grant counts only where the assignment reaches too. The last manager works here and is
  // granted there: here the grant's branch fails, there the assignment's, so he gets neither. The
  // one before has no branch in his assignment, and so gets the branch of his grant.
  const people = [
    { role: 'super_admin', terminals: [here, there], company: true },
    { role: 'customer_admin', terminals: [here, there], company: true },
    { role: 'customer_admin', branchId: here, terminals: [here], company: false },
    { role: 'franchisee_admin', branchId: here, terminals: [here], company: false },
    { role: 'branch_manager', branchId: here, terminals: [], company: false },
    { role: 'branch_manager', grantedAt: there, terminals: [there], company: false },
    { role: 'branch_manager', branchId: here, grantedAt: there, terminals: [], company: false },
  ]
  for (const { role, branchId, grantedAt, terminals, company } of people) {
    const person = await newPerson(backend, role, role === 'super_admin' ? {} : { tenantId, branchId })
    if (grantedAt) {
      const grant = `insert into user_permissions (user_id, permission, branch_id) values ($1, 'manage_terminals', $2)`
      await sql(grant, person.id, grantedAt)
    }
    const client = await clientFor(backend, person)
    core.backendClient = client
    const rights = (await readRights(person.id))!
    const mayAt = (branch?: string) =>
      mayAdminister(rights, 'manage_terminals', { tenantId, branchId: branch })
    const offered = {
      terminals: [here, there].filter(mayAt),
      anywhere: mayAt(),
      company: runsCompany(rights, tenantId),
    }
    expect(offered, role).toEqual({ terminals, anywhere: terminals.length > 0, company })

    const changes = { is_active: true }
    // An update skips rows that the row rules hide from it, without an error, so only the rows
    // that come back show what was allowed.
    const reached = await client.from('terminals').update(changes).in('branch_id', [here, there]).select()
    expect(reached.data?.map(({ branch_id }) => branch_id).sort(), role).toEqual([...terminals].sort())
    const renamed = await client.from('customers').update({ trading_as: role }).eq('id', tenantId).select()
    expect(renamed.data?.length === 1, role).toBe(company)
  }
})
