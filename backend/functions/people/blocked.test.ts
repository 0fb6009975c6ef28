/*
 * Checks what blocking a person does to everything he already holds: open pages, live
 * subscriptions, sessions, till codes, approvals and invitations. The tests call `internal.block`
 * directly in the database and then try each way in through ordinary clients. Several keep a
 * colleague or an earlier success as a control, so that a refusal can't be mistaken for a broken
 * setup. The backend and `visitor`, a client without an account of its own, are shared, while
 * people come from a tenant made anew for each test.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  enterCode,
  newPerson,
  newTenant,
  type Person,
  serviceClient,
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
// The tests block people of the tenant, so each one needs its own.
beforeEach(async () => {
  tenant = await newTenant(backend)
})

const sql = (text: string, ...params: unknown[]) => backend.context.db.query(text, params)
const block = ({ id }: Person) => sql('select internal.block($1)', id)
const unblock = ({ id }: Person) => sql('select internal.unblock($1)', id)
/**
 * A reply with a body is returned as it is, even when it reports a refusal. Only without one is
 * the HTTP status handed back, as in `{ status: 401 }`.
 */
const ask = async (client: Client, name: string, body: object) => {
  const { data, response } = await client.functions.invoke(name, { body })
  return data ?? { status: response?.status }
}

it('opens nothing with a page that was left open, and nothing new, until somebody is let in again', async () => {
  const manager = tenant.people.branch_manager
  const page = await clientFor(backend, manager)
  // Kept from before the block, because its access token and its refresh token are both tried
  // again afterwards.
  const { data: before } = await page.auth.getSession()
  const signIn = () => visitor.auth.signInWithPassword(manager)
  await sql(`insert into sales (branch_id, order_number) values ($1, 'A-1')`, tenant.branchId)
  expect((await page.from('sales').select('id')).data).toHaveLength(1)

  await block(manager)
  expect(await page.from('sales').select('id')).toMatchObject({
    status: 403,
    error: { hint: 'account_blocked' },
  })
  // Nothing is sent yet: the request goes out when it is awaited in the next line. It tries to
  // lift the block from the blocked person's own page.
  const himself = page.from('profiles').update({ blocked_at: null }).eq('id', manager.id)
  expect((await himself.select()).status).toBe(403)
  expect((await page.rpc('administered_people')).status).toBe(403)
  // He was signing in at that very moment.
  const { session_id } = JSON.parse(atob(before.session!.access_token.split('.')[1]!))
  // Puts a session row back under the id that the old token carries, as a sign-in finishing just
  // after the block would. The 401 below must therefore hold even with a session on record.
  await sql('insert into auth.sessions (id, user_id) values ($1, $2)', session_id, manager.id)
  const rename = { action: 'update_profile', userId: manager.id, updates: { full_name: 'X' } }
  expect(await ask(page, 'manage-user', rename)).toEqual({ status: 401 })
  // What anybody may ask answers him as it answers a stranger.
  const guess = { pin: tenant.people.branch_manager.waiterCode, branchId: tenant.branchId }
  expect(await ask(page, 'verify-manager-override', guess)).toEqual({ status: 401 })
  // Settles on the first status other than SUBSCRIBED. If the private channel let him in, the
  // promise would stay open and the test would run into its time limit.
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
  // The same password works again, and the one sale is visible as before, so the block took away
  // access and not data.
  expect((await signIn()).error).toBeNull()
  expect((await visitor.from('sales').select('id')).data).toHaveLength(1)
  await visitor.auth.signOut()
})

it('hears nothing more of what happens, while his colleagues do', async () => {
  const { branch_manager: manager, customer_admin: owner } = tenant.people
  const heard: string[] = []
  // Resolves only when the server reports that the database subscription is ready. A sale made
  // earlier could be missed, and the test would then prove nothing.
  const follow = async (person: Person) => {
    const page = await clientFor(backend, person)
    await new Promise<void>((resolve) => {
      const filter = `branch_id=eq.${tenant.branchId}`
      page
        .channel('sales')
        .on(
          'postgres_changes',
          { event: 'INSERT', schema: 'public', table: 'sales', filter },
          ({ new: row }) => {
            heard.push(`${person.role} ${row.order_number}`)
          },
        )
        .on('system', {}, ({ status }) => status === 'ok' && resolve())
        .subscribe()
    })
    return page
  }
  const pages = [await follow(manager), await follow(owner)]
  const sell = (number: string) =>
    sql('insert into sales (branch_id, order_number) values ($1, $2)', tenant.branchId, number)
  await sell('1')
  // Both must hear the first sale. Without this the manager's later silence might only mean that
  // he never listened.
  await vi.waitFor(() => expect(heard).toHaveLength(2))
  await block(manager)
  await sell('2')
  await vi.waitFor(() => expect(heard).toContain('customer_admin 2'))
  // A third sale gives a late message about the second time to arrive. Only when the owner has
  // heard the third is the manager's list checked for the second.
  await sell('3')
  await vi.waitFor(() => expect(heard).toContain('customer_admin 3'))
  expect(heard).not.toContain('branch_manager 2')
  for (const page of pages) await page.removeAllChannels()
})

it('stops an operator too, who is just steering a till', async () => {
  const operator = await newPerson(backend, 'global_admin')
  const page = await clientFor(backend, operator)
  // The operator's open session with the till. The block has to end it as well, and the till
  // learns of that by a `bye` on the session's channel.
  const session = { agent_user_id: operator.id, device_key: `pos:${tenant.terminalId}`, mode: 'mirror' }
  const { data: made } = await page.from('support_screen_sessions').insert(session).select('id').single()
  const device = serviceClient(backend)
  const told = vi.fn()
  // Waits for the channel to answer before the block, since a broadcast isn't repeated for those
  // who join late.
  await new Promise((resolve) => {
    device
      .channel(`support-mirror:${made!.id}`, { config: { private: true } })
      .on('broadcast', { event: 'bye' }, told)
      .subscribe(resolve)
  })
  await block(operator)
  await vi.waitFor(() => expect(told).toHaveBeenCalled())
  await device.removeAllChannels()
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
  // Asks the database itself whether the manager's word still counts for a void, apart from the
  // function that checks his code.
  const mayVoid = async () => {
    const { rows } = await backend.context.db.query<{ may: boolean }>(
      `select internal.may_allow($1, 'void_transactions', $2, $3, $4) as may`,
      [manager.id, tenant.id, branchId, tenant.terminalId],
    )
    return rows[0]!.may
  }
  await enterCode(backend, tenant, manager.id)
  // The approval is given while he may still give it. Its id is kept to show at the end that the
  // block removes it.
  const { approvalId } = await allow()
  expect(await known()).toEqual(expect.arrayContaining([manager.id, cashier.id]))
  expect(await mayVoid()).toBe(true)

  await block(manager)
  expect(await allow()).toMatchObject({ ok: false, code: '1003' })
  expect(await known()).not.toContain(manager.id)
  // The cashier stays on the list, so the manager is missing because of the block and not because
  // the list came back empty.
  expect(await known()).toContain(cashier.id)
  expect(await mayVoid()).toBe(false)
  expect((await sql('select from internal.manager_approvals where id = $1', approvalId)).rows).toEqual([])
})

it('is sent no invitation, which would lead him nowhere', async () => {
  const owner = await clientFor(backend, tenant.people.customer_admin)
  const invited = await ask(owner, 'invite-staff', {
    ...{ email: `${randomUUID()}@example.com`, fullName: 'New', role: 'branch_manager' },
    ...{ customerId: tenant.id, branchId: tenant.branchId },
  })
  // The invited person is blocked before he has ever signed in, and the owner's attempt to send
  // the invitation again must name that as the reason.
  await sql('select internal.block($1)', invited.userId)
  expect((await ask(owner, 'resend-invite', { userId: invited.userId })).error).toContain('blocked')
})
