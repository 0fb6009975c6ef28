/*
 * Tests accounts, loyalty, wallets and registration against a running test backend. One backend
 * serves all tests, while each test gets a new shop and a new member, so balances don't carry
 * over. Requests go in as a till through shop.ask or as a signed-in person through clientFor, and
 * rows and value look at or change the database directly. A sale from newSale comes to 38, which
 * is where most of the expected sums come from.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type Backend, clientFor, newPerson, startTestBackend } from '../../../testing'
import { newSale, openShop, type Shop } from '../fixtures'

let backend: Backend
let shop: Shop
let patron: string
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

const rows = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows
/**
 * First column of the first row. It throws when the query returns no row.
 */
const value = async (text: string, ...params: unknown[]) =>
  Object.values((await rows(text, ...params))[0]!)[0]

/**
 * Goes on counting across tests, so no two members share a number: the first gets +27820000001,
 * the next +27820000002.
 */
let numbers = 0
beforeEach(async () => {
  shop = await openShop(backend)
  patron = (await value(
    `insert into patrons (customer_id, name, phone_number) values ($1, 'Anna', $2) returning id`,
    shop.tenant.id,
    `+2782000${String(++numbers).padStart(4, '0')}`,
  )) as string
})

/**
 * Writes the balance straight into the account, without a charge behind it.
 */
const openAccount = (limit: number, balance = 0) =>
  value(
    'insert into patron_accounts (customer_id, patron_id, credit_limit, balance) values ($1, $2, $3, $4) returning id',
    shop.tenant.id,
    patron,
    limit,
    balance,
  )
const owed = () => value('select balance from patron_accounts where patron_id = $1', patron)

/**
 * The method stands both on the sale and on its payment, so both are changed to the account.
 */
function soldOnAccount() {
  const item = newSale(shop, { payment_method: 'account', patron_id: patron })
  item.pos_payments[0]!.payment_method = 'account'
  return item
}

// The sale arrives before its charge. It is owed even though the account is suspended and far over
// its new limit of 20: 900 + 38 = 938. The till's own charge for it then counts as a duplicate and
// adds nothing.
it('owes for goods that left without a line, whatever the account has come to since', async () => {
  const accountId = (await openAccount(1000, 900)) as string
  const item = soldOnAccount()
  await rows(`update patron_accounts set status = 'suspended', credit_limit = 20 where id = $1`, accountId)
  expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true })
  const charge = (id: string) =>
    shop.ask('charge_patron_account', {
      ...{ accountId, amount: 38, clientChargeId: `chg_${id}`, saleClientId: id },
    })
  expect(await charge(item.client_sale_id)).toMatchObject({ ok: true, duplicate: true, newBalance: 938 })
  // No sale stands behind this id, so it is a new charge and meets the suspended account.
  expect(await charge('pos_next')).toMatchObject({ ok: false, error: 'Account is suspended' })
  expect(await owed()).toBe(938)
})

// Here the charge comes first, with an amount that may differ from the sale. Once the sale has
// arrived, the account owes exactly its 38, however often it is sent.
it('owes all that a sale was paid with on account, and gives back no other sale’s', async () => {
  const accountId = (await openAccount(1000)) as string
  const sell = async (amount: number, client_sale_id?: string) => {
    const item = soldOnAccount()
    if (client_sale_id) Object.assign(item, { client_sale_id, sale: { ...item.sale, client_sale_id } })
    const id = item.client_sale_id
    await shop.ask('charge_patron_account', {
      ...{ accountId, amount, clientChargeId: `chg_${id}`, saleClientId: id },
    })
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true })
    expect(await shop.ask('sync_sale', { item })).toMatchObject({ ok: true, duplicate: true })
    return owed()
  }
  // 0.01 was charged, and the sale brings the debt up to 38.
  expect(await sell(0.01)).toBe(38)
  // All charges of tills begin like this.
  expect(await sell(38, 'pos_')).toBe(76)
  // The charge id chg_pos is also the beginning of chg_pos_ from the sale before. If charges were
  // matched by their beginning, the two could be mixed up and the sum would not reach 76 + 38 =
  // 114.
  expect(await sell(38, 'pos')).toBe(114)
  // 50 was charged for goods of 38, so 12 goes back: 114 + 38 = 152.
  expect(await sell(50)).toBe(152)
})

// The same _id sent twice is one payment: 250.5 - 100 = 150.5 both times.
it('takes a payment once, and posts it in the book of the store that was paid', async () => {
  const account = await openAccount(1000, 250.5)
  const office = await clientFor(backend, shop.tenant.people.customer_admin)
  const _id = randomUUID()
  const pay = (more: object = {}) =>
    office.rpc('record_account_payment', {
      ...{ _id, _account_id: account as string, _amount: 100, _method: 'eft', _reference: 'EFT 12', ...more },
    })
  expect((await pay()).data).toEqual({ balance: 150.5, unposted: null })
  expect((await pay()).data).toEqual({ balance: 150.5, unposted: null })
  expect(await owed()).toBe(150.5)
  // A new id, so that it is judged as a payment of its own and not answered as a repeat.
  expect((await pay({ _id: randomUUID(), _amount: 0 })).error?.message).toBe('Amount must be positive')

  const manager = await clientFor(backend, shop.tenant.people.branch_manager)
  const refused = await manager.rpc('record_account_payment', {
    ...{ _id: randomUUID(), _account_id: account as string, _amount: 1, _method: 'cash' },
  })
  // PostgreSQL's code for insufficient privilege.
  expect(refused.error?.code).toBe('42501')
})

// Two stamps from a sale and two from the correction make 4, and the repeated p_id adds none. The
// next sale brings 6 where 5 fill a card, so 1 is left on the open card.
it('opens a stamp card with the first stamp, and corrects it once', async () => {
  await rows(
    `insert into loyalty_settings (customer_id, program_type, stamp_target_count) values ($1, 'stamp_card', 5)`,
    shop.tenant.id,
  )
  const sell = async () => {
    const loyalty = { patron_id: patron, program_type: 'stamp_card', points_to_award: 0, stamps: 2 }
    const item = { ...newSale(shop, { patron_id: patron }), loyalty } as never
    return (await shop.ask('sync_sale', { item })).loyalty
  }
  expect(await sell()).toMatchObject({ collected: 2, required: 5 })
  const manager = await clientFor(backend, shop.tenant.people.branch_manager)
  const more = { p_patron_id: patron, p_transaction_type: 'adjust', p_description: 'Sorry for the wait' }
  const adjustment = { ...more, p_points: 2, p_id: randomUUID() }
  expect((await manager.rpc('add_loyalty_points', adjustment)).data).toBe(4)
  expect((await manager.rpc('add_loyalty_points', adjustment)).data).toBe(4)
  // Exactly one row: the repeat wrote none, and the correction counts as stamps, not points.
  expect(
    await rows(
      'select stamps_change, points_change, created_by from loyalty_transactions where patron_id = $1',
      patron,
    ),
  ).toEqual([{ stamps_change: 2, points_change: 0, created_by: shop.tenant.people.branch_manager.id }])
  expect(await sell()).toMatchObject({ collected: 6, required: 5 })
  expect(
    await rows(
      'select stamps_collected from loyalty_stamp_cards where patron_id = $1 and not is_redeemed',
      patron,
    ),
  ).toEqual([{ stamps_collected: 1 }])
})

// With silver from 50, the first 38 leaves the member at bronze and 76 lifts him to silver.
// Voiding the second sale takes the spend back to 38 but not the tier.
it('knows what a member has spent, and lets him rise but not fall', async () => {
  await rows(
    `insert into loyalty_settings (customer_id, program_type, silver_threshold) values ($1, 'bucket_spend', 50)`,
    shop.tenant.id,
  )
  const standing = async () =>
    (
      await rows(
        'select cumulative_spend, tier, last_visit is not null as was_here from patrons where id = $1',
        patron,
      )
    )[0]
  await shop.ask('sync_sale', { item: newSale(shop, { patron_id: patron }) })
  expect(await standing()).toEqual({ cumulative_spend: 38, tier: 'bronze', was_here: true })
  const second = await shop.ask('sync_sale', { item: newSale(shop, { patron_id: patron }) })
  expect(await standing()).toMatchObject({ cumulative_spend: 76, tier: 'silver' })
  await rows(
    `update sales set payment_status = 'voided' where id = $1`,
    (second as { saleId: string }).saleId,
  )
  expect(await standing()).toMatchObject({ cumulative_spend: 38, tier: 'silver' })
})

// The idempotency key decides what is a repeat: "one" sent twice loads 50 once, and "two" adds
// another 50.
it('loads credit into a wallet once, as a gift or as what was paid', async () => {
  const { id: customerId, people } = shop.tenant
  const profile = (await value(
    'insert into patron_app_profiles (customer_id, patron_id) values ($1, $2) returning id',
    customerId,
    patron,
  )) as string
  const admin = await clientFor(backend, people.customer_admin)
  const load = (more: object = {}, by = admin) =>
    by.rpc('admin_load_patron_wallet_credit', {
      ...{ _customer_id: customerId, _profile_id: profile, _amount: 50, _reason: 'Birthday' },
      ...{ _idempotency_key: 'one', ...more },
    })
  expect((await load()).data).toEqual({ balance: 50, replayed: false })
  expect((await load()).data).toEqual({ balance: 50, replayed: true })
  expect((await load({ _idempotency_key: 'two', _reference: 'EFT 7' })).data).toMatchObject({ balance: 100 })
  // Nothing, more than 10000, parts of a cent, and a reason of one letter once trimmed. The key is
  // unused, so none of these is answered as a replay.
  for (const wrong of [{ _amount: 0 }, { _amount: 10000.01 }, { _amount: 1.234 }, { _reason: 'x ' }]) {
    expect((await load({ _idempotency_key: 'three', ...wrong })).error?.code).toBe('23514')
  }
  // Key "one" has been used, yet the branch manager gets a refusal and not the replayed answer.
  expect((await load({}, await clientFor(backend, people.branch_manager))).error?.code).toBe('42501')
  await expect(rows('delete from patrons where id = $1', patron)).rejects.toThrow('foreign key')
})

// Neither condition is enough alone: the branch manager stays out even with the permission, and
// the brand manager stays out until he has it.
it('opens the centre of the app to who works for the whole company and holds the key', async () => {
  const { id: customerId, people } = shop.tenant
  const ask = async (person: Parameters<typeof clientFor>[1]) => {
    const client = await clientFor(backend, person)
    const { data } = await client.functions.invoke('app-operations', {
      body: { action: 'overview', customerId },
    })
    return data.ok ? 'open' : data.error.split(':')[0]
  }
  expect(await ask(people.customer_admin)).toBe('open')
  expect(await ask(people.branch_manager)).toBe('Forbidden')
  const grant = (id: string) =>
    rows(`insert into user_permissions (user_id, permission) values ($1, 'manage_patron_app_global')`, id)
  await grant(people.branch_manager.id)
  expect(await ask(people.branch_manager)).toBe('Forbidden')
  const marketing = await newPerson(backend, 'brand_manager', { tenantId: customerId })
  expect(await ask(marketing)).toBe('Forbidden')
  await grant(marketing.id)
  expect(await ask(marketing)).toBe('open')
})

// The welcome_points of 2 turn into stamps on a new card, and the member's points stay at 0.
it('welcomes a new member with stamps where the company has cards', async () => {
  await rows(
    `insert into loyalty_settings (customer_id, program_type, welcome_points) values ($1, 'stamp_card', 2)`,
    shop.tenant.id,
  )
  const reply = await shop.ask('register_patron', { name: 'Ben', phone: '+27831234567' })
  expect(reply.patron.loyalty_points).toBe(0)
  expect(
    await value('select stamps_collected from loyalty_stamp_cards where patron_id = $1', reply.patron.id),
  ).toBe(2)
})
