import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import { hasNothingLeft, isTakenAway, readRights, worksAt } from './rightsWatch'

const core = vi.hoisted(() => ({ backendClient: null as unknown }))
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
  expect([isTakenAway(before, granted), isTakenAway(granted, before)]).toEqual([false, true])

  await sql('delete from user_assignments where user_id = $1', id)
  const without = await read()
  expect(worksAt(without, here)).toBe(false)
  expect([hasNothingLeft(granted), hasNothingLeft(without)]).toEqual([false, true])

  await sql('delete from profiles where id = $1', id)
  expect(hasNothingLeft(await read())).toBe(true)
})

it('takes no silence for a no', async () => {
  const { id } = tenant.people.cashier
  core.backendClient = await clientFor(backend)
  expect(await readRights(id)).toBeNull()
  // The password was right, and the code is still to come.
  core.backendClient = await clientFor(backend, tenant.people.cashier)
  await sql('insert into user_mfa_settings (user_id, sms_mfa_enabled) values ($1, true)', id)
  await expect(readRights(id)).rejects.toMatchObject({ code: '42501' })
})
