/*
 * Tests what the back office may do to a table that has guests or an open order, and where an
 * order ends up whose table is deleted. Each test gets a new shop with one floor and the tables 5
 * and 6, on one shared backend. Tills act through shop.ask, the office through a client for one of
 * the shop's people, and changeFive gathers the office's answers into one object to compare. The
 * last group uses a server backend instead, where an order and an office change race each other.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { type Backend, clientFor, startServerBackend, startTestBackend } from '../../../testing'
import { openShop, type Shop } from '../fixtures'

let backend: Backend
let shop: Shop
let floorId: string
let five: string
let six: string
beforeAll(async () => {
  backend = await startTestBackend()
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend)
  floorId = await add('insert into floor_plans (branch_id, name) values ($1, $2)', 'Ground')
  // Takes the floor from the branch itself, so the floor must be inserted first, and be the only
  // one: a second would give two tables.
  const table =
    'insert into pos_tables (branch_id, table_number, floor_plan_id) select $1, $2, id from floor_plans where branch_id = $1'
  five = await add(table, '5')
  six = await add(table, '6')
})

/**
 * The insert must use $1 for the branch and $2 for the name. The defaults are read at each call,
 * so they are the current test's shop.
 */
async function add(insert: string, name: string, on = backend, at = shop): Promise<string> {
  const { rows } = await on.context.db.query<{ id: string }>(`${insert} returning id`, [
    at.tenant.branchId,
    name,
  ])
  return rows[0]!.id
}

/** What a manager is told who changes table 5 at his desk; null where he may. */
async function changeFive(): Promise<Record<string, string | null>> {
  const office = await clientFor(backend, shop.tenant.people.branch_manager)
  const update = (change: object) => office.from('pos_tables').update(change).eq('id', five).select('id')
  // Tried in this order, and what succeeds stays done: freeing the table can clear the way for the
  // delete, which is last because it takes the row away.
  const attempts = {
    rename: () => update({ table_number: '12' }),
    takeOff: () => update({ floor_plan_id: null }),
    deleteFloor: () => office.from('floor_plans').delete().eq('id', floorId).select('id'),
    free: () => update({ status: 'available' }),
    draw: () => update({ pos_x: 200, capacity: 6, rotation: 45 }),
    delete: () => office.from('pos_tables').delete().eq('id', five).select('id'),
  }
  const answers: Record<string, string | null> = {}
  for (const [name, attempt] of Object.entries(attempts)) {
    const { data, error } = await attempt()
    // An update or delete that matches no row gives no error, so the returned ids tell a real
    // change from one that touched nothing.
    answers[name] = error ? error.message : data!.length === 1 ? null : 'reached nothing'
  }
  return answers
}

const seat = () =>
  shop.ask('seat_table', { requestId: randomUUID(), tableId: five, status: 'available', guests: 4 })

/**
 * New ids each time, so no call counts as a repeat of another. What `more` holds replaces the id,
 * revision or header, but not the lines, which come after it.
 */
async function order(tableId = five, at = shop, more: object = {}) {
  const line = { productId: at.cola, name: 'Cola', price: 10, basePrice: 10, quantity: 1 }
  const key = randomUUID()
  const { order } = await at.ask('save_order', {
    id: randomUUID(),
    revision: 1,
    header: { table_id: tableId, table_number: '5' },
    ...more,
    lines: [{ key, by: 1, line: { key, ...line } }],
  } as never)
  return order!.sale
}

it('keeps a table with guests where tills find it, until they pay or move', async () => {
  await seat()
  const seated = 'Guests are seated at table 5'
  const all = { rename: seated, takeOff: seated, deleteFloor: seated, draw: null, delete: seated }
  // They may have left without an order.
  const { free, ...refused } = await changeFive()
  // The delete passes only because the table was freed just before it, in the same run of
  // attempts.
  expect([free, refused]).toEqual([null, { ...all, delete: null }])
})

it('refuses to free or remove a table with an open order, and gives it back once that has moved', async () => {
  await order()
  const open = 'Table 5 has an open order'
  const refused = { rename: open, takeOff: open, deleteFloor: open, free: open, delete: open }
  expect(await changeFive()).toEqual({ ...refused, draw: null })
  // Nor does an owner take it to another branch, by itself or with its floor.
  const owner = await clientFor(backend, shop.tenant.people.customer_admin)
  const { rows } = await backend.context.db.query<{ id: string }>(
    `insert into branches (customer_id, name, code) values ($1, 'Harbour', 'HBR') returning id`,
    [shop.tenant.id],
  )
  const elsewhere = { branch_id: rows[0]!.id }
  const taken = await owner.from('pos_tables').update(elsewhere).eq('id', five)
  expect(taken.error?.message).toBe(open)
  const { data: floors } = await owner.from('floor_plans').update(elsewhere).eq('id', floorId).select('id')
  // No error here, just no row changed: on an error the data would be null and not an empty list.
  expect(floors).toEqual([])

  const move = { requestId: randomUUID(), tableId: five, toTableId: six, status: 'ordered' }
  expect(await shop.ask('move_table', move)).toMatchObject({ ok: true })
  expect(await changeFive()).toMatchObject({ rename: null, takeOff: null, free: null, delete: null })
  // Table 5 was deleted by the attempts above, so only 6 is left, with the one order that moved.
  expect(await shop.ask('read_floor', {})).toMatchObject({ tables: [{ table_number: '6', orders: [{}] }] })
})

it('gives no new table what a till without a line ordered at a deleted one', async () => {
  const paid = await order()
  await backend.context.db.query(`update sales set payment_status = 'completed' where id = $1`, [paid.id])
  expect(await changeFive()).toMatchObject({ delete: null })
  // Same number as the deleted table but a new id, so an order matched by its number would wrongly
  // land here.
  const drawn = await add('insert into pos_tables (branch_id, table_number) values ($1, $2)', '5')
  // Both still name the deleted table's id or its paid order. The second sends an empty header, so
  // only the order's id links it to the table.
  const late = [
    await order(),
    // It doesn't know yet that another till was paid for this one.
    await order(five, shop, { orderId: paid.id, header: {} }),
  ]
  expect(await shop.ask('read_order', { tableId: drawn })).toMatchObject({ order: null })
  const { orders } = await shop.ask('list_open_orders', {})
  expect(orders.map(({ id }) => id).toSorted()).toEqual(late.map(({ id }) => id).toSorted())
  for (const tab of orders) {
    expect(tab).toMatchObject({ customer_name: 'Table 5', table_id: null, table_number: null })
  }
})

// Skipped without DATABASE_URL.
describe.runIf(process.env.DATABASE_URL)('at the same moment', () => {
  let server: Backend
  beforeAll(async () => {
    server = await startServerBackend()
  })
  afterAll(() => server.close())

  it('keeps an order at its table, or among the tabs, whatever the office does there', async () => {
    const busy = await openShop(server)
    const office = await clientFor(server, busy.tenant.people.branch_manager)
    for (let round = 0; round < 60; round++) {
      const number = `T${round}`
      const id = await add(
        'insert into pos_tables (branch_id, table_number) values ($1, $2)',
        number,
        server,
        busy,
      )
      const table = office.from('pos_tables')
      const isDeleted = round % 2 === 0
      // Even rounds delete and odd ones rename. The delay is the round modulo 12 in milliseconds,
      // so deletes wait 0, 2 up to 10 and renames 1, 3 up to 11, each delay five times in 60
      // rounds.
      const change = () =>
        (isDeleted ? table.delete() : table.update({ table_number: `New ${round}` }))
          .eq('id', id)
          .select('id')
      // Before, while and after the order is written.
      const [sale, { error }] = await Promise.all([order(id, busy), setTimeout(round % 12).then(change)])
      if (error) expect(error.message).toMatch(/has an open order|Guests are seated/)
      // A delete that went through must have come before the order, which then stands without a
      // table. After a refusal or a rename the order keeps the table's id.
      if (isDeleted && !error) expect(sale).toMatchObject({ table_id: null, table_number: null })
      else expect(sale.table_id).toBe(id)
    }
  })
})
