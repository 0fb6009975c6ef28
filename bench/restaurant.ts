import { randomUUID } from 'node:crypto'
import { openShop, type Shop } from '../backend/functions/sync-terminal-data/fixtures'
import {
  type Backend,
  type Client,
  clientFor,
  startServerBackend,
  startTestBackend,
} from '../backend/testing'
import { fingerprintOf } from '../src/shared/kitchenMove'
import type { Figure } from './run'

/*
 * A full house at a branch that has traded for years. `scripts/with-postgres.sh npm run bench -- restaurant` measures it
 * on a server, where tills don't wait for each other.
 */

const OLD_LINES = 500_000
const LINES_OF_OLD_SALE = 10
const TABLES = 60
const LINES_ON_TABLE = 40
/** Of each table's lines: 1,500 in all. */
const COOKED_ON_TABLE = 25
const TILLS = 4
const BOARDS = 3
const ROUNDS = 60

export async function measureRestaurant(): Promise<Figure[]> {
  const backend = await (process.env.DATABASE_URL ? startServerBackend() : startTestBackend())
  try {
    const shop = await openShop(backend)
    await addHistory(backend, shop)
    const tables = await seatEverybody(backend, shop)
    const cook = await clientFor(backend, shop.tenant.people.kitchen_user)
    const roundTrip = await timesOf(() =>
      fetch(`${backend.url}/auth/v1/health`).then((reply) => reply.text()),
    )
    const opening = await timesOf((at) => shop.ask('read_order', { tableId: tables[at % TABLES]! }))
    const floor = await timesOf(() => shop.ask('read_floor', {}))
    const sending = await timesOf((at) => sendRound(shop, tables[at % TABLES]!))
    const board = await timesOf(() => readBoard(cook, shop))
    const link = await linkOfStation(backend, shop)
    const byLink = await timesOf(() => cook.functions.invoke('fetch-kds-orders', { body: link }))
    const shown = await timesUntilShown(backend, shop, tables)
    const most = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)]!
    const overTrip = (times: number[]) => most(times) - roundTrip.toSorted((a, b) => a - b)[ROUNDS / 2]!
    return [
      {
        what: `open a table of ${LINES_ON_TABLE} lines, beyond one round trip`,
        value: overTrip(opening),
        unit: 'ms',
        aim: 100,
      },
      {
        what: 'send a round to the kitchen, beyond one round trip',
        value: overTrip(sending),
        unit: 'ms',
        aim: 100,
      },
      { what: `the floor plan with ${TABLES} tables`, value: most(floor), unit: 'ms' },
      { what: 'all that the kitchen has to make', value: most(board), unit: 'ms' },
      { what: 'the same by the link of a station, which asks every 5 s', value: most(byLink), unit: 'ms' },
      { what: 'until another kitchen screen has the round', value: most(shown), unit: 'ms', aim: 1000 },
    ]
  } finally {
    await backend.close()
  }
}

/** By as many as there are tills, at the same time. */
async function timesOf(work: (at: number) => Promise<unknown>): Promise<number[]> {
  const times: number[] = []
  for (let at = 0; at < ROUNDS; at += TILLS) {
    await Promise.all(
      Array.from({ length: TILLS }, async (_, till) => {
        const start = performance.now()
        await work(at + till)
        times.push(performance.now() - start)
      }),
    )
  }
  return times
}

/** Nobody presses Complete, so most of it still counts as waiting. */
async function addHistory({ context }: Backend, { tenant, cola }: Shop) {
  await context.db.exec(`
    set session_replication_role = replica;
    with old as (
      insert into sales (branch_id, order_number, order_status, payment_status, payment_method, total_amount, created_at)
      select '${tenant.branchId}', 'OLD-' || number, 'completed', 'completed', 'cash', 100,
        now() - interval '2 days' - number * interval '10 minutes'
      from generate_series(1, ${OLD_LINES / LINES_OF_OLD_SALE}) number
      returning id, created_at
    )
    insert into order_items (sale_id, product_id, quantity, unit_price, subtotal, status, created_at)
    select id, '${cola}', 1, 10, 10, 'pending', created_at from old, generate_series(1, ${LINES_OF_OLD_SALE});
    set session_replication_role = default;
    analyze;`)
}

const lineOf = ({ cola }: Shop) => {
  const key = randomUUID()
  const line = { key, productId: cola, name: 'Cola', price: 10, basePrice: 10, quantity: 1 }
  return { key, by: 1, line }
}

const save = (shop: Shop, tableId: string, lines: ReturnType<typeof lineOf>[], sent: number) =>
  shop.ask('save_order', {
    id: randomUUID(),
    revision: 1,
    header: { table_id: tableId },
    lines,
    send: lines.slice(0, sent).map(({ key }) => key),
  } as never)

const sendRound = (shop: Shop, tableId: string) => save(shop, tableId, [lineOf(shop), lineOf(shop)], 2)

async function seatEverybody({ context }: Backend, shop: Shop): Promise<string[]> {
  const { rows } = await context.db.query<{ id: string }>(
    `insert into pos_tables (branch_id, table_number) select $1, number from generate_series(1, $2) number returning id`,
    [shop.tenant.branchId, TABLES],
  )
  const tables = rows.map(({ id }) => id)
  for (const table of tables) {
    const lines = Array.from({ length: LINES_ON_TABLE }, () => lineOf(shop))
    await save(shop, table, lines, COOKED_ON_TABLE)
  }
  return tables
}

async function linkOfStation({ context }: Backend, { tenant }: Shop) {
  const token = randomUUID()
  const { rows } = await context.db.query<{ id: string }>(
    `insert into kitchen_stations (branch_id, name, kds_token_hash, kds_token_expires_at)
     values ($1, 'Grill', $2, now() + interval '1 day') returning id`,
    [tenant.branchId, await fingerprintOf(token)],
  )
  return { branchId: tenant.branchId, stationId: rows[0]!.id, token }
}

/** As a screen does it, the page of a thousand lines and the next. */
async function readBoard(cook: Client, { tenant }: Shop): Promise<void> {
  const since = new Date(Date.now() - 86_400_000).toISOString()
  for (let from = 0, read = 1000; read === 1000; from += 1000) {
    const { data } = await cook
      .from('order_items')
      .select(
        'id, quantity, status, notes, created_at, products(name), sales!inner(order_number, table_number)',
      )
      .in('status', ['pending', 'preparing'])
      .gte('created_at', since)
      .eq('sales.branch_id', tenant.branchId)
      .in('sales.payment_status', ['pending', 'paid', 'completed'])
      .order('created_at')
      .order('id')
      .range(from, from + 999)
      .throwOnError()
    read = data.length
  }
}

/** They wait for what else comes with a change, and read then. */
const SETTLES_MS = 300

async function timesUntilShown(backend: Backend, shop: Shop, tables: string[]): Promise<number[]> {
  const waiting: (() => void)[] = []
  const cooks = await Promise.all(
    Array.from({ length: BOARDS }, () => clientFor(backend, shop.tenant.people.kitchen_user)),
  )
  for (const cook of cooks) {
    await new Promise<void>((resolve) => {
      cook
        .channel('kitchen')
        .on('postgres_changes', { event: 'INSERT', schema: 'public', table: 'order_items' }, () => {
          for (const heard of waiting.splice(0)) heard()
        })
        .subscribe((status) => status === 'SUBSCRIBED' && resolve())
    })
  }
  const times: number[] = []
  for (const table of tables.slice(0, 20)) {
    const heard = new Promise<void>((resolve) => void waiting.push(resolve))
    const start = performance.now()
    await sendRound(shop, table)
    await heard
    await new Promise((resolve) => setTimeout(resolve, SETTLES_MS))
    await Promise.all(cooks.map((cook) => readBoard(cook, shop)))
    times.push(performance.now() - start)
  }
  for (const cook of cooks) await cook.removeAllChannels()
  return times
}
