import type { Clock } from './clock'
import type { Device } from './device'
import { installPrinters, installTerminals, newDeviceFor } from './evening'
import type { MortalBackend } from './mortalBackend'
import { notices } from './notices'
import { randomFrom } from './random'
import { redrawUntil } from './redrawing'
import type { RungUp } from './rungUp'
import { misplacedIn } from './serviceRules'
import { openShop, type Shop } from './shop'
import { disturbLine, killBackend } from './troubles'
import { newWaiter, type Taking, type Waiter } from './waiter'

/*
 * A restaurant's evening: three tills take orders at the same three tables, for one kitchen. They add and take off, save,
 * send, fire courses, move, split, pay and close while the office redraws the floor, lines break, pages end and the backend
 * dies, and the day is closed while one of them has no line.
 */

/** A record of a till's queue. */
export interface Waiting {
  status?: string
  sale?: { total_amount: number }
  sale_items?: { product_name: string; quantity: number }[]
}

export interface Service {
  shop: Shop
  rungUp: RungUp
  takings: Taking[]
  story: string[]
  /** All that came out of the kitchen's printer. */
  paper: string[]
  /** What is still in the queues of the tills in the end. */
  waiting: Waiting[]
  /** Open orders that no till finds, or that others would pay, before the day is closed. */
  misplaced: string[]
}

const MINUTE = 60_000
const TABLES = 3

export async function playService(
  backend: MortalBackend,
  clock: Clock,
  seed: number,
  minutes: number,
): Promise<Service> {
  const random = randomFrom(seed)
  const another = () => randomFrom(random.upTo(2 ** 31))
  const shop = await openShop(backend.alive)
  notices.length = 0
  const rungUp: RungUp = { dishes: [], settlements: [] }
  const service: Service = { shop, rungUp, takings: [], story: [], paper: [], waiting: [], misplaced: [] }
  await installTables(backend, shop)
  const { printers } = await installPrinters(backend.alive, shop)
  const devices: Device[] = []
  const waiters: Waiter[] = []
  for (const place of await installTerminals(backend.alive, shop)) {
    const device = await newDeviceFor(place.session, shop, backend.alive, clock)
    devices.push(device)
    waiters.push(newWaiter({ ...service, number: devices.length, clock, device, place, random: another() }))
  }

  async function play() {
    for (const { openTill } of waiters) await clock.during(openTill())
    for (const { storeFloor } of waiters) await storeFloor()
    await clock.sleep(MINUTE)
    const closing = clock.now() + minutes * MINUTE
    const until = { clock, isOpen: () => clock.now() < closing }
    const redrawn = redrawUntil(closing, { ...service, clock, backend, random: another() })
    const troubles = [
      killBackend(until, backend, another()),
      ...devices.map((device) => disturbLine(until, device, another())),
    ]
    await Promise.all(waiters.map(({ serveUntil }) => serveUntil(closing)))
    await Promise.all([redrawn, ...troubles])
    service.misplaced = await clock.during(misplacedIn(backend.alive, shop))
    devices[1]!.line = () => 'cut'
    for (const { tidy } of waiters) await tidy()
    await waiters[0]!.closeDay()
    devices[1]!.line = () => 'answered'
    // All that waits has its time limits.
    await clock.sleep(5 * MINUTE)
    for (const { readQueue } of waiters) service.waiting.push(...((await readQueue()) as Waiting[]))
  }
  await clock.run(play())
  for (const { leave } of waiters) leave()
  for (const printer of printers) {
    service.paper.push(...printer.prints)
    await printer.close()
  }
  return service
}

/** And a manager at each till, who may allow what a waiter may not. */
async function installTables({ alive: { context } }: MortalBackend, { tenant }: Shop): Promise<void> {
  await context.db.query(
    `with floor as (insert into floor_plans (branch_id, name) values ($1, 'Ground') returning id)
     insert into pos_tables (branch_id, floor_plan_id, table_number) select $1, id, number from floor, generate_series(1, $2) number`,
    [tenant.branchId, TABLES],
  )
  await context.db.query(
    `insert into user_permissions (user_id, permission, customer_id, branch_id)
     select $1, unnest(array['void_transactions', 'resend_order']), $2, $3`,
    [tenant.people.branch_manager.id, tenant.id, tenant.branchId],
  )
}
