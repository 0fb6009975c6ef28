/*
 * Plays a random run of till actions against a test backend while one of the three screens may
 * lose its line, sleep or reload. `newScreen` gives each screen a device and one page; the till's
 * page publishes its state, and the display pages follow it through the till's pairing code. After
 * each step `compare` polls until both displays hold what the till holds, or fails at the time
 * limit. The pages share the `sockets` map, keyed by page, through which one screen's line is cut
 * while the others keep theirs.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { FollowedTill } from '@/customer-screens/display/followTill'
import { signInTerminal } from '@/testing/device'
import { type Backend, startTestBackend, type Tenant, trustDevice } from '../backend/testing'
import { type Device, newDevice, type Tab, tabId } from './device'
import { type Random, randomFrom } from './random'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'
import { openShop, type Shop } from './shop'

/*
 * A till and two displays, each on a device and a line of its own. Whatever happened to a line: as soon as it is back, each
 * display shows what the till shows.
 */
const SEEDS = seedsToPlay(1)
const STEPS = isLong ? 150 : 30
/** What only the next beat puts right is wrong until then. */
const BACK_WITHIN_MS = 5000

let backend: Backend
/** Of each open page. */
const sockets = new Map<number, WebSocket[]>()

beforeAll(async () => {
  backend = await startTestBackend()
  hushApplication()
})
afterAll(() => backend.close())

/**
 * The imports run when a page calls this, not when the test file loads. Spreading puts the exports
 * of seven modules in one object, so if two of them exported the same name, the later would win.
 */
const loadTill = async () => ({
  ...(await import('@/pos/customer-display/showCustomer')),
  ...(await import('@/pos/till/selling/afterSale')),
  ...(await import('@/pos/till/selling/holdCart')),
  ...(await import('@/pos/till/gates/signIn')),
  ...(await import('@/pos/till/testTill')),
  ...(await import('@/terminal/session/tillLine')),
  ...(await import('@/device/terminalSession')),
})
const loadDisplay = () => import('@/customer-screens/display/followTill')

/** A device with one page, whose line can be cut. */
function newScreen<Modules>(
  load: () => Promise<Modules>,
  start: (tab: Tab & Modules) => void | Promise<void>,
) {
  const device = newDevice(backend)
  // Each page's own, so that one line can be cut without the others.
  vi.stubGlobal(
    'WebSocket',
    class extends WebSocket {
      constructor(address: string, protocols?: string[]) {
        super(address, protocols)
        // The page is looked up as the socket is made, so the socket is filed under whichever page
        // opened it. Each screen stubs the global again, but the class extends the imported
        // `WebSocket` and not the previous stub, so a socket is filed once.
        sockets.set(tabId(), [...(sockets.get(tabId()) ?? []), this])
      }
    },
  )
  let tab: Tab & Modules
  // `terminate` drops the connection without a closing handshake, as a broken line would. The
  // entry goes too, so a later cut touches only sockets opened since.
  const hangUp = () => {
    for (const socket of sockets.get(tab.id) ?? []) socket.terminate()
    sockets.delete(tab.id)
  }
  return {
    device,
    async open() {
      tab = await device.openTab(load)
      await tab.run(async () => start(tab))
    },
    close() {
      // The page goes before its sockets, so it isn't there to answer the drop by connecting
      // again.
      tab.kill()
      hangUp()
    },
    cut() {
      // Set before the sockets drop, so that a page reacting to the loss already finds its device
      // without a line.
      device.onLine = false
      hangUp()
    },
    mend(sign: 'online' | 'tillora:tabwake') {
      // The line is back before the page is told, since the sign may make it connect at once.
      device.onLine = true
      device.tell(sign)
    },
  }
}

type Till = ReturnType<Awaited<ReturnType<typeof loadTill>>['testTill']>

function newTillScreen({ tenant }: Shop, device: (device: Device) => void) {
  let till!: Till
  let work!: Tab & Awaited<ReturnType<typeof loadTill>>
  // Runs again at each reload: `work` and `till` then point to the new page, and `act` reaches
  // that one.
  const screen = newScreen(loadTill, (tab) => {
    const place = { terminal_id: tenant.terminalId, branch_id: tenant.branchId, customer_id: tenant.id }
    work = tab
    till = tab.testTill({ session: place, businessName: 'Padstal' })
    // The session is taken to be there, so the `device` callback has to sign in before `open` is
    // called.
    tab.openTillLine(tab.readTerminalSession()!)
    tab.showCustomer(till)
  })
  device(screen.device)
  return {
    ...screen,
    act: (action: (till: Till, tab: typeof work) => unknown) => work.run(async () => action(till, work)),
  }
}

function newDisplayScreen(code: string) {
  let shown: FollowedTill | null = null
  let page = 0
  const screen = newScreen(loadDisplay, (tab) => {
    page = tab.id
    tab.followTill(code, (till) => {
      // A page that was closed by a reload may still call back; only the newest page may change
      // what is shown.
      if (tab.id === page) shown = till
    })
  })
  return { ...screen, read: () => shown?.sale }
}

/** What a customer can tell apart. */
const seenOn = (till: Till) => ({
  cart: till.cart.readCart().lines.map(({ name, quantity }) => `${quantity} ${name}`),
  total: till.readTotals().total,
  tender: till.read().dialogs.payment ? till.read().screen.tender : null,
})
/**
 * Gives null until a first state has arrived. That equals nothing the till can show, so `compare`
 * goes on waiting.
 */
const seenBy = (display: ReturnType<typeof newDisplayScreen>) => {
  const sale = display.read()
  return (
    sale && {
      cart: sale.cart.map(({ name, quantity }) => `${quantity} ${name}`),
      total: sale.total,
      tender: sale.tender,
    }
  )
}

function nextStep(
  { products, tenant }: Shop,
  random: Random,
): (till: Till, tab: Awaited<ReturnType<typeof loadTill>>) => void {
  const { cashier } = tenant.people
  const product = random.pick(products)
  // Product and amount are drawn whichever action is picked afterwards. The action itself runs
  // later, inside the till's page.
  const tendered = 500 + random.upTo(500)
  return random.pick<ReturnType<typeof nextStep>>([
    ({ cart }) => cart.addToCart({ productId: product.id, name: product.name, price: product.price }),
    ({ cart }) => cart.addToCart({ productId: product.id, name: product.name, price: product.price }),
    ({ cart }) => cart.updateQuantity(0, random.upTo(4)),
    ({ cart }) => cart.clearCart(),
    (till, { emptyCart }) => emptyCart(till),
    (till, { signInAtTill }) => signInAtTill(till, { id: cashier.id, full_name: cashier.fullName }),
    (till) => {
      // The total is read when the action runs: 120 with 650 tendered gives 530 change. The
      // dialog's promise is not awaited, because the payment has to stay open for `seenOn` to
      // report the tender.
      const { total } = till.readTotals()
      void till.ask('payment')
      till.change('screen', { tender: { method: 'cash', total, tendered, change: tendered - total } })
    },
    (till, { resetTillAfterSale, thankCustomer }) => {
      resetTillAfterSale(till, 'cash')
      thankCustomer(till, { change: 8 })
    },
  ])
}

async function pairingCode({ terminalId }: Tenant): Promise<string> {
  const { rows } = await backend.context.db.query<{ code: string }>(
    'select customer_display_code as code from terminals where id = $1',
    [terminalId],
  )
  return rows[0]!.code
}

it.each(SEEDS)(
  'two displays show what their till shows, whatever breaks (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    const shop = await openShop(backend)
    const trusted = await trustDevice(backend, shop.tenant)
    const till = newTillScreen(shop, () => signInTerminal(trusted))
    const code = await pairingCode(shop.tenant)
    const displays = [newDisplayScreen(code), newDisplayScreen(code)]
    const screens = [till, ...displays]
    for (const screen of screens) await screen.open()

    const story: string[] = []
    let slowest = 0
    async function compare() {
      const since = performance.now()
      await vi.waitFor(async () => {
        // The till is asked again at each attempt, so the displays are held against its present
        // state. On failure the message shows the last eight steps.
        const expected = await till.act(seenOn)
        for (const display of displays) expect(seenBy(display), story.slice(-8).join('\n')).toEqual(expected)
      }, BACK_WITHIN_MS)
      slowest = Math.max(slowest, performance.now() - since)
    }
    // Both displays must have the opening state before anything breaks.
    await compare()
    for (let step = 0; step < STEPS; step++) {
      const action = nextStep(shop, random)
      // Half of the steps pass without trouble; the other three kinds share the rest.
      const trouble = random.pick(['none', 'none', 'none', 'line', 'sleep', 'reload'] as const)
      const at = random.upTo(screens.length)
      const screen = screens[at]!
      // Putting the function in the string writes out its source, which tells what the step did.
      story.push(`${step}: ${trouble} at ${at}, ${action}`)
      if (trouble === 'line' || trouble === 'sleep') screen.cut()
      if (trouble === 'reload') screen.close()
      // The action falls between trouble and mending, so a display that is cut off misses it and
      // has to catch up. Trouble may hit the till itself.
      await till.act(action)
      if (trouble === 'line') screen.mend('online')
      if (trouble === 'sleep') screen.mend('tillora:tabwake')
      if (trouble === 'reload') await screen.open()
      await compare()
    }
    process.stdout.write(`Customer display ${seed}: slowest ${Math.round(slowest)} ms\n`)
  },
  MOST_MS,
)
