/*
 * Asks a test backend what people may do, then asks again without a connection to see what was
 * remembered. `core.backendClient` is the switch between the two: `signIn` puts a working client
 * there and `loseConnection` a dead one. The import below supplies the IndexedDB that the
 * remembered answers need. Companies, grants and memory last for the whole run, and the final test
 * counts on the cashier's grants from the first.
 */
import 'fake-indexeddb/auto'
import { createClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import {
  type Backend,
  type Client,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../../backend/testing'
import { checkPermission, checkPermissions, LATER_LIMIT_MS } from './permissions'
import { mergeCachedUserRecord, readCachedUserRecord } from './usersCache'
import { warmUsersCache } from './warmUsersCache'

/**
 * The same object serves as the mocked module, so a client put here later reaches code that was
 * imported long before.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let shop: Tenant
let other: Tenant

/** Nothing listens there. */
const noConnection = createClient('http://127.0.0.1:9', 'key', {
  realtime: { transport: WebSocket as never },
})
// The application's own client gives up as soon.
// biome-ignore lint/complexity/useLiteralKeys: the library offers this to no one but its own classes
noConnection['rest'].retry = false

/**
 * Without a person the client has no session, though the line works. `satisfies` checks the type,
 * which the `unknown` field would let pass.
 */
async function signIn(person?: Person): Promise<void> {
  core.backendClient = (await clientFor(backend, person)) satisfies Client
}
const loseConnection = () => {
  core.backendClient = noConnection
}

/**
 * Company and branch are stored as null when left out, which widens the grant: `print_bill` with
 * neither holds at the shop's branch.
 */
async function grant(person: Person, permission: string, tenant?: Tenant, branchId?: string): Promise<void> {
  await backend.context.db.query(
    'insert into user_permissions (user_id, permission, customer_id, branch_id) values ($1, $2, $3, $4)',
    [person.id, permission, tenant?.id ?? null, branchId ?? null],
  )
}
const setRole = (person: Person, role: string) =>
  backend.context.db.query('update user_roles set role = $2 where user_id = $1', [person.id, role])

const keys = ['process_payment', 'void_transactions', 'print_bill', 'reprint_slip', 'manage_users']
/**
 * A function, because `shop` is filled only in `beforeAll`.
 */
const here = () => ({ tenantId: shop.id, branchId: shop.branchId })
/**
 * Answers in the order of `keys`, so the expected lists must keep that order.
 */
async function granted(person: Person): Promise<string[]> {
  const answer = await checkPermissions(person.id, keys, here(), LATER_LIMIT_MS)
  return keys.filter((key) => answer.granted[key])
}

beforeAll(async () => {
  backend = await startTestBackend()
  shop = await newTenant(backend)
  other = await newTenant(backend)
})
afterAll(() => backend.close())

describe('what somebody may do', () => {
  it('follows the grants of the place, and is remembered without a connection', async () => {
    const { cashier, waiter } = shop.people
    await grant(cashier, 'process_payment', shop, shop.branchId)
    await grant(cashier, 'print_bill')
    await grant(cashier, 'void_transactions', other)
    // The right company but a foreign branch: not enough at the shop's own branch, yet enough
    // below, where no branch is asked for.
    await grant(cashier, 'reprint_slip', shop, other.branchId)
    await signIn(cashier)
    expect(await granted(cashier)).toEqual(['process_payment', 'print_bill'])
    const single = await checkPermission(cashier.id, 'reprint_slip', { tenantId: shop.id }, LATER_LIMIT_MS)
    expect(single).toEqual({ granted: { reprint_slip: true }, confirmed: true })

    loseConnection()
    // The yes to the question without a branch was remembered as well, so there are three here
    // where the backend gave two.
    expect(await granted(cashier)).toEqual(['process_payment', 'print_bill', 'reprint_slip'])
    expect((await checkPermission(cashier.id, 'manage_users', here())).granted.manage_users).toBe(false)
    // Never a yes from nothing.
    expect(await granted(waiter)).toEqual([])
  })

  it('does not come back with the line gone once it was taken away', async () => {
    const { kitchen_user: cook } = shop.people
    await grant(cook, 'print_bill', shop, shop.branchId)
    await signIn(cook)
    expect(await granted(cook)).toEqual(['print_bill'])
    await backend.context.db.query('delete from user_permissions where user_id = $1', [cook.id])
    // This check is needed for more than its result: it replaces the remembered yes before the
    // line goes.
    expect(await granted(cook)).toEqual([])
    loseConnection()
    expect(await granted(cook)).toEqual([])
  })

  it('is everything for an administrator, until the role is taken away', async () => {
    const { customer_admin: admin } = shop.people
    // The last one would keep his role.
    await clientFor(backend, await newPerson(backend, 'customer_admin', { tenantId: shop.id }))
    await signIn(admin)
    expect(await granted(admin)).toEqual(keys)
    loseConnection()
    expect(await granted(admin)).toEqual(keys)

    await setRole(admin, 'branch_user')
    await signIn(admin)
    // Only one key is asked for, yet offline all five must be gone, since they came with the role.
    expect((await checkPermission(admin.id, 'manage_users', here())).granted.manage_users).toBe(false)
    loseConnection()
    expect(await granted(admin)).toEqual([])
  })

  it('is not lost when the session could not be renewed', async () => {
    const { branch_manager: manager } = shop.people
    await grant(manager, 'process_payment')
    await signIn(manager)
    // Only asked so that the answer is remembered.
    await granted(manager)
    await signIn()
    // The remembered yes outlives the missing session, but is marked as unconfirmed.
    expect(await checkPermissions(manager.id, ['process_payment'], here())).toEqual({
      granted: { process_payment: true },
      confirmed: false,
    })
  })

  it('keeps every answer of a screen that asks for several at once', async () => {
    const keys = ['a', 'b', 'c', 'd']
    // All four change the same record at once. If each read it before another had written, the
    // last would keep only its own key.
    await Promise.all(keys.map((key) => mergeCachedUserRecord('u1', 't1', null, { permissions: [key] })))
    expect(await readCachedUserRecord('u1')).toMatchObject({ permissions: keys, customer_id: 't1' })
  })
})

describe('the people of a company, stored ahead', () => {
  it('replace what was remembered, and only as a whole', async () => {
    const { branch_manager: manager, cashier } = shop.people
    // A right the backend never gave the cashier, so its presence shows whether the stored record
    // was replaced.
    await mergeCachedUserRecord(cashier.id, shop.id, null, { permissions: ['manage_users'] })
    await signIn(manager)
    await grant(manager, 'manage_users', shop)
    // Only reads of `user_roles` fail, while the other tables still answer, so the storing breaks
    // off with part of its data in hand.
    core.backendClient = new Proxy(core.backendClient as Client, {
      get: (client, name) => {
        if (name !== 'from') return Reflect.get(client, name)
        return (table: 'profiles') => (table === ('user_roles' as string) ? noConnection : client).from(table)
      },
    })
    await expect(warmUsersCache(here())).rejects.toBeDefined()
    expect((await readCachedUserRecord(cashier.id))?.permissions).toContain('manage_users')

    await signIn(manager)
    // Selects no columns, as only the number of rows matters.
    const { rows: staff } = await backend.context.db.query(
      'select from user_assignments where customer_id = $1',
      [shop.id],
    )
    expect(await warmUsersCache(here())).toBe(staff.length)
    // The planted right is gone. Of the cashier's other grants, `void_transactions` belongs to
    // another company and `reprint_slip` to another branch.
    expect(await readCachedUserRecord(cashier.id)).toMatchObject({
      full_name: cashier.fullName,
      branch_id: shop.branchId,
      roles: ['cashier'],
      // A grant for all companies is seen by its holder alone, who brings it along at the next sign-in.
      permissions: ['process_payment'],
      is_admin: false,
    })
    // Without a company there is nobody to store.
    expect(await warmUsersCache({ tenantId: null })).toBe(0)
  })
})
