/*
 * Runs the patron code of the till against a test backend and checks the results both in the till
 * and in the database. Each test starts with a newly opened shop and a signed-in till, then
 * switches the device offline and online to move between local storage, the queue and the server.
 * Sales and members queued offline reach the backend through `drainAll`, so the assertions on rows
 * come after it.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { Place } from '@/core/place'
import { replaceCatalogExtras } from '@/device/storedExtras'
import { drainAll } from '@/terminal/queue/drainAll'
import { queueOfflineSale } from '@/terminal/queue/offlineQueue'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { type Backend, startTestBackend } from '../../../backend/testing'
import { randomFrom } from '../../../drills/random'
import { openShop, ringUp, type Shop } from '../../../drills/shop'
import { testTill } from '../till/testTill'
import { isLoyaltyCardToken, resolveLoyaltyCard } from './loyaltyCard'
import { registerMember, searchClients, searchMembers } from './members'
import { selectPatronWithPriceLevel } from './selectPatron'

vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
// The probe answers with the browser's own flag, so going offline in a test is seen the same way
// by both checks.
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))

let backend: Backend
let shop: Shop
let place: Place
const device = newDevice()
const random = randomFrom(7)
for (const method of ['warn', 'info'] as const) vi.spyOn(console, method).mockImplementation(() => {})

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
// Tests may end offline or leave sales in the queue, so both are reset before the next shop is
// opened and the till signs in.
beforeEach(async () => {
  localStorage.clear()
  device.onLine = true
  await offlineStorage.clear(STORES.PENDING_SALES)
  shop = await openShop(backend)
  await signedInTill(backend, shop.tenant)
  place = {
    tenantId: shop.tenant.id,
    branchId: shop.tenant.branchId,
    terminalId: shop.tenant.terminalId,
  }
})

const query = async (text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Record<string, unknown>>(text, params)).rows
/**
 * Takes the part after "insert into", that is table, columns and values, and returns the id of the
 * new row.
 */
const insert = async (text: string, ...params: unknown[]) =>
  (await query(`insert into ${text} returning id`, ...params))[0]!.id as string

const member = { name: 'Naledi Dube', phone: '079 123 4567', email: '' }

// The newcomer ends with 50 welcome points and 10 from his sale, 60 in all. The other number
// belongs to an existing patron, who gets no second welcome and ends with 10.
it('gives who joined offline the points of his sales, whether he is new or has the number already', async () => {
  await query('update loyalty_settings set welcome_points = 50 where customer_id = $1', shop.tenant.id)
  const known = await insert(
    `patrons (customer_id, name, phone_number) values ($1, 'Sipho', '0821112222')`,
    shop.tenant.id,
  )
  device.onLine = false
  const joined = await registerMember(place, member)
  // This is the number of the patron inserted above in its international form, under another name.
  // The server has to recognise him by the number alone.
  const again = await registerMember(place, { name: 'S. Nkosi', phone: '+27821112222', email: '' })
  expect(joined.id).toMatch(/^local-\d+-[0-9a-z]{6}$/)
  // The queued member is found by part of his name in lower case and looks exactly as registration
  // returned him.
  expect(await searchMembers(place, 'naledi')).toEqual([joined])

  for (const patron of [joined, again]) {
    // Every other sale is made for nobody.
    const sale = ringUp({ ...shop, patron }, random)
    const loyalty = {
      patron_id: patron.id,
      settings: null,
      program_type: 'points_per_rand',
      description: null,
    }
    await queueOfflineSale({
      ...sale,
      sale: { ...sale.sale, patron_id: patron.id },
      loyalty: { ...loyalty, points_to_award: 10 },
    })
  }
  device.onLine = true
  expect(await drainAll()).toMatchObject({ members: { synced: 2 }, sales: { synced: 2, needsReview: 0 } })

  // The shop's own patron is left out. Two remaining rows with one sale each show that the second
  // registration made no duplicate, and that the existing name was kept.
  expect(
    await query(
      `select name, loyalty_points::int as points, (select count(*)::int from sales where patron_id = patrons.id) as sales
       from patrons where customer_id = $1 and id <> $2 order by name`,
      shop.tenant.id,
      shop.patron.id,
    ),
  ).toEqual([
    { name: 'Naledi Dube', points: 60, sales: 1 },
    { name: 'Sipho', points: 10, sales: 1 },
  ])
  device.onLine = false
  // `toMatchObject` also compares the length of the list, so the number must lead to one entry,
  // and that entry carries the server's id instead of a local one.
  expect(await searchMembers(place, '0821112222')).toMatchObject([{ id: known }])
})

it('shows without a line the points that a member had after the last upload', async () => {
  const { patron, tenant } = shop
  // Puts the patron on the device as the catalogue would. This copy is not replaced later, so a
  // newer balance must come from the separately stored points.
  await replaceCatalogExtras(
    'patrons',
    tenant.id,
    await query('select * from patrons where id = $1', patron.id),
  )
  // Going offline forces the search onto the device's own data. The connection is restored
  // straight away because the upload and the fetching of points need it.
  const search = async () => {
    device.onLine = false
    const [found] = await searchMembers(place, patron.name!)
    device.onLine = true
    return found?.loyalty_points
  }
  const before = Number(await search())
  const sale = ringUp(shop, random)
  await queueOfflineSale({
    ...sale,
    sale: { ...sale.sale, patron_id: patron.id },
    loyalty: {
      patron_id: patron.id,
      settings: null,
      program_type: 'points_per_rand',
      description: null,
      points_to_award: 1,
    },
  })
  expect(await drainAll()).toMatchObject({ sales: { synced: 1 } })
  // The points may reach the device after `drainAll` has resolved, so the search is repeated until
  // the one new point shows.
  await expect.poll(search).toBe(before + 1)
})

it('keeps a sale back until its member has been registered', async () => {
  device.onLine = false
  const joined = await registerMember(place, member)
  const sale = ringUp({ ...shop, patron: joined }, random)
  await queueOfflineSale({ ...sale, sale: { ...sale.sale, patron_id: joined.id } })
  device.onLine = true
  const request = fetch
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // The real answer is awaited before the error is thrown, so the server has registered the
    // member and only its reply is lost.
    const answer = await request(...call)
    if (String(call[1]?.body).includes('register_patron')) throw new TypeError('Failed to fetch')
    return answer
  })
  // The sale counts as neither synced nor failed: it was not tried, because its patron still has
  // only a local id.
  expect(await drainAll()).toMatchObject({ members: { failed: 1 }, sales: { synced: 0, failed: 0 } })
  vi.stubGlobal('fetch', request)
  // It had landed: the number is his own.
  expect(await drainAll()).toMatchObject({ members: { synced: 1 }, sales: { synced: 1 } })
  expect(
    await query(
      `select name from sales join patrons on patrons.id = patron_id where sales.branch_id = $1`,
      shop.tenant.branchId,
    ),
  ).toEqual([{ name: 'Naledi Dube' }])
})

// Bread has a price of its own in the level, 15. Cola has none and gets the level's 10 percent
// off: 14.50 becomes 13.05. Without the level they cost 18.99 and 14.50.
it('sells at a patron’s price level, and at the ordinary prices again without him', async () => {
  const { id: customer_id, branchId: branch_id, terminalId: terminal_id } = shop.tenant
  const level = await insert(
    `price_levels (tenant_id, name, default_discount_percent) values ($1, 'Wholesale', 10)`,
    customer_id,
  )
  const [bread, cola] = shop.products
  await query(
    'insert into product_price_level_prices (price_level_id, product_id, price) values ($1, $2, 15)',
    level,
    bread!.id,
  )
  const trader = await insert(
    `patrons (customer_id, name, phone_number, price_level_id) values ($1, 'Deon', '0820000001', $2)`,
    customer_id,
    level,
  )
  await query(
    `insert into patron_accounts (customer_id, patron_id, account_number, credit_limit, balance)
     values ($1, $2, 'ACC-1', 500, 20)`,
    customer_id,
    trader,
  )
  const pos = testTill({ session: { branch_id, customer_id, terminal_id, terminal_code: 'T1' } })
  for (const { id, name, price } of [bread!, cola!]) pos.cart.addToCart({ productId: id, name, price })
  const prices = () => pos.cart.readCart().lines.map(({ price }) => price)

  const [deon] = await searchMembers(place, 'deon')
  const [lerato] = await searchMembers(place, 'lerato')
  await selectPatronWithPriceLevel(pos, deon!)
  expect(prices()).toEqual([15, 13.05])
  expect(pos.read().sale.patronAccount).toMatchObject({ account_number: 'ACC-1', balance: 20 })
  // Nobody is signed in to the back office.
  const written = () =>
    query('select action_type, table_name, new_data from audit_logs where record_id = $1', trader)
  // The selection does not wait for the audit entry, so the table is polled. The comparison is
  // with the whole list, so one choice must write exactly one entry.
  await expect.poll(written).toEqual([
    {
      action_type: 'pos_price_level_applied',
      table_name: 'patrons',
      new_data: expect.objectContaining({ price_level_id: level, price_level_name: 'Wholesale' }),
    },
  ])
  await selectPatronWithPriceLevel(pos, lerato!)
  expect(prices()).toEqual([18.99, 14.5])

  // The answer for the first of two quick choices comes when the second stands.
  await Promise.all([selectPatronWithPriceLevel(pos, deon!), selectPatronWithPriceLevel(pos, null)])
  expect(prices()).toEqual([18.99, 14.5])
  expect(pos.read().sale).toMatchObject({ selectedPatron: null, patronAccount: null, priceLevel: null })

  // The patron keeps his link to the level, but a level that is switched off must no longer change
  // prices.
  await query('update price_levels set is_active = false where id = $1', level)
  await selectPatronWithPriceLevel(pos, deon!)
  expect(prices()).toEqual([18.99, 14.5])
})

// The debt is the invoice less the payment, 1200 - 200 = 1000, and stands beside the limit of 5000
// in the account.
it('lets a debtor buy up to his limit with what he owes already, and not on hold', async () => {
  const { id: tenantId, branchId: branch_id, terminalId: terminal_id } = shop.tenant
  // The name is also used as the client code, which is why the account number expected below
  // equals the name.
  const client = (name: string, hold: boolean) =>
    insert(
      `fin_customers (tenant_id, customer_id, name, client_code, credit_limit, is_on_hold)
       values ($1, $1, $2, $2, 5000, $3)`,
      tenantId,
      name,
      hold,
    )
  const owing = await client('Acme', false)
  await client('Late payers', true)
  const book = await insert(`accounting_books (customer_id, name) values ($1, 'Main')`, tenantId)
  await query(
    `with invoice as (insert into sales_invoices (book_id, customer_id, total_amount) values ($1, $2, 1200))
     insert into payments_received (book_id, customer_id, amount) values ($1, $2, 200)`,
    book,
    owing,
  )
  const pos = testTill({ session: { branch_id, customer_id: tenantId, terminal_id, terminal_code: 'T1' } })
  // Empty text returns all clients, and the destructuring relies on their order: the one who owes,
  // then the one on hold.
  const [acme, late] = await searchClients(place, '')
  await selectPatronWithPriceLevel(pos, acme!)
  expect(pos.read().sale.patronAccount).toEqual({
    id: `fc:${owing}`,
    account_number: 'Acme',
    balance: 1000,
    credit_limit: 5000,
    status: 'active',
    patronName: 'Acme',
    kind: 'debtor',
  })
  await selectPatronWithPriceLevel(pos, late!)
  // A client on hold can still be selected but brings no account to buy on.
  expect(pos.read().sale.patronAccount).toBeNull()
  // The percent sign is searched for literally. As a wildcard, "a%" would have matched the first
  // client.
  expect(await searchClients(place, 'a%')).toEqual([])
})

it('takes a code from a member’s phone for a member, and tells why one leads nowhere', async () => {
  // The token has 32 hex digits, the shortest length allowed. Space around it is ignored, while 31
  // digits or capital letters are refused.
  const token = `tql_${'0a'.repeat(16)}`
  expect([` ${token}\n`, token.slice(0, -1), token.toUpperCase()].map(isLoyaltyCardToken)).toEqual([
    true,
    false,
    false,
  ])
  // The shop has no app settings yet, so the slug is missing and no request for the card is made.
  await expect(resolveLoyaltyCard(place, token)).rejects.toThrow(
    'Loyalty app is not set up for this company.',
  )
  await query(
    `insert into customer_app_settings (customer_id, tenant_slug) values ($1, 'corner shop')`,
    shop.tenant.id,
  )
  // Used up in order: first a patron, then an HTML error page that cannot be parsed as JSON and so
  // leads to the general refusal.
  const answers = [Response.json({ patron: shop.patron }), new Response('<html>', { status: 502 })]
  const request = fetch
  const asked: unknown[] = []
  vi.stubGlobal('fetch', async (...call: Parameters<typeof fetch>) => {
    // Only the card request is answered here. Reading the slug still goes to the test backend.
    if (!String(call[0]).includes('loyalty-card')) return request(...call)
    asked.push([call[0], JSON.parse(String(call[1]!.body))])
    return answers.shift()
  })
  expect(await resolveLoyaltyCard(place, ` ${token} `)).toEqual(shop.patron)
  // The slug's space is encoded in the address, and the token is sent without the spaces it was
  // read with.
  expect(asked).toEqual([
    [
      expect.stringMatching(/resolve\?tenant=corner%20shop$/),
      { token, terminalAuth: { terminalId: place.terminalId, deviceId: expect.any(String) } },
    ],
  ])
  await expect(resolveLoyaltyCard(place, token)).rejects.toThrow('That loyalty code is no longer valid')
  // The real `fetch` returns before the offline check, which refuses the code before anything is
  // requested.
  vi.stubGlobal('fetch', request)
  device.onLine = false
  await expect(resolveLoyaltyCard(place, token)).rejects.toThrow('need an internet connection')
})
