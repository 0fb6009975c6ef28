/*
 * Tests the kitchen's reads and changes against a real test backend, both for signed-in people and
 * for a screen that has only a link. Each test gets a new tenant with two stations, Grill and
 * Pass, and a link to Grill. `order` writes sales straight into the database, `ask` calls the
 * server functions by link, and the imported functions work through whatever client `core` holds
 * at that moment.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { type Backend, clientFor, newTenant, startTestBackend, type Tenant } from '../../../backend/testing'
import {
  dishOf,
  fetchKitchenOrders,
  findKnownSales,
  type KitchenBoardItem,
  type StationLink,
  updateKitchenItemStatus,
} from './kitchenLines'
import { bumpsToRepeat } from './relayLines'
import { linkProducts, regenerateKdsToken } from './stations'

/**
 * One object that stays the same while its client is exchanged: setting `core.backendClient`
 * changes who is signed in for the code under test.
 */
const core = vi.hoisted(() => ({ backendClient: null as unknown }))
vi.mock('@/core/backendClient', () => core)

let backend: Backend
let cafe: Tenant
let grill: string
let pass: string
let link: StationLink

const query = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())

beforeEach(async () => {
  cafe = await newTenant(backend)
  // Has to come before the link is made, since `regenerateKdsToken` already works as this manager.
  core.backendClient = await clientFor(backend, cafe.people.branch_manager)
  const stations = await query<{ id: string }>(
    `insert into kitchen_stations (branch_id, name, workflow_order) values ($1, 'Grill', 1), ($1, 'Pass', 2) returning id`,
    [cafe.branchId],
  )
  grill = stations[0]!.id
  pass = stations[1]!.id
  link = { branchId: cafe.branchId, stationId: grill, token: (await regenerateKdsToken(grill)).token }
})

/**
 * Puts the given number of equal lines on Grill, all in one sale. Their notes have two rows,
 * 'Steak' and 'NO salt', from which `dishOf` later reads the dish and what is left out.
 */
async function order(lines: number, sale: { payment_status?: string; client_sale_id?: string } = {}) {
  const { payment_status = 'pending', client_sale_id = null } = sale
  const [row] = await query<{ id: string }>(
    `insert into sales (branch_id, order_number, payment_status, order_status, client_sale_id)
     values ($1, 'A-1', $2, 'pending', $3) returning id`,
    [cafe.branchId, payment_status, client_sale_id],
  )
  await query(
    `insert into order_items (sale_id, kitchen_station_id, notes)
     select $1, $2, 'Steak' || chr(10) || 'NO salt' from generate_series(1, $3::int)`,
    [row!.id, grill, lines],
  )
  return row!.id
}

const ask = async (name: string, more: object = {}) => {
  // A client for nobody in particular, so what it may see rests on the link in the body. `more` is
  // spread last and can replace a part of the link, such as its token.
  const client = await clientFor(backend)
  const { data } = await client.functions.invoke(name, { body: { ...link, ...more } })
  return data
}

describe('the link of a kitchen screen', () => {
  it('opens its station until nobody has used it for two days, and whoever guesses at it locks nobody out', async () => {
    await order(2)
    expect(await ask('validate-kds-token')).toEqual({ granted: true, station_name: 'Grill' })
    expect((await ask('fetch-kds-orders')).items).toHaveLength(2)

    // Five wrong tokens are denied and the sixth meets the limit. The right token must still open
    // the station afterwards, or a stranger could shut the kitchen's screen out.
    const guesses = []
    for (let guess = 0; guess < 6; guess++)
      guesses.push(await ask('validate-kds-token', { token: `${guess}` }))
    expect(guesses.map(({ reason }) => reason)).toEqual([...Array(5).fill('access_denied'), 'rate_limited'])
    expect(await ask('validate-kds-token')).toMatchObject({ granted: true })

    const expiresIn = (time: string) =>
      query('update kitchen_stations set kds_token_expires_at = now() + $2::interval where id = $1', [
        grill,
        time,
      ])
    // With one minute left, a single read has to move the expiry to about two days ahead. Asking
    // for more than 47 hours leaves room for the time the test itself takes.
    await expiresIn('1 minute')
    await ask('fetch-kds-orders')
    const lengthened = `select kds_token_expires_at > now() + interval '47 hours' as yes from kitchen_stations where id = $1`
    expect(await query(lengthened, [grill])).toEqual([{ yes: true }])

    await expiresIn('0')
    // Six reloads are one more than the wrong guesses allowed above, so this shows that an expired
    // token does not count as a guess.
    for (let reload = 0; reload < 6; reload++)
      expect(await ask('validate-kds-token')).toEqual({ granted: false, reason: 'token_expired' })
    expect(await ask('fetch-kds-orders')).toMatchObject({ ok: false, reason: 'token_expired' })
    // Ids that are not even well formed get a plain refusal as well.
    expect(await ask('validate-kds-token', { stationId: 'no id', branchId: '' })).toMatchObject({
      granted: false,
    })
  })

  it('marks what is rung up to try the till out, for whoever would cook it', async () => {
    await query('update branches set is_sandbox = true where id = $1', [cafe.branchId])
    await order(1)
    // The same line is read signed in and by link, as both boards have to show the mark.
    const boards = [await fetchKitchenOrders(cafe.branchId), (await ask('fetch-kds-orders')).items]
    for (const [line] of boards) expect(line.sales.is_sandbox).toBe(true)
  })

  it('shows no token, and changes no line of another station', async () => {
    await order(1)
    // Searches the whole reply as text, so a token nested anywhere in it would be found.
    expect(JSON.stringify(await ask('fetch-kds-orders'))).not.toMatch(/token/)
    const [line] = await fetchKitchenOrders(cafe.branchId)
    // The line now belongs to Pass while the link is for Grill. Naming Pass in the request must
    // not help either: the link decides, not what the body claims.
    await query('update order_items set kitchen_station_id = $1', [pass])
    expect(await ask('update-kds-item', { itemId: line!.id, newStatus: 'preparing' })).toMatchObject({
      ok: false,
    })
    expect(
      await ask('update-kds-item', { itemId: line!.id, newStatus: 'preparing', currentStationId: pass }),
    ).toMatchObject({ ok: false })
  })
})

describe.each(['signed in', 'by link'])('a cook %s', (how) => {
  it('hands a line on once, however many complete it', async () => {
    await order(1)
    const stations = [
      { id: grill, workflow_order: 1 },
      { id: pass, workflow_order: 2 },
    ]
    // The two runs differ only in whether the link goes along; `shown` reads as the manager in
    // both.
    const bump = (line: KitchenBoardItem, to: 'preparing' | 'ready') =>
      updateKitchenItemStatus({ line, bump: to, stations, link: how === 'by link' ? link : undefined })
    const shown = async () => (await fetchKitchenOrders(cafe.branchId))[0]

    const pending = await shown()
    await bump(pending!, 'preparing')
    const preparing = await shown()
    await bump(preparing!, 'ready')
    // Bumps the same old copy of the line again, like a second cook whose screen is behind. The
    // first 'ready' took the line from step 1 to Pass at step 2, where it waits as pending; a
    // second one that went through would skip the work there.
    await expect(bump(preparing!, 'ready')).rejects.toThrow(/changed/)
    expect(await shown()).toMatchObject({ status: 'pending', kitchen_station_id: pass })
  })
})

it("shows another store's dishes at its station of that name, and at every one where none is in use", async () => {
  const [airport] = await query<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Airport', 'AIR') returning id`,
    [cafe.id],
  )
  const stations = await query<{ id: string }>(
    `insert into kitchen_stations (branch_id, name, is_active) values ($1, 'grill', true), ($1, 'Pass', false) returning id`,
    [airport!.id],
  )
  const [sale] = await query<{ id: string }>(
    `insert into sales (branch_id, order_number, order_status) values ($1, 'B-1', 'pending') returning id`,
    [airport!.id],
  )
  const lines = await query<{ kitchen_station_id: string | null }>(
    'insert into order_items (sale_id, kitchen_station_id) values ($1, $2), ($1, $3) returning kitchen_station_id',
    [sale!.id, grill, pass],
  )
  // Both lines were written with the stations of the first store. 'Grill' finds 'grill' despite
  // the capital, and 'Pass' becomes null because the airport's own is not in use.
  expect(lines.map((line) => line.kitchen_station_id)).toEqual([stations[0]!.id, null])

  // Once Grill is out of use, its line has to turn up on the board of Pass, or no cook would see
  // it.
  await query('update kitchen_stations set is_active = false where id = $1', [grill])
  await order(1)
  expect(await fetchKitchenOrders(cafe.branchId, pass)).toHaveLength(1)
})

it('reads every open line of the last day, and none of an order that was voided', async () => {
  // Of 1105 lines written here 1100 remain: the 3 voided ones and the 2 from 25 hours ago drop
  // out.
  await order(1100)
  await order(3, { payment_status: 'voided' })
  const old = await order(2)
  await query(`update order_items set created_at = now() - interval '25 hours' where sale_id = $1`, [old])
  expect(await fetchKitchenOrders(cafe.branchId)).toHaveLength(1100)
  expect(await fetchKitchenOrders(cafe.branchId, pass)).toHaveLength(0)
})

it('shows a cook that his dish is off the order, also when nothing is left on that', async () => {
  const cancelled = await order(2, { payment_status: 'voided' })
  // Only one of the two lines is marked as taken off, and only that one may show, although the
  // whole sale is voided.
  await query(
    `update order_items set is_taken_off = true, status = 'preparing'
     where id = (select id from order_items where sale_id = $1 limit 1)`,
    [cancelled],
  )
  const off = [{ sale_id: cancelled, is_taken_off: true }]
  expect([await fetchKitchenOrders(cafe.branchId), (await ask('fetch-kds-orders')).items]).toMatchObject([
    off,
    off,
  ])
})

it('repeats for an order that has arrived what the kitchen did before it had', async () => {
  await order(2, { client_sale_id: 'pos_1' })
  expect(await findKnownSales(['pos_1', 'pos_2'])).toEqual(new Set(['pos_1']))
  const rows = await fetchKitchenOrders(cafe.branchId)
  // Stands for a line known before its sale arrived: it carries the till's own sale id, and the
  // dish's name sits in `products` instead of the notes.
  const relayed = (status: string, name = 'Steak') => ({
    ...rows[0]!,
    id: status,
    sale_id: 'pos_1',
    status,
    products: { name },
    notes: null,
  })
  expect(dishOf(rows[0]!)).toMatchObject({ name: 'Steak', left: ['salt'], notes: [] })
  // The pending Steak asks for nothing. The ready one is matched to the first stored Steak and
  // needs both steps in order, 'preparing' and then 'ready'. Chips match no stored line and are
  // left out.
  expect(bumpsToRepeat([relayed('pending'), relayed('ready'), relayed('ready', 'Chips')], rows)).toEqual([
    [rows[0], ['preparing', 'ready']],
  ])
})

it('says so where nobody may link the products', async () => {
  const [group] = await query<{ id: string }>(
    `insert into department_groups (tenant_id, name) values ($1, 'Meat') returning id`,
    [cafe.id],
  )
  await query(
    `insert into products (customer_id, name, sku, department_group_id) values ($1, 'Steak', 'S', $2), ($1, 'Rib', 'R', $2)`,
    [cafe.id, group!.id],
  )
  const choice = {
    tenantId: cafe.id,
    grouping: 'department',
    groupIds: [group!.id],
    overwrites: false,
  } as const
  core.backendClient = await clientFor(backend, cafe.people.cashier)
  // The cashier's attempt has to fail aloud rather than seem to work. The manager makes the same
  // choice below and gets 2, for Steak and Rib.
  await expect(linkProducts(grill, choice)).rejects.toThrow(/may not change|changed/)
  core.backendClient = await clientFor(backend, cafe.people.branch_manager)
  expect(await linkProducts(grill, choice)).toBe(2)
})
