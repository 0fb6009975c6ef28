/*
 * Checks the operations centre through its actions: who may ask for what, how settings are changed
 * and recorded, and how the wallet ledger is filtered, sorted and paged. Each test has a new shop
 * on one shared backend. Calls go out as the shop's administrator unless a test passes a colleague
 * who holds a single key.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import {
  type Backend,
  clientFor,
  newPerson,
  newTenant,
  type Person,
  startTestBackend,
  type Tenant,
} from '../../testing'

let backend: Backend
let shop: Tenant
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await newTenant(backend)
})

const rows = async <Row extends object>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** A colleague at head office with one key. */
async function colleague(key: string): Promise<Person> {
  // The role alone opens none of the sections tested here; the row in `user_permissions` does.
  const person = await newPerson(backend, 'brand_manager', { tenantId: shop.id })
  await rows('insert into user_permissions (user_id, permission) values ($1, $2)', person.id, key)
  return person
}

/**
 * Signs in anew for each call, so that one test can speak as several people.
 */
async function ask(action: string, fields: object = {}, person = shop.people.customer_admin) {
  const client = await clientFor(backend, person)
  const { data } = await client.functions.invoke('app-operations', {
    body: { action, customerId: shop.id, ...fields },
  })
  return data
}

// The overview's `mayAsk` and the actual refusal are checked together, so that what the page
// offers and what the backend allows can't drift apart.
it('shows each colleague the sections that he has a key to', async () => {
  const bookkeeper = await colleague('manage_patron_app_wallets')
  const { mayAsk } = await ask('overview', {}, bookkeeper)
  expect(mayAsk).toContain('ledger')
  // The first two belong to other keys. The wallet capabilities are closed even to the holder of
  // the wallets key, while the administrator, asked last, has them.
  for (const action of ['support_tickets', 'save_settings', 'save_wallet_capabilities']) {
    expect(mayAsk).not.toContain(action)
    expect(await ask(action, { patch: {} }, bookkeeper)).toMatchObject({ ok: false, code: 'FORBIDDEN' })
  }
  expect((await ask('overview')).mayAsk).toContain('save_wallet_capabilities')
})

it('changes of the settings what somebody has changed, and writes down what stood there', async () => {
  const designer = await colleague('manage_patron_app_settings')
  const settings = async () => (await ask('overview')).settings
  expect(await ask('save_wallet_capabilities', { patch: { wallet_balance_enabled: true } })).toEqual({
    ok: true,
  })
  // Fields that `save_settings` does not take. The call still succeeds with the name alone, and
  // the settings read afterwards show both of these unchanged.
  const stolen = { wallet_payment_authorization_enabled: true, tenant_slug: 'neighbour' }
  expect(
    await ask('save_settings', { patch: { app_display_name: 'Karoo', ...stolen } }, designer),
  ).toMatchObject({ ok: true })
  expect(await settings()).toMatchObject({
    app_display_name: 'Karoo',
    wallet_balance_enabled: true,
    wallet_payment_authorization_enabled: false,
    tenant_slug: null,
  })

  // A minimum of 50.00 above a maximum of 20.00, in cents: each is fine by itself, and the pair is
  // refused.
  const limits = { wallet_topup_min_cents: 50_00, wallet_topup_max_cents: 20_00 }
  for (const [action, patch, reason] of [
    ['save_settings', { terms_url: 'javascript:alert(1)' }, 'Terms URL'],
    ['save_settings', { support_email: 'office' }, 'Support email'],
    ['save_wallet_capabilities', { wallet_topups_enabled: true }, 'PayFast'],
    ['save_wallet_capabilities', limits, 'minimum'],
  ] as const) {
    // Asked as the administrator, so the refusal comes from the value and not from a lacking
    // right. The text must name what is wrong.
    expect(await ask(action, { patch })).toMatchObject({
      ok: false,
      error: expect.stringContaining(reason),
    })
  }
  // Read again to prove that a refused patch leaves nothing behind.
  expect(await settings()).toMatchObject({ terms_url: null, wallet_topup_min_cents: null })
  const trail = await rows<{ actor_id: string; metadata: object }>(
    'select actor_id, metadata from internal.app_trail where customer_id = $1 order by created_at',
    shop.id,
  )
  // Two entries for six attempts to save: the four refused ones leave no trace, and the designer's
  // entry names just the field that really changed, with its old and new value.
  expect(trail).toEqual([
    {
      actor_id: shop.people.customer_admin.id,
      metadata: { wallet_balance_enabled: { from: false, to: true } },
    },
    { actor_id: designer.id, metadata: { app_display_name: { from: null, to: 'Karoo' } } },
  ])
})

// A charge is matched to its sale by key: `wal_came` belongs to the sale `came`. Of the four
// purchases, one has its sale, one was refunded, one is an hour old, and so just `lost`, 40 hours
// old, is marked.
it('marks a charge in the wallet ledger whose sale has not come for a day, and reads page by page', async () => {
  // The wallet's `patron_id` takes the id of the app profile, not that of the patron.
  const [wallet] = await rows<{ id: string }>(
    `with patron as (
       insert into patrons (customer_id, phone_number) values ($1, '+27821234567') returning id
     ), profile as (
       insert into patron_app_profiles (customer_id, patron_id) select $1, id from patron returning id
     )
     insert into patron_wallets (customer_id, patron_id) select $1, id from profile returning id`,
    shop.id,
  )
  await rows(
    `insert into sales (branch_id, client_sale_id, total_amount) values ($1, 'came', 10)`,
    shop.branchId,
  )
  // The hours set the order, the newest first: -40, 30, -30, -20, -10, 200. A refund carries the
  // key of its charge behind `back_`.
  await rows(
    `insert into patron_wallet_transactions (wallet_id, amount, transaction_type, idempotency_key, created_at)
     select $1, amount, type, key, now() - hours * interval '1 hour'
     from (values
       (200, 'admin_credit', 'gift', 60), (-10, 'purchase', 'wal_came', 50), (-20, 'purchase', 'lost', 40),
       (-30, 'purchase', 'wal_back', 30), (30, 'refund', 'back_wal_back', 29), (-40, 'purchase', 'wal_new', 1)
     ) as moved (amount, type, key, hours)`,
    wallet!.id,
  )
  // Puts the total before the amounts, so one comparison covers both. The total counts all matches
  // and not the page: `[6, -40, 30]` is a page of two out of six.
  const ledger = async (fields: object) => {
    const { entries, total } = await ask('ledger', fields)
    return [total, ...entries.map(({ amount }: { amount: number }) => amount)]
  }
  expect(await ledger({ filters: [{ key: 'lacksSale', values: ['true'] }] })).toEqual([1, -20])
  expect(await ledger({ limit: 2 })).toEqual([6, -40, 30])
  // Skipping four of the six leaves the two oldest.
  expect(await ledger({ limit: 2, skip: 4 })).toEqual([6, -10, 200])
  expect(await ledger({ limit: 1, sort: { key: 'amount', direction: 'asc' } })).toEqual([6, -40])
  expect(await ledger({ search: 'another' })).toEqual([0])
  // The start of the wallet's id in capitals finds all six entries, so the search ignores case.
  expect(await ledger({ search: wallet!.id.slice(0, 8).toUpperCase(), limit: 1 })).toEqual([6, -40])
  // A sort key must be one of the known columns; other text is turned down as invalid before it
  // can become part of a query.
  expect(await ask('ledger', { sort: { key: 'id; drop table sales', direction: 'asc' } })).toMatchObject({
    code: 'INVALID',
  })
  // 200 - 10 - 20 - 30 + 30 - 40 = 130, given in cents.
  expect((await ask('wallets')).wallets).toMatchObject([{ id: wallet!.id, balanceCents: 130_00 }])
})
