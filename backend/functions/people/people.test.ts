/*
 * Calls the staff functions by name through signed-in clients and checks their replies, the mails
 * sent and the rows left in the tables. Before each test a new tenant and a client for its
 * customer administrator go into shared variables, which the helpers read only when they are
 * called. A refusal comes back as an error text in the reply, so most tests compare that text, and
 * its absence means success. The grant calculation is tested directly, without a client. The last
 * group swaps the shared backend for another one, so a test placed after it would run on that one.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { createAccount } from '../../auth/accounts'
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
import { softwareKey } from '../biometrics/softwareKey'
import { newSale, openShop } from '../sync-terminal-data/fixtures'
import { changeOfGrants } from './grants'

let backend: Backend
let tenant: Tenant
let owner: Client
beforeAll(async () => {
  backend = await startTestBackend()
})
// Reads the variable when the hook runs, so it closes whichever backend is current by then, also
// the one that the last group puts in place.
afterAll(() => backend.close())
// Tests hire with the same fixed codes, such as 84271, and tenants come with fixed PINs, such as
// 4101. A tenant for each test keeps them from colliding on the shared backend.
beforeEach(async () => {
  tenant = await newTenant(backend)
  owner = await clientFor(backend, tenant.people.customer_admin)
})

/**
 * Goes to the database directly, past the functions and their checks, to prepare a state or to
 * read what was written. Rules of the database itself still apply, as the PIN test for two
 * companies shows.
 */
const rows = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** Its reply, or why not. */
async function call(client: Client, name: string, body: object): Promise<Record<string, unknown>> {
  const { data, error } = await client.functions.invoke(name, { body })
  // Only an invocation that failed throws. A refusal is a normal reply whose error field holds the
  // reason.
  if (error) throw error
  return data
}
/**
 * Undefined means that the function did what was asked.
 */
const refusal = async (client: Client, name: string, body: object) => (await call(client, name, body)).error

/**
 * Each call makes a new id, and the functions take the id from the caller: to repeat a request a
 * test must keep the object, to ask for another person it calls again. What is passed in replaces
 * the defaults, also with null.
 */
const newcomer = (more: object = {}) => ({
  id: randomUUID(),
  fullName: 'Nandi Zwane',
  role: 'cashier',
  customerId: tenant.id,
  branchId: tenant.branchId,
  waiterCode: '84271',
  ...more,
})

/**
 * An address belongs to the whole backend and not to one tenant, so the random part keeps tests
 * apart.
 */
const addressOf = (name: string) => `${name}-${randomUUID().slice(0, 8)}@example.co.za`

describe('a new member of staff', () => {
  it('is there once, however often the answer is lost, and only as what was asked for', async () => {
    const cashier = newcomer()
    const { userId } = await call(owner, 'invite-staff', cashier)
    expect(await call(owner, 'invite-staff', cashier)).toMatchObject({ success: true, userId })
    // The same id with another code is no repetition: replying with success would hide that the
    // code asked for was not stored.
    expect(await refusal(owner, 'invite-staff', { ...cashier, waiterCode: '84272' })).toContain(
      'added already',
    )
    expect(
      await rows('select from profiles where customer_id = $1 and waiter_code = $2', tenant.id, '84271'),
    ).toHaveLength(1)
  })

  it('gets a way in by e-mail where the role needs one, and is found again by the same request', async () => {
    const email = addressOf('manager')
    const manager = newcomer({ role: 'branch_manager', email, waiterCode: null })
    for (let press = 0; press < 2; press++) {
      expect(await call(owner, 'invite-staff', manager)).toMatchObject({ userId: manager.id })
    }
    const mails = await messagesTo(backend, email)
    // Two presses and one mail: the repeated request finds the person and sends nothing. A new id
    // with the same address, below, counts as somebody else and is refused.
    expect(mails).toHaveLength(1)
    expect(mails[0]!.body).toContain('accept-invite')
    expect(await refusal(owner, 'invite-staff', { ...manager, id: randomUUID() })).toContain(
      'already exists in the system',
    )
    expect(await call(owner, 'resend-invite', { userId: manager.id })).toMatchObject({ success: true })
    expect(await messagesTo(backend, email)).toHaveLength(2)
  })

  it('can be invited once a promotion takes him off the floor, where he needed no way in', async () => {
    const email = addressOf('promoted')
    const { id: userId } = newcomer()
    await call(owner, 'invite-staff', newcomer({ id: userId, email }))
    // A cashier signs in with a code, so there is nothing to invite him to, although he has an
    // address. The same holds as a waiter; only the step to branch manager makes an invitation
    // possible. That is why one mail is expected at the end, the one sent by the resend.
    expect(await refusal(owner, 'resend-invite', { userId })).toContain('needs no invitation')
    expect(await call(owner, 'update-user-role', { userId, newRole: 'waiter' })).toMatchObject({
      message: 'Role updated successfully',
    })
    expect(await call(owner, 'update-user-role', { userId, newRole: 'branch_manager' })).toMatchObject({
      message: expect.stringContaining('Resend the invitation'),
    })
    expect(await call(owner, 'resend-invite', { userId })).toMatchObject({ success: true })
    expect(await messagesTo(backend, email)).toHaveLength(1)
  })

  it('is refused where he would stand on no list, have no way in or a code of somebody else', async () => {
    // Each case changes a newcomer who would otherwise be accepted just enough to be refused. The
    // text is both what the reply must contain and the label shown when the check fails.
    const cases: [string, object][] = [
      ['Select a branch', { branchId: null }],
      ['needs a login code', { waiterCode: null }],
      ['Email is required', { role: 'branch_user' }],
      ['too easy', { waiterCode: '111111' }],
      ['PIN 4101 is already in use', { waiterCode: '4101' }],
      ['you have no permission', { customerId: (await newTenant(backend)).id, branchId: '__all__' }],
    ]
    for (const [reason, more] of cases) {
      expect(await refusal(owner, 'invite-staff', newcomer(more)), reason).toContain(reason)
    }
  })
})

describe('an address', () => {
  // Takes the tenant as a parameter because these tests let two companies ask for the same
  // address, while newcomer by itself fills in the shared one.
  const manager = (at: Tenant, email: string) => ({
    ...newcomer({ role: 'branch_manager', email, waiterCode: null }),
    customerId: at.id,
    branchId: at.branchId,
  })

  it('that nobody has proved keeps no other company from inviting its owner', async () => {
    const other = await newTenant(backend)
    const neighbour = await clientFor(backend, other.people.customer_admin)
    const email = addressOf('accountant')
    // A cashier's gets no mail.
    const cashier = newcomer({ email })
    expect(
      await refusal(neighbour, 'invite-staff', {
        ...manager(other, email),
        role: 'cashier',
        waiterCode: '84273',
      }),
    ).toBeUndefined()
    expect(await refusal(owner, 'invite-staff', cashier)).toBeUndefined()
    // Inside one company the address does name one person: another id is refused even with a free
    // code.
    expect(
      await refusal(owner, 'invite-staff', { ...cashier, id: randomUUID(), waiterCode: '84274' }),
    ).toContain('already exists in the system')

    const mailed = addressOf('mailed')
    const invited = manager(tenant, mailed)
    await call(owner, 'invite-staff', invited)
    // Marking the address as verified from within the company does not reserve it for good. The
    // neighbour is refused at first, and gets through once the account has gone unchanged for a
    // day.
    await call(owner, 'manage-user', { action: 'verify_email', userId: invited.id })
    const wanted = manager(other, mailed)
    expect(await refusal(neighbour, 'invite-staff', wanted)).toContain('already exists in the system')
    // Makes the account a day old instead of waiting for it. Without this the request below would
    // be refused like the one before.
    await rows(`update auth.users set updated_at = now() - interval '1 day' where email = $1`, mailed)
    expect(await refusal(neighbour, 'invite-staff', wanted)).toBeUndefined()

    // Whoever signs up has only typed it.
    const typed = addressOf('typed')
    const { id } = await createAccount(backend.context.db, { email: typed, password: 'five-to-launch' })
    await rows('insert into internal.sign_ups values ($1, null, $2, $2, now())', id, typed)
    expect(await refusal(owner, 'invite-staff', manager(tenant, typed))).toBeUndefined()

    // The first company still has its manager, and may ask again once nobody else waits for him.
    expect(await refusal(owner, 'resend-invite', { userId: invited.id })).toContain(
      'already exists in the system',
    )
    // Dismissing the neighbour's manager releases the address, so the same resend that was refused
    // just before now succeeds.
    expect(await refusal(neighbour, 'delete-user', { userId: wanted.id })).toBeUndefined()
    expect(await refusal(owner, 'resend-invite', { userId: invited.id })).toBeUndefined()
  })

  it('gets five invitations a day, and one question for a phone', async () => {
    const email = addressOf('flooded')
    const invited = manager(tenant, email)
    await call(owner, 'invite-staff', invited)
    const again = () => refusal(owner, 'resend-invite', { userId: invited.id })
    // Counting starts at 2 because the hiring above sent the first invitation. Mails 2 to 5 pass
    // and the sixth is refused.
    for (let mail = 2; mail <= 5; mail++) expect(await again()).toBeUndefined()
    expect(await again()).toContain('invited several times today')

    const ask = () => call(owner, 'notify-users-missing-phone', {})
    expect(await ask()).toMatchObject({ success: true })
    // Each person is asked at most once a day, whoever presses. On the second press people without
    // a number are still found but none is mailed, and that case is a refusal and not a success
    // with zero sent.
    expect(await ask()).toMatchObject({ success: false, error: expect.stringContaining('e-mailed today') })
    // Five invitations and one question for the phone. The refused sixth invitation and the second
    // question add nothing.
    expect(await messagesTo(backend, email)).toHaveLength(6)
  })
})

describe('whoever may manage users at one branch', () => {
  let manager: Client
  let boss: Person
  beforeEach(async () => {
    boss = tenant.people.branch_manager
    // Writes two rows for the one branch. The first right lets him manage people there, the second
    // is one that he can pass on; the cases below also try a right that he does not hold.
    await rows(
      `insert into user_permissions (user_id, permission, customer_id, branch_id)
       select $1, unnest(array['manage_users', 'void_transactions']), $2, $3`,
      boss.id,
      tenant.id,
      tenant.branchId,
    )
    manager = await clientFor(backend, boss)
  })

  it('hires, promotes and dismisses below himself, and gives what he holds there', async () => {
    const { cashier, customer_admin, waiter } = tenant.people
    const at = { user_id: cashier.id, customer_id: tenant.id }
    const here = { ...at, branch_id: tenant.branchId, apply_to_all_branches: false }
    // Function, request and expected reason, where undefined means allowed. The reasons tell which
    // check refused: "may not change this person" comes from administeredPerson, "may not make
    // anybody" from mustMayAppoint, "may not give or take" from mustMayGive. The last one writes
    // underscores as spaces, so pay_staff reads "pay staff".
    const cases: [string, object, string | undefined][] = [
      ['invite-staff', newcomer(), undefined],
      [
        'invite-staff',
        newcomer({ waiterCode: '84275', branchId: '__all__' }),
        'who works for the whole company',
      ],
      [
        'invite-staff',
        newcomer({ role: 'branch_manager', email: addressOf('equal') }),
        'may not make anybody',
      ],
      ['update-user-role', { userId: cashier.id, newRole: 'waiter' }, undefined],
      ['update-user-role', { userId: cashier.id, newRole: 'customer_admin' }, 'may not make anybody'],
      ['update-user-role', { userId: boss.id, newRole: 'customer_admin' }, 'may not change this person'],
      ['set-user-permissions', { ...here, permissions: ['void_transactions'] }, undefined],
      ['set-user-permissions', { ...here, permissions: ['pay_staff'] }, 'may not give or take "pay staff"'],
      ['set-user-permissions', { ...here, branch_id: null, permissions: [] }, 'Select a branch first'],
      ['set-user-branch-access', { ...at, customer_level: true, branch_ids: [] }, 'for the whole company'],
      ['set-user-branch-access', { ...at, customer_level: false, branch_ids: [] }, 'at least one branch'],
      ['manage-user', { action: 'set_pin', userId: customer_admin.id, pin: '7302' }, 'may not change'],
      [
        'manage-user',
        { action: 'update_profile', userId: customer_admin.id, updates: { phone: '0821112222' } },
        'may not',
      ],
      ['manage-user', { action: 'verify_email', userId: boss.id }, 'may not verify your own'],
      ['delete-user', { userId: customer_admin.id }, 'may not change'],
      ['delete-user', { userId: boss.id }, 'may not delete yourself'],
      ['delete-user', { userId: waiter.id }, undefined],
    ]
    // The cases run in turn on one tenant, so an allowed one changes what the later ones meet: the
    // cashier is a waiter once his promotion has passed.
    for (const [name, body, reason] of cases) {
      const error = await refusal(manager, name, body)
      if (reason) expect(error, `${name} ${JSON.stringify(body)}`).toContain(reason)
      else expect(error, name).toBeUndefined()
    }
  })
})

describe('two administrators with the same old page', () => {
  // A function and not a value: the tenant exists only once the hook before each test has run,
  // which is after this body was evaluated.
  const id = () => tenant.people.cashier.id

  it('give and take only the rights that each of them has changed', async () => {
    // permissions is the whole list as the page shows it, changed names the rights that were
    // touched on it. For a touched right the list says whether it is given or taken.
    const save = (permissions: string[], changed?: string[]) =>
      call(owner, 'set-user-permissions', {
        ...{ user_id: id(), customer_id: tenant.id, apply_to_all_branches: true },
        ...{ permissions, changed },
      })
    const held = async () =>
      (
        await rows<{ permission: string }>(
          'select permission from user_permissions where user_id = $1 order by permission',
          id(),
        )
      ).map(({ permission }) => permission)
    await save(['save_open_invoice', 'void_transactions'])
    // save_open_invoice was touched and is missing from the list, so it is taken. The next save
    // comes from a page that still lists it, but touched only sell_gift_cards: that one is added,
    // and save_open_invoice stays away.
    await save(['void_transactions'], ['save_open_invoice'])
    await save(['save_open_invoice', 'void_transactions', 'sell_gift_cards'], ['sell_gift_cards'])
    expect(await held()).toEqual(['sell_gift_cards', 'void_transactions'])
    // A page of an earlier release knows only the whole list.
    await save(['void_transactions'])
    expect(await held()).toEqual(['void_transactions'])
  })

  it('open no store again that one of them has closed to somebody', async () => {
    const [pretoria, durban] = await Promise.all(
      ['Pretoria', 'Durban'].map(async (name) => {
        const made = await rows<{ id: string }>(
          'insert into branches (customer_id, name, code) values ($1, $2, $2) returning id',
          tenant.id,
          name,
        )
        return made[0]!.id
      }),
    )
    // seen is the list of branches that the page had loaded. It is compared with where the person
    // works now, before anything is replaced.
    const save = (branch_ids: (string | undefined)[], seen?: (string | undefined)[]) =>
      refusal(owner, 'set-user-branch-access', {
        ...{ user_id: id(), customer_id: tenant.id, customer_level: false },
        ...{ branch_ids, seen },
      })
    const home = tenant.branchId
    expect(await save([pretoria], [home])).toBeUndefined()
    // This page still believes in the home branch, while the save before has moved him to
    // Pretoria. Accepting it would open the home branch again. With the current list as seen, the
    // next save passes; without seen, as in the last one, nothing is compared.
    expect(await save([home, durban], [home])).toContain('Somebody else has changed where')
    expect(await save([pretoria, durban], [pretoria])).toBeUndefined()
    expect(await save([home])).toBeUndefined()
  })
})

describe('somebody who is dismissed', () => {
  it('leaves his name on old sales and on those that still wait, and nothing else', async () => {
    const shop = await openShop(backend)
    const boss = await clientFor(backend, shop.tenant.people.customer_admin)
    const { branch_manager: gone } = shop.tenant.people
    // Signed in before the dismissal, to show what a page left open can still do afterwards.
    const openPage = await clientFor(backend, gone)
    const sale = (): Parameters<typeof newSale>[1] => ({ waiter_id: gone.id, user_id: gone.id })
    // Made now and sent only after the dismissal, like a sale that waited on a till.
    const waiting = newSale(shop, sale())
    await shop.ask('sync_sale', { item: newSale(shop, sale()) })
    // Proves that he could read sales before. Otherwise the empty result after the dismissal would
    // show nothing.
    expect((await openPage.from('sales').select('id')).data).toHaveLength(1)

    // The second time because the first answer was lost.
    for (let press = 0; press < 2; press++) {
      expect(await call(boss, 'delete-user', { userId: gone.id })).toMatchObject({ ok: true })
    }
    // An error without data and an empty list both count, as either way he sees no sale.
    expect((await openPage.from('sales').select('id')).data ?? []).toEqual([])
    const rename = { full_name: 'Somebody else' }
    // The outcome is not looked at here: the sales read further down must still carry his old
    // name, which fails if this update took effect.
    await openPage.from('profiles').update(rename).eq('id', gone.id)
    const self = { action: 'update_profile', userId: gone.id, updates: rename }
    // Nor does the page that he left open make him another way in.
    const { registration } = softwareKey()
    for (const [name, body] of [
      ['manage-user', self],
      ['register-passkey', registration],
    ] as const) {
      // Invoked directly and not through call, which would throw the error before the status could
      // be compared.
      expect((await openPage.functions.invoke(name, { body })).response?.status, name).toBe(401)
    }
    expect(await shop.ask('sync_sale', { item: waiting })).toMatchObject({ ok: true })
    const { data } = await boss
      .from('sales')
      .select('waiter:profiles!waiter_id (full_name, email, waiter_code)')
    // Both sales, the one sent before and the one sent after the dismissal, still name him. His
    // address and code are gone from the profile, which is what lets the same address be invited
    // again below under a new id.
    const waiter = { full_name: gone.fullName, email: null, waiter_code: null }
    expect(data).toEqual([{ waiter }, { waiter }])

    const again = {
      ...newcomer({ role: 'branch_manager', email: gone.email }),
      customerId: shop.tenant.id,
      branchId: shop.tenant.branchId,
    }
    expect(await call(boss, 'invite-staff', again)).toMatchObject({ success: true })
  })

  it('is never the last administrator, who is neither demoted nor sent to one branch', async () => {
    const { customer_admin: admin, cashier } = tenant.people
    // Somebody from outside the company has to try the deletion: nobody may delete himself, so the
    // administrator's own attempt would be refused for another reason.
    const operator = await clientFor(backend, await newPerson(backend, 'global_admin'))
    const branch = {
      user_id: admin.id,
      customer_id: tenant.id,
      customer_level: false,
      branch_ids: [tenant.branchId],
    }
    const losses: [Client, string, object][] = [
      [owner, 'update-user-role', { userId: admin.id, newRole: 'cashier' }],
      [owner, 'set-user-branch-access', branch],
      [operator, 'delete-user', { userId: admin.id }],
    ]
    for (const [client, name, body] of losses) {
      expect(await refusal(client, name, body), name).toContain('last administrator of the company')
    }
    await clientFor(backend, cashier)
    // The order matters. The cashier first gets the role and then the whole company, and only then
    // is there a second administrator, so that the first can be demoted.
    for (const [name, body] of [
      ['update-user-role', { userId: cashier.id, newRole: 'customer_admin' }],
      ['set-user-branch-access', { ...branch, user_id: cashier.id, customer_level: true }],
      ['update-user-role', { userId: admin.id, newRole: 'cashier' }],
    ] as const) {
      expect(await refusal(owner, name, body), name).toBeUndefined()
    }
  })
})

describe('a PIN', () => {
  it('is given to twenty people in a row by an owner, and tried for one by a franchisee five times', async () => {
    const { cashier, branch_user } = tenant.people
    const give = (client: Client, pin: number) =>
      refusal(client, 'manage-user', { action: 'set_pin', userId: cashier.id, pin: String(pin) })
    // 6101 to 6120 are twenty changes without a refusal. The franchisee below gets five, 6201 to
    // 6205, and the sixth is refused though nobody was given that number.
    for (let pin = 6101; pin <= 6120; pin++) expect(await give(owner, pin)).toBeUndefined()
    await rows(`update user_roles set role = 'franchisee_admin' where user_id = $1`, branch_user.id)
    const franchisee = await clientFor(backend, branch_user)
    for (let pin = 6201; pin <= 6205; pin++) expect(await give(franchisee, pin)).toBeUndefined()
    expect(await give(franchisee, 6206)).toContain('Too many')
  })

  it('of the owner is not found by hiring somebody with every number there is', async () => {
    const { branch_user } = tenant.people
    await rows(`update user_roles set role = 'franchisee_admin' where user_id = $1`, branch_user.id)
    const franchisee = await clientFor(backend, branch_user)
    // Each hire is a new person with a free number. A refusal for a number in use would reveal
    // that somebody has it, so hiring is limited too: 6301 to 6325 are 25 tries, and the next is
    // refused.
    const hire = (pin: number) => refusal(franchisee, 'invite-staff', newcomer({ waiterCode: String(pin) }))
    for (let pin = 6301; pin <= 6325; pin++) expect(await hire(pin), String(pin)).toBeUndefined()
    expect(await hire(6326)).toContain('Too many')
  })

  it('names one person also where somebody works for two companies', async () => {
    const other = await newTenant(backend)
    const { id: sub } = await newPerson(backend, 'global_admin')
    // Only an operator links somebody to a second company.
    const link = () =>
      backend.context.db.transaction(async (sql) => {
        // The claims tell the database who is acting. The last argument limits them to the
        // transaction, so the insert must run in the same one.
        await sql.query(`select set_config('request.jwt.claims', $1, true)`, [JSON.stringify({ sub })])
        await sql.query('insert into user_assignments (user_id, customer_id) values ($1, $2)', [
          tenant.people.cashier.id,
          other.id,
        ])
      })
    // The cashier's PIN is also held by somebody in the other company, so the link itself is
    // refused. After he gets 7302 it succeeds, and from then on nobody in the other company can
    // take 7302 either: the rule holds from both sides.
    await expect(link()).rejects.toThrow('PIN 4102 is already in use')
    await rows(`update profiles set waiter_code = '7302' where id = $1`, tenant.people.cashier.id)
    await link()
    await expect(
      rows(`update profiles set waiter_code = '7302' where id = $1`, other.people.waiter.id),
    ).rejects.toThrow('PIN 7302 is already in use')
  })
})

it('counts the number of a phone as unproved once it changes, and keeps what was not sent', async () => {
  const { cashier } = tenant.people
  const change = (updates: object) =>
    call(owner, 'manage-user', { action: 'update_profile', userId: cashier.id, updates })
  const read = async () =>
    (
      await rows(
        'select full_name, phone, city, phone_mfa_verified_at is not null as proved from profiles where id = $1',
        cashier.id,
      )
    )[0]
  await change({ phone: '082 111 2222', city: 'Paarl' })
  await rows('update profiles set phone_mfa_verified_at = now() where id = $1', cashier.id)
  // The same number written differently, so the proof stays. The empty city is stored as null, and
  // the name, which was not sent, keeps its value.
  await change({ phone: '+27821112222', city: '' })
  expect(await read()).toEqual({
    full_name: cashier.fullName,
    phone: '+27821112222',
    city: null,
    proved: true,
  })
  await change({ phone: '0821113333' })
  expect(await read()).toMatchObject({ phone: '+27821113333', proved: false })
  // Proved once more, so that the next step has something to lose. There he writes to the table
  // himself, without manage-user, and the proof must end on that path as well.
  await rows('update profiles set phone_mfa_verified_at = now() where id = $1', cashier.id)
  const himself = await clientFor(backend, cashier)
  await himself.from('profiles').update({ phone: '+27821114444' }).eq('id', cashier.id).throwOnError()
  expect(await read()).toMatchObject({ phone: '+27821114444', proved: false })
})

it('works out which grants to write', () => {
  const branches = ['a', 'b', 'closed'].map((id) => ({ id, isActive: id !== 'closed' }))
  // Short notation for grants: "sell@a" is a right at branch a, "sell" alone is the right in the
  // whole company, with null as its branch. The filter is needed because splitting an empty text
  // gives one empty entry.
  const grants = (text: string) =>
    text
      .split(' ')
      .filter(Boolean)
      .map((grant) => {
        const [permission, branchId] = grant.split('@')
        return { permission: permission!, branchId: branchId ?? null }
      })
  // With null for at, the wanted rights are for all branches: only open ones gain them, so
  // "closed" gets nothing new, yet a right no longer wanted is removed there too. With a branch,
  // only that one may change. Taking "sell" at a from somebody who has it everywhere removes the
  // company grant and writes it at b and closed instead; in the last case b has its own already,
  // so only closed is added.
  const cases: [held: string, wanted: string, at: string | null, added: string, removed: string][] = [
    ['', 'sell', null, 'sell@a sell@b', ''],
    ['sell@a', 'sell', null, 'sell@b', ''],
    // A branch that opens again finds its people as they were.
    ['sell@a void@b void@closed sell@closed', 'sell', null, 'sell@b', 'void@b void@closed'],
    ['sell', 'sell', null, '', ''],
    ['sell@a void@b', 'void', 'a', 'void@a', 'sell@a'],
    ['sell void@b', '', 'a', 'sell@b sell@closed', 'sell'],
    ['sell sell@b', '', 'a', 'sell@closed', 'sell'],
  ]
  for (const [held, wanted, at, added, removed] of cases) {
    // Arrays are compared in order, so the cases also fix the sequence in which grants are
    // returned.
    expect(
      changeOfGrants(grants(held), wanted.split(' ').filter(Boolean), branches, at),
      `${held} → ${wanted}`,
    ).toEqual({
      added: grants(added),
      removed: grants(removed),
    })
  }
})

describe.runIf(process.env.DATABASE_URL)('in the same moment', () => {
  // Runs before the hook that makes a tenant for each test, so tenant and owner already belong to
  // the new backend. The old one is closed first, since the final hook closes only the one that
  // the variable holds.
  beforeAll(async () => {
    await backend.close()
    backend = await startServerBackend()
  })

  it('somebody is hired by three presses once, and gets nothing any more once he is dismissed', async () => {
    // What overlaps depends on timing, so one round could pass by luck. Each round hires a new
    // person with a code of its own, 84270 to 84274.
    for (let round = 0; round < 5; round++) {
      const person = newcomer({ waiterCode: String(84270 + round) })
      const presses = await Promise.all([1, 2, 3].map(() => call(owner, 'invite-staff', person)))
      expect(presses.map(({ userId }) => userId)).toEqual([person.id, person.id, person.id])

      const at = { user_id: person.id, customer_id: tenant.id }
      // The replies are not compared, as each change may come before or after the dismissal. Only
      // the end state is fixed: in any order no role, assignment or right may remain. For such
      // races findAdministered reads a second time after it has waited for the lock.
      await Promise.all([
        call(owner, 'delete-user', { userId: person.id }),
        call(owner, 'update-user-role', { userId: person.id, newRole: 'waiter' }),
        call(owner, 'set-user-branch-access', { ...at, customer_level: true, branch_ids: [] }),
        call(owner, 'set-user-permissions', {
          ...at,
          branch_id: tenant.branchId,
          apply_to_all_branches: false,
          permissions: ['cash_off'],
        }),
      ])
      for (const table of ['user_roles', 'user_assignments', 'user_permissions']) {
        expect(await rows(`select from ${table} where user_id = $1`, person.id), table).toEqual([])
      }
    }
  })
})
