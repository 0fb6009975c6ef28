import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  enterCode,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../../testing'

let backend: Backend
let tenant: Tenant
let visitor: Client
beforeAll(async () => {
  backend = await startTestBackend()
  visitor = await clientFor(backend)
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
})

const sql = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)
const block = ({ id }: Person) => sql('select internal.block($1)', id)
const unblock = ({ id }: Person) => sql('select internal.unblock($1)', id)
const ask = async (client: Client, name: string, body: object) => {
  const { data, response } = await client.functions.invoke(name, { body })
  return data ?? { status: response?.status }
}

it('opens nothing with a page that was left open, and nothing new, until somebody is let in again', async () => {
  const manager = tenant.people.branch_manager
  const page = await clientFor(backend, manager)
  const { data: before } = await page.auth.getSession()
  const signIn = () => visitor.auth.signInWithPassword(manager)
  await sql(`insert into sales (branch_id, order_number) values ($1, 'A-1')`, tenant.branchId)
  expect((await page.from('sales').select('id')).data).toHaveLength(1)

  await block(manager)
  expect(await page.from('sales').select('id')).toMatchObject({
    status: 403,
    error: { hint: 'account_blocked' },
  })
  const himself = page.from('profiles').update({ blocked_at: null }).eq('id', manager.id)
  expect((await himself.select()).status).toBe(403)
  expect((await page.rpc('administered_people')).status).toBe(403)
  const rename = { action: 'update_profile', userId: manager.id, updates: { full_name: 'X' } }
  expect(await ask(page, 'manage-user', rename)).toEqual({ status: 401 })
  // What anybody may ask answers him as it answers a stranger.
  const guess = { pin: tenant.people.branch_manager.waiterCode, branchId: tenant.branchId }
  expect(await ask(page, 'verify-manager-override', guess)).toEqual({ status: 401 })
  const refused = await new Promise((resolve) => {
    page.channel(`kitchen:${tenant.branchId}`, { config: { private: true } }).subscribe((status) => {
      if (status !== 'SUBSCRIBED') resolve(status)
    })
  })
  expect(refused).toBe('CHANNEL_ERROR')
  await page.removeAllChannels()
  expect((await page.auth.refreshSession(before.session!)).error).toBeTruthy()
  expect((await signIn()).error?.code).toBe('user_banned')

  await unblock(manager)
  expect((await signIn()).error).toBeNull()
  expect((await visitor.from('sales').select('id')).data).toHaveLength(1)
  await visitor.auth.signOut()
})

it('stops an operator too', async () => {
  const operator = await newPerson(backend, 'global_admin')
  const page = await clientFor(backend, operator)
  expect((await page.from('customers').select('id')).data).not.toHaveLength(0)
  await block(operator)
  expect((await page.from('customers').select('id')).status).toBe(403)
  expect(await ask(page, 'delete-user', { userId: tenant.people.cashier.id })).toEqual({ status: 401 })
})

it('takes the codes of a blocked person at no till, on no list that a till keeps, and undoes what he has allowed', async () => {
  const terminalAuth = await trustDevice(backend, tenant)
  const { branch_manager: manager, cashier } = tenant.people
  const { branchId } = tenant
  const allow = () =>
    ask(visitor, 'verify-manager-override', { pin: manager.waiterCode, branchId, terminalAuth })
  const known = async () => {
    const { waiters } = await ask(visitor, 'terminal-offline-roster', terminalAuth)
    return waiters.map(({ id }: { id: string }) => id)
  }
  const mayVoid = async () => {
    const { rows } = await backend.context.db.query<{ may: boolean }>(
      `select internal.may_allow($1, 'void_transactions', $2, $3, $4) as may`,
      [manager.id, tenant.id, branchId, tenant.terminalId],
    )
    return rows[0]!.may
  }
  await enterCode(backend, tenant, manager.id)
  const { approvalId } = await allow()
  expect(await known()).toEqual(expect.arrayContaining([manager.id, cashier.id]))
  expect(await mayVoid()).toBe(true)

  await block(manager)
  expect(await allow()).toMatchObject({ ok: false, code: '1003' })
  expect(await known()).not.toContain(manager.id)
  expect(await known()).toContain(cashier.id)
  expect(await mayVoid()).toBe(false)
  expect((await sql('select from internal.manager_approvals where id = $1', approvalId)).rows).toEqual([])
})
