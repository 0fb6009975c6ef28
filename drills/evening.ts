import { vi } from 'vitest'
import { type LoopbackPrinter, startLoopbackPrinter } from '@/printing/testing/loopbackPrinter'
import { type Backend, trustDevice } from '../backend/testing'
import { type Cashier, type Guest, newCashier, type Wait } from './cashier'
import type { Clock } from './clock'
import { type Device, newDevice } from './device'
import type { MortalBackend } from './mortalBackend'
import { type Notice, notices } from './notices'
import { randomFrom } from './random'
import { openShop, type Shop } from './shop'
import { disturbLine, disturbPrinter, killBackend } from './troubles'

/*
 * The end of a Friday evening at a branch that is closed on Saturdays: three tills that sell, hold and take back each other's
 * orders past midnight, and print for a kitchen and a bar, while everything around them fails. The clocks of two are wrong.
 */

vi.doMock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
// What a page loads late comes from the modules of the page that was opened last, where errors are of other classes.
vi.doMock('@/printing/transports/networkPrinter', (load) => load())
// Members, combos and price lists for a time without a line: nobody here asks for them, and each page reads thirty tables.
vi.doMock('@/terminal/catalogue/offlineExtras', async (load) => ({
  ...(await load<object>()),
  cacheOfflineExtras: async () => ({ total: 1 }),
}))

export interface Evening {
  shop: Shop
  guests: Guest[]
  waits: Wait[]
  notices: Notice[]
  /** All that came out of any printer. */
  paper: string[]
  /** What each till shows as held in the end, by the marks in it. */
  lists: string[][][]
  shut: string[]
}

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const SATURDAY = 6
/** By how much the clock of each till is ahead. */
const CLOCKS = [0, -24 * HOUR, 2 * HOUR]

export async function playEvening(
  backend: MortalBackend,
  clock: Clock,
  seed: number,
  minutes: number,
): Promise<Evening> {
  const random = randomFrom(seed)
  const another = () => randomFrom(random.upTo(2 ** 31))
  const shop = await openShop(backend.alive)
  notices.length = 0
  const evening: Evening = { shop, guests: [], waits: [], notices, paper: [], lists: [], shut: [] }
  const { printers, bar } = await installPrinters(backend.alive, shop)
  await backend.alive.context.db.query(
    'insert into branch_trading_schedules (branch_id, closed_weekdays) values ($1, $2)',
    [shop.tenant.branchId, [SATURDAY]],
  )
  const devices: Device[] = []
  const cashiers: Cashier[] = []
  for (const place of await installTerminals(backend.alive, shop)) {
    const device = await newDeviceFor(place.session, shop, backend.alive, clock)
    device.clockOffsetMs = CLOCKS[devices.length]!
    devices.push(device)
    cashiers.push(newCashier({ ...evening, clock, device, place, bar, random: another() }))
  }

  async function play() {
    for (const { openTill } of cashiers) await clock.during(openTill())
    // They know their staff and printers by then, and have written it down.
    await clock.sleep(MINUTE)
    for (const { takeUpShift } of cashiers) await takeUpShift()
    const closing = clock.now() + minutes * MINUTE
    const until = { clock, isOpen: () => clock.now() < closing }
    const troubles = [
      killBackend(until, backend, another()),
      ...devices.map((device) => disturbLine(until, device, another())),
      ...printers.map((printer) => disturbPrinter(until, printer, another())),
    ]
    await Promise.all(cashiers.map(({ serveUntil }) => serveUntil(closing)))
    await Promise.all(troubles)
    for (const { pay } of cashiers) await pay()
    // All that waits has its time limits, and others look after what nobody asks for.
    await clock.sleep(5 * MINUTE)
    for (const { readList } of cashiers) evening.lists.push((await readList()).map(marksOf))
  }
  await clock.run(play())
  for (const { leave } of cashiers) leave()
  for (const printer of printers) {
    evening.paper.push(...printer.prints)
    await printer.close()
  }
  return evening
}

const marksOf = ({ cart_data }: { cart_data: unknown }): string[] => [
  ...new Set(JSON.stringify(cart_data).match(/#\d+\.\d/g)),
]

export async function installPrinters({ context }: Backend, { tenant }: Shop) {
  const { rows } = await context.db.query<{ id: string }>(
    `insert into kitchen_stations (branch_id, name) values ($1, 'Bar') returning id`,
    [tenant.branchId],
  )
  const bar = rows[0]!.id
  const printers: LoopbackPrinter[] = []
  for (const station of [null, bar]) {
    const printer = await startLoopbackPrinter()
    printers.push(printer)
    await context.db.query(
      `insert into branch_printers (branch_id, name, printer_type, assigned_station_id, connection_type, ip_address, status)
       values ($1, $2, $2, $3, 'network', $4, 'online')`,
      [tenant.branchId, station ? 'bar' : 'kitchen', station, printer.address],
    )
  }
  return { printers, bar }
}

export async function installTerminals({ context }: Backend, { tenant }: Shop) {
  const { branchId } = tenant
  await context.db.query(
    `insert into terminals (branch_id, terminal_code) select id, code || '-T' || number
     from branches, generate_series(2, 3) number where id = $1`,
    [branchId],
  )
  const { rows } = await context.db.query<{ id: string; code: string; branch: object }>(
    `select terminals.id, terminal_code as code, to_jsonb(branches) as branch
     from terminals join branches on branches.id = branch_id where branch_id = $1 order by terminal_code`,
    [branchId],
  )
  return rows.map(({ id, code, branch }) => ({
    session: {
      terminal_id: id,
      terminal_code: code,
      branch_id: branchId,
      customer_id: tenant.id,
      kind: 'pos' as const,
    },
    branchData: branch as never,
  }))
}

/** One that the backend trusts for the terminal. */
export async function newDeviceFor(
  session: { terminal_id: string },
  { tenant }: Shop,
  backend: Backend,
  clock: Clock,
): Promise<Device> {
  const identity = await trustDevice(backend, { ...tenant, terminalId: session.terminal_id })
  const device = newDevice(backend, { clock })
  localStorage.setItem('terminal_session', JSON.stringify(session))
  localStorage.setItem('terminal_device_trust', JSON.stringify({ v: 2, ...identity, issuedAt: '2027-01-01' }))
  return device
}
