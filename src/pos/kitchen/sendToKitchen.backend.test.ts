/*
 * Runs whole tills against a test backend and checks that the kitchen hears of each dish once, on
 * its screens, on paper or both. The client, the storage and the order code are real enough to
 * save and upload; printers, toasts and the connectivity probe are replaced. Tests steer through
 * shared switches, `printer.hasPaper`, `device.onLine` and `loseNextAnswer`, and then compare four
 * views: the slips, the board, the bills and the cart on the screen. The switches outlive a test,
 * so `beforeEach` has to reset them.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import type { KitchenItem } from '@/printing/templates/slipRecord'
import { drainAll } from '@/terminal/queue/drainAll'
import { newDevice } from '@/testing/device'
import { signedInTill } from '@/testing/signedInTill'
import { till as tillClient } from '@/testing/tillClient'
import { type Backend, startTestBackend, type Tenant } from '../../../backend/testing'
import { loadTable } from '../open-orders/loadOrder'
import { saveOrderAsTab } from '../open-orders/saveOrder'
import { tillOf } from '../till/testTill'
import type { Till } from '../till/till'
import { setCourse } from './courses'
import { fireLines, requestKitchenSend } from './sendToKitchen'

const toasts: string[] = []
/**
 * Mock factories are lifted above the imports, and `vi.hoisted` lifts this object along with them.
 * `toasts` can be a plain constant, since it is touched only when a message is shown.
 */
const printer = vi.hoisted(() => ({ hasPaper: true, slips: [] as string[], order: '' }))
vi.mock('@/core/backendClient', () => import('@/testing/tillClient'))
vi.mock('@/core/connectivity/connectivity', () => ({ probeConnectivity: async () => navigator.onLine }))
vi.mock('../till/fullscreen', () => ({ exitTillFullscreen: async () => {} }))
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({
  routeKitchenTicket: async (items: KitchenItem[], { orderNumber }: { orderNumber: string }) => {
    printer.order = orderNumber
    // The order number is noted before this, so a test can read it even when no slip comes out.
    // `printRound` then returns 0, which offline means that the kitchen has heard nothing.
    if (!printer.hasPaper) return { printed: 0, skipped: items.length, errors: ['No printer'] }
    for (const { quantity, productName, removedIngredients: without = [], specialNote } of items) {
      const wishes = [...without.map((name) => `NO ${name}`), specialNote].filter(Boolean)
      printer.slips.push([`${quantity} ${productName}`, ...wishes].join(', '))
    }
    // Counts the ticket as one slip, however many items it has, while `printer.slips` gets an
    // entry for each item.
    return { printed: 1, skipped: 0, errors: [] }
  },
}))
vi.mock('@/ui/layers/toast', () => {
  const say = (text: string) => void toasts.push(text)
  return {
    notify: Object.assign(say, {
      error: say,
      warning: say,
      success: say,
      info: say,
      loading() {},
      dismiss() {},
    }),
  }
})

let backend: Backend
let tenant: Tenant
let table: { id: string; table_number: string }
const device = newDevice()
for (const method of ['warn', 'info', 'error'] as const)
  vi.spyOn(console, method).mockImplementation(() => {})

const rowsOf = async <Row>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

beforeAll(async () => {
  backend = await startTestBackend()
  // Only now: the embedded database would take itself to be in a browser.
  vi.stubGlobal('location', { origin: 'http://till', href: 'http://till/', hostname: 'till' })
})
afterAll(() => backend.close())
beforeEach(async () => {
  localStorage.clear()
  toasts.length = 0
  printer.slips.length = 0
  printer.hasPaper = true
  device.onLine = true
  // Sales still queued by an earlier test would otherwise go up with the next `drainAll`.
  await offlineStorage.clear(STORES.PENDING_SALES)
  tenant = await signedInTill(backend)
  const [row] = await rowsOf<{ id: string }>(
    `insert into pos_tables (branch_id, table_number) values ($1, '5') returning id`,
    tenant.branchId,
  )
  table = { id: row!.id, table_number: '5' }
})

/**
 * Each call makes another till for the same tenant, with a cart of its own. Two of them play two
 * waiters at one table.
 */
const opened = (): Till => {
  const till = tillOf(tenant)
  till.change('staff', { activeWaiter: { id: tenant.people.cashier.id, full_name: 'Thabo' } })
  return till
}
const ringUp = (on: Till, name: string, more = {}) =>
  on.cart.addToCart({ productId: `quote-${name}`, name, price: 50, ...more })
/**
 * Writes each line as quantity, name and, in brackets, how much the kitchen was told of: '2 Burger
 * (1)' would have one still to send.
 */
const onScreen = (on: Till) =>
  on.cart
    .readCart()
    .lines.map(({ name, quantity, sentQuantity = 0 }) => `${quantity} ${name} (${sentQuantity})`)
const send = (on: Till) => requestKitchenSend(on, { hasTables: true })
/** What the kitchen's screens show. */
async function board() {
  // Brings the rows into the form of the slips, so that both can be compared with the same text:
  // trailing zeros go from the quantity, and line breaks in the notes become commas.
  const rows = await rowsOf<{ row: string }>(
    `select trim_scale(item.quantity) || ' ' || replace(item.notes, E'\\n', ', ') as row
     from order_items as item join sales on sales.id = sale_id where branch_id = $1 order by row`,
    tenant.branchId,
  )
  return rows.map(({ row }) => row)
}
const bills = () =>
  rowsOf('select total_amount::float8 as total from sales where branch_id = $1', tenant.branchId)

/** The request arrives, and its answer doesn't. */
function loseNextAnswer() {
  const client = tillClient.client as { functions: { invoke: (...call: unknown[]) => Promise<unknown> } }
  const { functions } = client
  const invoke = async (...call: unknown[]) => {
    // The real call is awaited first, so the backend has finished its work by the time the till
    // sees a failure.
    await functions.invoke(...call)
    // Puts the real client back after one call, so that the next request gets its answer again.
    tillClient.client = client
    return { data: null, error: new TypeError('Failed to fetch') }
  }
  // Inherits everything from the real client and covers `functions` alone; other calls go through
  // unchanged.
  tillClient.client = Object.create(client as object, { functions: { value: { invoke } } })
}

it('tells the kitchen only what is new, and all of it once more when somebody allows it', async () => {
  const [a, b] = [opened(), opened()]
  await loadTable(a, table)
  const wishes = { removedIngredients: ['nuts'], specialNote: 'Well done' }
  ringUp(a, 'Burger', wishes)
  await saveOrderAsTab(a)

  await loadTable(b, table)
  // This till rang up nothing itself: it sends the burger that the other one saved without
  // sending.
  await send(b)
  expect(b.read()).toMatchObject({
    sale: { selectedTable: null, openOrder: null },
    staff: { launcherOverlayOpen: true },
  })
  expect(onScreen(b)).toEqual([])
  await loadTable(b, table)
  ringUp(b, 'Burger', wishes)
  ringUp(b, 'Beer')
  await send(b)
  const burger = '1 Burger, NO nuts, Well done'
  // The second burger has the same wishes and joins the first line, yet only the one that is new
  // goes out, with the beer.
  expect(printer.slips).toEqual([burger, burger, '1 Beer'])
  expect(await board()).toEqual(['1 Beer', burger, burger])

  await loadTable(a, table)
  const resending = send(a)
  // `send` is still waiting for the manager here. The dialog must be open before it can be closed,
  // so the test polls for it and awaits the sending afterwards.
  await vi.waitFor(() => expect(a.read().dialogs.managerOverride).toBeDefined())
  // Closing without an answer counts as a refusal: no slip is added to the three.
  a.close('managerOverride')
  await resending
  expect(printer.slips).toHaveLength(3)
  expect(onScreen(a)).toEqual(['2 Burger (2)', '1 Beer (1)'])

  const allowed = send(a)
  await vi.waitFor(() => expect(a.read().dialogs.managerOverride).toBeDefined())
  a.close('managerOverride', { userId: null, fullName: 'Naledi', level: 'Manager' })
  await allowed
  expect(printer.slips.slice(3)).toEqual(['2 Burger, NO nuts, Well done', '1 Beer'])
  // A repeat goes out on paper and adds no rows to the board. The bill stays at 3 × 50 = 150 too.
  expect(await board()).toHaveLength(3)
  expect(await bills()).toEqual([{ total: 150 }])
  const audit = `select new_data ->> 'authorized_by_name' as manager from audit_logs
    where branch_id = $1 and action_type = 'kitchen_resend'`
  // The audit entry is written without the sending waiting for it, hence the polling.
  await vi.waitFor(async () => expect(await rowsOf(audit, tenant.branchId)).toEqual([{ manager: 'Naledi' }]))
})

it('sends on paper without a line, and bills the round with the table', async () => {
  const on = opened()
  await loadTable(on, table)
  ringUp(on, 'Burger')
  await send(on)
  device.onLine = false
  await loadTable(on, table)
  ringUp(on, 'Beer')
  printer.hasPaper = false
  // With neither line nor paper the round comes to nothing, so the table isn't left and the beer
  // stays unsent.
  await send(on)
  expect(toasts.at(-1)).toBe('The kitchen doesn’t know of this order')
  expect(onScreen(on)).toContain('1 Beer (0)')

  printer.hasPaper = true
  await send(on)
  // Once the slip is out the order is kept on the device and the table is left. Loading the table
  // again, still offline, brings back the beer as sent.
  expect(onScreen(on)).toEqual([])
  await loadTable(on, table)
  expect(onScreen(on)).toContain('1 Beer (1)')
  ringUp(on, 'Cake')
  await send(on)
  expect(printer.slips).toEqual(['1 Burger', '1 Beer', '1 Cake'])

  device.onLine = true
  await drainAll()
  expect(await bills()).toEqual([{ total: 150 }])
  await loadTable(on, table)
  expect(onScreen(on)).toEqual(['1 Burger (1)', '1 Beer (1)', '1 Cake (1)'])
  // The screens have had no line: they would cook what the slips have said long ago.
  expect(await board()).toEqual(['1 Burger'])
})

it.each([true, false])(
  'cooks each dish once when no answer comes (the request arrived: %s)',
  async (arrives) => {
    const on = opened()
    await loadTable(on, table)
    ringUp(on, 'Burger')
    // Reads the keys at each call, so the second round also names what was rung up in between.
    const fire = () =>
      fireLines(
        on,
        on.cart.readCart().lines.map(({ key }) => key),
        { hasTables: true },
      )
    if (arrives) loseNextAnswer()
    else device.onLine = false
    await fire()
    // What a cook can call out, as on the receipt of a sale without a line.
    expect(printer.order).toMatch(/-OFF-\w*00\d$/)
    device.onLine = true
    // The slip counts as telling the kitchen, whether or not the request arrived.
    expect(onScreen(on)).toEqual(['1 Burger (1)'])
    ringUp(on, 'Burger')
    ringUp(on, 'Beer')
    await fire()
    expect(printer.slips).toEqual(['1 Burger', '1 Burger', '1 Beer'])
    // If the request arrived, the board has the first burger from it and the second from the next
    // round. If not, the first was on paper alone and only the second shows.
    expect(await board()).toEqual(arrives ? ['1 Beer', '1 Burger', '1 Burger'] : ['1 Beer', '1 Burger'])
    expect(onScreen(on)).toEqual(['2 Burger (2)', '1 Beer (1)'])
    expect(await bills()).toEqual([{ total: 150 }])
  },
)

it.each([true, false])(
  'prints later what has reached the kitchen’s screens alone (saved with a line: %s)',
  async (onLine) => {
    const on = opened()
    await loadTable(on, table)
    ringUp(on, 'Burger')
    loseNextAnswer()
    // Lost answer and empty printer together: the burger is on the board, but the till believes
    // that nobody knows of it.
    printer.hasPaper = false
    await send(on)
    expect([toasts.at(-1), await board()]).toEqual(['The kitchen doesn’t know of this order', ['1 Burger']])
    printer.hasPaper = true
    device.onLine = onLine
    expect(await saveOrderAsTab(on)).toBe(true)
    device.onLine = true
    await drainAll()
    // Saving starts the late slip without waiting for it. Exactly one must come out, by either way
    // of saving.
    await vi.waitFor(() => expect(printer.slips).toEqual(['1 Burger']))
    await loadTable(on, table)
    expect(onScreen(on)).toEqual(['1 Burger (1)'])
  },
)

it('prints what has reached the screens alone also when another till was paid for it meanwhile', async () => {
  const on = opened()
  await loadTable(on, table)
  ringUp(on, 'Burger')
  loseNextAnswer()
  printer.hasPaper = false
  await send(on)
  // Stands for the payment at another till, made directly in the database so that this till hears
  // nothing of it.
  await rowsOf(
    `update sales set payment_status = 'completed', order_status = 'completed' where branch_id = $1`,
    tenant.branchId,
  )
  printer.hasPaper = true
  await saveOrderAsTab(on)
  await vi.waitFor(() => expect(printer.slips).toEqual(['1 Burger']))
  // Saving again must not open a second bill for the same burger.
  expect(await bills()).toEqual([{ total: 50 }])
})

it('fires a course by its lines, whatever is taken off before them', async () => {
  const on = opened()
  await loadTable(on, table)
  for (const name of ['Soup', 'Steak', 'Cake']) ringUp(on, name)
  const lines = on.cart.readCart().lines
  setCourse(on, lines[1]!.key, 2)
  setCourse(on, lines[2]!.key, 3)
  // Takes off the soup by its position, which moves the steak from 1 to 0. Its key stays the same,
  // so the next call still fires the steak and not the cake.
  on.cart.removeFromCart(0)
  await fireLines(on, [lines[1]!.key], { hasTables: true })
  expect(onScreen(on)).toEqual(['1 Steak (1)', '1 Cake (0)'])
  await saveOrderAsTab(on)

  const other = opened()
  await loadTable(other, table)
  expect(other.cart.readCart().lines.map(({ course }) => course)).toEqual([2, 3])
  await fireLines(
    other,
    other.cart.readCart().lines.map(({ key }) => key),
    { hasTables: true },
  )
  // The other till names both lines, but the steak was sent before and only the cake is printed.
  expect(printer.slips).toEqual(['1 Steak', '1 Cake'])
})
