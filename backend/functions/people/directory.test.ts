/*
 * Tests the operator's directory of people, which is reached through the `manage-user` function
 * with an `action` in the body. Most tests act through `manage` as a Super Admin and then look at
 * the result from another side: the tables by way of `rows`, the log by way of `logOf`, or a real
 * sign-in. The backend and the Super Admin are shared by the tests, and the tenant is new for
 * each. The last test needs a real database server and puts its own backend in the shared
 * variables for as long as it runs.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import {
  type Backend,
  type Client,
  clientFor,
  messagesTo,
  newPerson,
  newTenant,
  type Person,
  startServerBackend,
  startTestBackend,
  type Tenant,
} from '../../testing'
import { newSale, openShop } from '../sync-terminal-data/fixtures'
import type { DirectoryReply } from './directory'

/**
 * `rows`, `manage` and `logOf` work with whatever these variables hold at the moment of the call,
 * which is how the last test redirects them to another backend.
 */
let backend: Backend
let tenant: Tenant
let superAdmin: Person
let operator: Client
beforeAll(async () => {
  backend = await startTestBackend()
  superAdmin = await newPerson(backend, 'super_admin')
  operator = await clientFor(backend, superAdmin)
})
afterAll(() => backend.close())
beforeEach(async () => {
  tenant = await newTenant(backend)
})

const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * Every field counts as present, so a test can read the one its action returns without a check.
 * That is a convenience of the type: a reply to another action doesn't carry it.
 */
interface Reply extends Required<DirectoryReply> {
  error?: string
}

/**
 * Throws only when the call itself fails. A refusal by the directory comes back as `error` in the
 * reply, and the tests compare its words.
 */
async function manage(client: Client, action: string, fields: object = {}): Promise<Reply> {
  const { data, error } = await client.functions.invoke('manage-user', { body: { action, ...fields } })
  if (error) throw error
  return data
}

const logOf = async (userId: string) => (await manage(operator, 'get_audit_log', { userId })).logs
/**
 * Gives the error code as a string when the sign-in fails, otherwise the signed-in client. Callers
 * compare with a code or cast to `Client`.
 */
const signIn = async (person: Pick<Person, 'email' | 'password'>) => {
  const page = await clientFor(backend)
  const { error } = await page.auth.signInWithPassword(person)
  return error?.code ?? page
}

it('finds people by name, address, number, company and branch, and counts them all', async () => {
  const { cashier, customer_admin: owner, waiter } = tenant.people
  // The number is stored with its country code. The searches below write it with a leading 0, with
  // spaces and without the plus, and all must find the same person.
  await rows(
    `update profiles set phone = '+27825550199', full_name = 'Lerato X-Naidoo' where id = $1`,
    cashier.id,
  )
  await rows(`update auth.users set email_confirmed_at = null where id = $1`, waiter.id)
  await manage(operator, 'block_user', { userId: owner.id, reason: 'Unpaid' })
  const [{ company, branch } = { company: '', branch: '' }] = await rows<Record<string, string>>(
    'select customers.name as company, branches.name as branch from customers join branches on customer_id = customers.id where customers.id = $1',
    tenant.id,
  )
  // Returns only ids, in the order of the page. Without `status` no filter is sent at all.
  const found = async (search: string, status?: string[], more: object = {}) => {
    const filters = status ? [{ key: 'status', values: status }] : []
    const page = await manage(operator, 'get_all_users', { search, filters, ...more })
    return page.users.map(({ id }) => id)
  }
  for (const search of [
    'x-naidoo',
    cashier.email.toUpperCase(),
    '082 555 0199',
    '0825550199',
    '27825550199',
  ]) {
    expect(await found(search), search).toEqual([cashier.id])
  }
  // The company's name finds its six people, the branch's name one fewer.
  expect(await found(company!)).toHaveLength(6)
  expect(await found(branch!.toUpperCase())).toHaveLength(5)
  // Blocked and verified are no opposites.
  expect(await found(company!, ['blocked'])).toEqual([owner.id])
  // Five of six: only the waiter has lost his confirmation. The blocked owner is among the five.
  expect(await found(company!, ['verified'])).toHaveLength(5)
  expect(await found(company!, ['pending'])).toEqual([waiter.id])
  // Skipping four of six and taking one gives a page of one, while `total` still says 6.
  const {
    total,
    users: page,
    counts,
  } = await manage(operator, 'get_all_users', { search: company, skip: 4, limit: 1 })
  expect([page.length, total]).toEqual([1, 6])
  expect(counts).toMatchObject({ blocked: 1, all: expect.any(Number) })
  // The counts cover the whole directory and not the search, so `all` exceeds the six who were
  // found.
  expect(counts.all).toBeGreaterThan(6)
})

it('is the operator’s alone, and Super Admins are changed by Super Admins', async () => {
  const { customer_admin: owner, cashier } = tenant.people
  const support = await newPerson(backend, 'global_admin')
  const asOwner = await clientFor(backend, owner)
  const asSupport = await clientFor(backend, support)
  const reason = 'x'
  // Each row holds who asks, for what, with which fields, and a part of the refusal he must read.
  // The rows go from people outside the platform, through support reaching above itself or at
  // itself, to moves that make no sense even for a Super Admin.
  const cases: [Client, string, object, string][] = [
    [asOwner, 'get_all_users', {}, 'Only administrators of the platform'],
    [asOwner, 'get_audit_log', {}, 'Only administrators of the platform'],
    [asOwner, 'block_user', { userId: cashier.id, reason }, 'Only administrators of the platform'],
    [asOwner, 'hard_delete_user', { userId: cashier.id }, 'Only administrators of the platform'],
    [asSupport, 'block_user', { userId: cashier.id, reason: '  ' }, 'give a reason'],
    [asSupport, 'block_user', { userId: superAdmin.id, reason }, 'may not change this person'],
    [asSupport, 'set_pin', { userId: superAdmin.id, pin: '7302' }, 'may not change this person'],
    [asSupport, 'block_user', { userId: support.id, reason }, 'may not block yourself'],
    [asSupport, 'hard_delete_user', { userId: support.id }, 'may not delete yourself'],
    [asSupport, 'reassign_user', { userId: support.id, newCustomerId: tenant.id }, 'may not move yourself'],
    [operator, 'reassign_user', { userId: support.id, newCustomerId: tenant.id }, 'belong to no client'],
    [operator, 'reassign_user', { userId: cashier.id, newCustomerId: randomUUID() }, 'isn’t active'],
  ]
  for (const [client, action, fields, words] of cases) {
    expect((await manage(client, action, fields)).error, action).toContain(words)
  }
  // The ordinary `delete-user` function must refuse as well, or it would be a way around the
  // directory.
  const { data } = await asSupport.functions.invoke('delete-user', { body: { userId: superAdmin.id } })
  expect(data.error).toContain('may not change this person')
  const [listed] = (await manage(asSupport, 'get_all_users', { search: superAdmin.email })).users
  expect(listed).toMatchObject({ is_protected: true })
})

it('is the only way by which support changes roles, ways in and the log of it', async () => {
  const support = await newPerson(backend, 'global_admin')
  const asSupport = await clientFor(backend, support)
  // Leaves an entry in the log, so that the attempt to delete entries below has something it could
  // hit.
  await manage(operator, 'verify_email', { userId: tenant.people.cashier.id })
  const key = { credential_id: 'own', public_key: 'own', user_id: superAdmin.id }
  const reached = await Promise.all([
    asSupport.from('user_roles').update({ role: 'super_admin' }).eq('user_id', support.id).select('id'),
    asSupport.from('user_roles').delete().eq('user_id', superAdmin.id).select('id'),
    asSupport.from('webauthn_credentials').insert(key).select('id'),
    asSupport.from('profiles').update({ phone: '+27825550100' }).eq('id', superAdmin.id).select('id'),
    asSupport.from('audit_logs').delete().eq('table_name', 'user_directory').select('id'),
  ])
  // Each request asks for the rows it changed. An error gives null and a silent filter gives an
  // empty list, and both count as nothing reached.
  expect(reached.flatMap(({ data }) => data ?? [])).toEqual([])
})

it('believes no entry in its log but its own', async () => {
  const { cashier, waiter } = tenant.people
  const neighbour = await newTenant(backend)
  // Who was moved goes on under another id, which is found here.
  const { error } = await (await clientFor(backend, cashier)).from('audit_logs').insert({
    action_type: 'reassign_user',
    table_name: 'user_directory',
    record_id: waiter.id,
    user_id: cashier.id,
    customer_id: tenant.id,
    new_data: { moved_to: neighbour.people.customer_admin.id },
  })
  // 42501 is PostgreSQL's code for insufficient privilege: the database itself turns the forged
  // entry away, though the cashier names himself and his own company in it.
  expect(error?.code).toBe('42501')
})

it('keeps the last Super Admin who can sign in', async () => {
  // Shuts out whoever else holds the role for an hour, so that `superAdmin` is the only one who
  // can sign in. The ids are kept to undo this at the end.
  const own = await rows<{ id: string }>(
    `update auth.users set banned_until = now() + interval '1 hour'
     where id in (select user_id from user_roles where role = 'super_admin') and id <> $1 returning id`,
    superAdmin.id,
  )
  const second = await newPerson(backend, 'super_admin')
  // The client is made before the confirmation is taken away in the next line. The second Super
  // Admin can still act on his open session, but doesn't count as one who could sign in.
  const other = await clientFor(backend, second)
  await rows(`update auth.users set email_confirmed_at = null where id = $1`, second.id)
  for (const action of ['block_user', 'hard_delete_user']) {
    const { error } = await manage(other, action, { userId: superAdmin.id, reason: 'x' })
    expect(error).toBe('This is the last Super Admin who can sign in.')
  }
  // The other way round it is allowed, because the one who can sign in remains.
  expect(await manage(operator, 'block_user', { userId: second.id, reason: 'x' })).toMatchObject({
    success: true,
  })
  // The backend is shared with the tests that follow, so the lockout must not outlast this one.
  await rows(
    'update auth.users set banned_until = null where id = any ($1)',
    own.map(({ id }) => id),
  )
})

it('blocks, lets in again, mails a new password, and writes down who did it', async () => {
  const { branch_manager: manager } = tenant.people
  const { id: userId } = manager
  await manage(operator, 'block_user', { userId, reason: 'Left with the keys' })
  expect(await signIn(manager)).toBe('user_banned')
  expect((await manage(operator, 'reset_password', { userId })).error).toContain('is blocked')
  await manage(operator, 'unblock_user', { userId })
  await manage(operator, 'reset_password', { userId })
  // Exactly one mail, though a reset was asked for twice: the one refused during the block sent
  // nothing.
  expect(await messagesTo(backend, manager.email)).toMatchObject([
    { body: expect.stringContaining('type=recovery') },
  ])
  const performer = superAdmin.fullName
  // Newest first, and three entries for four requests, because the refused reset isn't logged.
  expect(await logOf(userId)).toMatchObject([
    { action: 'reset_password', performer },
    { action: 'unblock_user', performer },
    { action: 'block_user', performer, target: manager.email, details: { reason: 'Left with the keys' } },
  ])
})

describe('somebody whose sales still wait on a till', () => {
  // Reads the names as the company's owner sees them on his sales, one for each sale, so a sale
  // that lost its link to a person would show as undefined.
  const waiterOf = async (company: Tenant) => {
    const owner = await clientFor(backend, company.people.customer_admin)
    const { data } = await owner.from('sales').select('total_amount, waiter:profiles!waiter_id (full_name)')
    return data?.map(({ waiter }) => waiter?.full_name)
  }

  it('is deleted for good: they arrive, name nobody, and his address is free', async () => {
    const shop = await openShop(backend)
    const { cashier } = shop.tenant.people
    const sale = () => newSale(shop, { waiter_id: cashier.id, user_id: cashier.id })
    // Three sales are made out in the cashier's name and held back, while a fourth is synced at
    // once. After the deletion the three arrive, and all four must show the placeholder name.
    const waiting = [sale(), sale(), sale()]
    await shop.ask('sync_sale', { item: sale() })
    await manage(operator, 'reset_password', { userId: cashier.id })
    // The log of mails holds his address too, so it is looked at before and after: one entry for
    // the reset, then none.
    const mails = () =>
      rows('select template_name from email_audit_log where recipient_email = $1', cashier.email)
    expect(await mails()).toEqual([{ template_name: 'password_reset' }])
    await manage(operator, 'hard_delete_user', { userId: cashier.id })
    expect(await mails()).toEqual([])
    for (const item of waiting) expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true })
    expect(await waiterOf(shop.tenant)).toEqual(Array(4).fill('Deleted person'))
    const left = await rows<{ text: string }>(
      'select to_jsonb(profiles)::text as text from profiles where id = $1',
      cashier.id,
    )
    // The profile row stays for the sales to point at, but the whole row as text may contain
    // neither his name nor his address.
    expect(left[0]!.text).not.toMatch(new RegExp(`${cashier.fullName}|${cashier.email}`))
    // Gathers the entries about him and the company's security log as plain text, so that his name
    // is found in whatever field it might hide.
    const written = await rows<{ text: string }>(
      `select new_data::text as text from audit_logs where record_id = $1
       union all select to_jsonb(risk)::text from security_audit_log as risk where tenant_id = $2`,
      cashier.id,
      shop.tenant.id,
    )
    expect(written.filter(({ text }) => text.includes(cashier.fullName))).toEqual([])
    // Inviting somebody with the same address shows that it is free again.
    const again = {
      ...{ fullName: 'New', role: 'branch_user', email: cashier.email, waiterCode: null },
      ...{ customerId: shop.tenant.id, branchId: shop.tenant.branchId },
    }
    const { data } = await operator.functions.invoke('invite-staff', { body: again })
    expect(data).toMatchObject({ success: true })
  })

  it('moves to another client with address and password, and leaves his name, his rights and his code behind', async () => {
    const shop = await openShop(backend)
    const { branch_manager: manager } = shop.tenant.people
    // Made out before the move but synced only after it, so it arrives naming a person who has
    // left the company.
    const waiting = newSale(shop, { waiter_id: manager.id, user_id: manager.id })
    await shop.ask('sync_sale', { item: newSale(shop, { waiter_id: manager.id, user_id: manager.id }) })
    // A right granted in the old company, which must not travel with him: `grants` is counted as 0
    // below.
    await rows(
      `insert into user_permissions (user_id, permission, customer_id) values ($1, 'void_transactions', $2)`,
      manager.id,
      shop.tenant.id,
    )
    const before = await clientFor(backend, manager)
    const there = { newCustomerId: tenant.id, newBranchId: tenant.branchId }
    // The second time because the first answer was lost.
    for (let press = 0; press < 2; press++) {
      expect(await manage(operator, 'reassign_user', { userId: manager.id, ...there })).toMatchObject({
        success: true,
      })
    }
    // His old page must show nothing of the former company. A refused request has null data and
    // counts as nothing too.
    expect((await before.from('sales').select('id')).data ?? []).toEqual([])
    await shop.ask('sync_sale', { item: waiting })
    expect(await waiterOf(shop.tenant)).toEqual([manager.fullName, manager.fullName])

    // The old address and password still open an account, now with the new company's branch as the
    // only one in sight.
    const page = (await signIn(manager)) as Client
    expect((await page.from('branches').select('id')).data).toEqual([{ id: tenant.branchId }])
    const { data } = await page.auth.getUser()
    // Taken from the sign-in and not from `manager.id`, because the account goes on under another
    // id after the move.
    const { id } = data.user!
    expect(
      await rows(
        `select waiter_code, role, (select count(*)::integer from user_permissions where user_id = $1) as grants
         from profiles join user_roles on user_id = profiles.id where profiles.id = $1`,
        id,
      ),
    ).toEqual([{ waiter_code: null, role: 'branch_manager', grants: 0 }])
    expect(await logOf(id)).toHaveLength(2)
    // Within one company he stays who he is.
    await manage(operator, 'reassign_user', { userId: id, newCustomerId: tenant.id })
    // The move named no branch, so the assignment ends with none, and the row is found under the
    // id he had before.
    expect(await rows('select branch_id from user_assignments where user_id = $1', id)).toEqual([
      { branch_id: null },
    ])
    // Deleted for good, he is named nowhere: neither here nor where he was before.
    await manage(operator, 'hard_delete_user', { userId: id })
    expect(await waiterOf(shop.tenant)).toEqual(['Deleted person', 'Deleted person'])
  })
})

it('takes for an orphan only who lacks his other half, and deletes nobody else as one', async () => {
  const { branch_user: halved, cashier, waiter } = tenant.people
  // Both lose their account and keep their profile. The cashier then gets an internal staff
  // address, which marks a person who isn't meant to have an account, so only `halved` is an
  // orphan.
  await rows('delete from auth.users where id = any ($1)', [halved.id, cashier.id])
  await rows(`update profiles set email = id || '@staff.internal' where id = $1`, cashier.id)
  // Makes an account without a profile, of a given age. Two days old it counts as an orphan, one
  // hour old it doesn't yet, since its other half may still be on the way.
  const account = async (age: string) => {
    const [made] = await rows<{ id: string }>(
      `insert into auth.users (email, created_at) values ($1, now() - $2::interval) returning id`,
      `${randomUUID()}@example.co.za`,
      age,
    )
    return made!.id
  }
  const old = await account('2 days')
  const fresh = await account('1 hour')
  const listed = async () => {
    const { auth_orphans, profile_orphans } = await manage(operator, 'detect_orphans')
    return [...auth_orphans, ...profile_orphans].map(({ id }) => id)
  }
  const all = await listed()
  expect(all).toEqual(expect.arrayContaining([old, halved.id]))
  // Neither kind of deletion may work on these three, even when the caller claims the wrong kind.
  for (const id of [cashier.id, fresh, waiter.id]) {
    expect(all).not.toContain(id)
    for (const orphanType of ['auth', 'profile']) {
      expect((await manage(operator, 'delete_orphan', { userId: id, orphanType })).error).toContain(
        'no orphan',
      )
    }
  }
  await manage(operator, 'delete_orphan', { userId: old, orphanType: 'auth' })
  await manage(operator, 'delete_orphan', { userId: halved.id, orphanType: 'profile' })
  // Asks for the list afresh each time, so it shows the state after both deletions.
  for (const id of [old, halved.id]) expect(await listed()).not.toContain(id)
})

// Runs only where DATABASE_URL is set, since the two requests have to meet on a real server.
describe.runIf(process.env.DATABASE_URL)('two operators in the same moment', () => {
  it('leave one state and two entries', async () => {
    // Kept to be put back in `finally`, because `afterAll` closes whatever `backend` then holds.
    const first = backend
    backend = await startServerBackend()
    try {
      const [one, two] = [await newPerson(backend, 'super_admin'), await newPerson(backend, 'super_admin')]
      const clients = [await clientFor(backend, one), await clientFor(backend, two)] as const
      // `logOf` asks as `operator`, who must belong to the backend in use.
      operator = clients[0]
      const [from, a, b] = [await newTenant(backend), await newTenant(backend), await newTenant(backend)]
      const { cashier, waiter } = from.people
      const reason = 'x'
      await Promise.all([
        manage(clients[0], 'block_user', { userId: waiter.id, reason }),
        manage(clients[1], 'unblock_user', { userId: waiter.id }),
      ])
      // Either request may win. What counts is that profile and account agree: both blocked or
      // both free.
      const [state] = await rows<{ same: boolean }>(
        `select (blocked_at is null) = (banned_until is null) as same from profiles join auth.users using (id) where id = $1`,
        waiter.id,
      )
      expect(state).toEqual({ same: true })
      expect(await logOf(waiter.id)).toHaveLength(2)
      const moves = await Promise.all([
        manage(clients[0], 'reassign_user', { userId: cashier.id, newCustomerId: a.id }),
        manage(clients[1], 'reassign_user', { userId: cashier.id, newCustomerId: b.id }),
      ])
      expect(moves).toMatchObject([{ success: true }, { success: true }])
      // Looked up by address, because a move to another company changes the id. Both moves report
      // success, yet he may end up in one place only.
      const places = await rows(
        `select customer_id from user_assignments join auth.users on users.id = user_id where email = $1`,
        cashier.email,
      )
      expect(places).toHaveLength(1)
      expect(await rows(`select from audit_logs where action_type = 'reassign_user'`)).toHaveLength(2)
      // Of two who shut each other out one is left.
      await rows(`delete from user_roles where role = 'super_admin' and user_id <> all ($1)`, [
        one.id,
        two.id,
      ])
      // The loser may be refused in the reply or fail outright, having just been blocked himself,
      // so rejections are tolerated here and only the outcome is judged.
      await Promise.allSettled([
        manage(clients[0], 'block_user', { userId: two.id, reason }),
        manage(clients[1], 'block_user', { userId: one.id, reason }),
      ])
      expect(
        await rows('select from profiles where id = any ($1) and blocked_at is null', [one.id, two.id]),
      ).toHaveLength(1)
    } finally {
      await backend.close()
      backend = first
    }
  })
})
