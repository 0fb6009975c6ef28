import type { Clock } from './clock'
import type { Device, Tab } from './device'
import { notices } from './notices'
import type { Random } from './random'
import type { Shop } from './shop'
import { loadTill, openTillPage, type Place, type Till } from './tillPage'

/** Who buys something. Each of his dishes has a mark that stands on every paper and in every row of it. */
export interface Guest {
  marks: string[]
  /** In cents. */
  total: number
  /** "perhaps" where the power went before anybody could see it. */
  paid: 'yes' | 'no' | 'perhaps'
  /** The till has said once that his order is safe in the list. */
  wasHeld: boolean
  /** When the cashier pressed Pay, and when the till was free again. */
  paidAt: [number, number] | null
  /** His goods stood only on a screen that the power took, and local storage is written down late. */
  mayBeForgotten: boolean
}

/** What a cashier waited for while his customer looked on. The device's own work takes no time in a drill. */
export interface Wait {
  for: 'selling' | 'holding' | 'recalling' | 'signing in'
  ms: number
}

const load = async () => ({
  ...(await loadTill()),
  ...(await import('@/pos/held/heldOrderActions')),
  ...(await import('@/pos/held/heldOrders')),
  ...(await import('@/pos/cash-up/missedDays')),
  ...(await import('@/pos/cash-up/shiftAtTill')),
  ...(await import('@/pos/shift/openShift')),
  ...(await import('@/pos/till/gates/dayOff')),
  ...(await import('@/terminal/cashup/dayUnderWay')),
  ...(await import('@/terminal/sessions/offlineCashSessions')),
})

type Modules = Awaited<ReturnType<typeof load>>

export interface Workplace {
  clock: Clock
  shop: Shop
  device: Device
  place: Place
  random: Random
  /** Of the station that prints coffee. */
  bar: string
  guests: Guest[]
  waits: Wait[]
  /** Why a till has sent its guests away. */
  shut: string[]
}

const SECOND = 1000
const MINUTE = 60 * SECOND

export type Cashier = ReturnType<typeof newCashier>

export function newCashier({ clock, shop, device, place, random, bar, guests, waits, shut }: Workplace) {
  const { tenant, products } = shop
  let tab: Tab & Modules
  let till: Till

  /** Gives null when the page ends meanwhile. */
  const atTill = <Result>(work: () => Promise<Result>): Promise<Result | null> =>
    Promise.race([tab.run(work), tab.gone.then(() => null)])

  async function timed<Result>(what: Wait['for'], work: () => Promise<Result>): Promise<Result> {
    const begun = clock.now()
    const result = await work()
    waits.push({ for: what, ms: clock.now() - begun })
    return result
  }

  async function openTill() {
    const page = await openTillPage(device, load, place, shop)
    tab = page.tab
    till = page.till
  }

  const signIn = () =>
    atTill(async () => {
      for (;;) {
        const code = tenant.people.cashier.waiterCode!
        const answer = await timed('signing in', () => tab.signInWithStaffCode(tenant.branchId, code))
        if (answer.outcome !== 'refused') return tab.signInAtTill(till, answer.staff)
        await clock.sleep(5 * SECOND)
      }
    })

  /** As the till does when it opens: its shift goes on, or somebody puts in a float. */
  const takeUpShift = () =>
    atTill(async () => {
      const { branchId, people } = tenant
      const terminalId = place.session!.terminal_id!
      if (!(await tab.shiftAtTill(till))) {
        const tradingDate = await tab.dayUnderWay(branchId, terminalId)
        const clientSessionId = tab.newCashSessionId()
        const userId = people.cashier.id
        await tab.openShift({ clientSessionId, branchId, terminalId, userId, float: 500, tradingDate })
      }
      const { id = null, openedAt = null, tradingDate = null } = (await tab.shiftAtTill(till)) ?? {}
      till.change('shift', { cashSessionId: id, openedAt, tradingDate })
    })

  /** What stands in front of the till before it sells. */
  const lookAtGate = () =>
    atTill(async () => {
      const closed = tab.dayOffOf(till)
      const missed = await tab.findMissedDays(till)
      const code = place.session!.terminal_code
      if (closed) shut.push(`${code} was shut in the middle of the evening: ${closed.reason}`)
      if (missed)
        shut.push(`${code} asked for the day end of ${missed.missedDates} in the middle of the evening`)
    })

  const onScreen = () => {
    const names = till.cart.readCart().lines.map(({ name }) => name)
    return guests.filter(({ marks }) => names.some((name) => marks.some((mark) => name.endsWith(mark))))
  }

  async function ringUp() {
    await lookAtGate()
    const guest: Guest = {
      ...{ marks: [], total: 0, paid: 'no', paidAt: null },
      ...{ wasHeld: false, mayBeForgotten: false },
    }
    guests.push(guest)
    const name = guests.length
    for (let dish = 1 + random.upTo(3); dish > 0; dish--) {
      const product = random.pick(products)
      const mark = `#${String(name).padStart(3, '0')}.${dish}`
      const quantity = 1 + random.upTo(3)
      guest.marks.unshift(mark)
      guest.total += Math.round(product.price * 100) * quantity
      await atTill(async () =>
        till.cart.addToCart({
          productId: product.id,
          name: `${product.name} ${mark}`,
          price: product.price,
          vatType: product.vat,
          quantity,
          kitchenStationId: product.name === 'Coffee' ? bar : null,
          modifiers: [{ name: mark, priceAdjustment: 0 }],
        }),
      )
      await clock.sleep(SECOND + random.upTo(2 * SECOND))
    }
  }

  async function pay() {
    const served = onScreen()
    if (served.length === 0) return
    for (const guest of served) guest.paid = 'perhaps'
    const begun = clock.now()
    const isTaken = await atTill(() =>
      timed('selling', async () => {
        tab.openPayment(till)
        return tab.submitPayment(till, { paymentMethod: 'cash' }).then(
          () => true,
          () => false,
        )
      }),
    )
    for (const guest of served) {
      if (isTaken !== null) guest.paid = isTaken ? 'yes' : 'no'
      guest.paidAt = [begun, clock.now()]
    }
  }

  async function hold() {
    const served = onScreen()
    const isHeld = await atTill(() =>
      timed('holding', () => tab.holdCurrentOrder(till, served[0]!.marks[0]!)),
    )
    if (isHeld) for (const guest of served) guest.wasHeld = true
  }

  /** What the dialog of held orders shows. */
  const readList = async () => {
    const local = await atTill(() => tab.readOrdersOnDevice(tenant.branchId))
    if (!local || !device.onLine) return local ?? []
    const uploaded = new Set(local.map((order) => order.server_id))
    const ofBranch = await atTill(() => tab.readOrdersOfBranch(tenant.branchId).catch(() => []))
    return [...local, ...(ofBranch ?? []).filter(({ id }) => !uploaded.has(id))]
  }

  async function recall() {
    const orders = await readList()
    if (orders.length === 0) return
    const order = random.pick(orders)
    const before = onScreen()
    const isBack = await atTill(() => timed('recalling', () => tab.recallOrder(till, order)))
    if (isBack) for (const guest of before) guest.wasHeld = true
    await clock.sleep(2 * SECOND)
  }

  /** A reload, or a power cut after which local storage is as it was up to a minute before. */
  async function breakDown() {
    for (const guest of onScreen()) guest.mayBeForgotten ||= !guest.wasHeld
    tab.kill()
    for (const notice of notices) {
      const wasRead = notice.at < clock.now() - 5 * SECOND
      if (notice.tab === tab.id && !wasRead) notice.isGone = true
    }
    if (random.chance(0.5)) device.forgetSince(clock.now() - random.upTo(MINUTE))
    await clock.sleep(3 * SECOND + random.upTo(20 * SECOND))
    await clock.during(openTill())
    await signIn()
    await takeUpShift()
  }

  async function serveUntil(closing: number) {
    await clock.sleep(random.upTo(5 * SECOND))
    await signIn()
    while (clock.now() < closing) {
      if (random.chance(0.25)) await recall()
      if (random.chance(0.2)) await signIn()
      if (random.chance(0.05)) await breakDown()
      if (onScreen().length === 0) await ringUp()
      if (random.chance(0.25)) await hold()
      else await pay()
      if (random.chance(0.1)) {
        // Its slips and its upload are on their way.
        await clock.sleep(random.upTo(3) * 700)
        await breakDown()
      }
      await clock.sleep(4 * SECOND + random.upTo(20 * SECOND))
    }
  }

  return { openTill, takeUpShift, serveUntil, pay, readList, leave: () => tab.kill() }
}
