/*
 * Plays one waiter at one till by chance: he signs in, picks tables, rings up and changes dishes,
 * leaves by sending, saving, paying or another way, and sometimes loses the page in the middle.
 * Work on the page runs through atTill, which stops waiting once the page ends. What he did is
 * noted in the station's rungUp, takings and story, to be held against what the backend has.
 * openTill must come first, because it sets the tab and till that the rest use; serveUntil signs
 * in by itself.
 */
import type { Clock } from './clock'
import type { Device, Tab } from './device'
import { notices } from './notices'
import type { Random } from './random'
import { type Dish, notesOf, type RungUp } from './rungUp'
import type { Shop } from './shop'
import { loadTill, openTillPage, type Place, type Till } from './tillPage'

/** Money that was taken, in cents. */
export interface Taking {
  amount: number
  /** The page ended before the waiter could see whether the sale was taken. */
  isUnsure: boolean
}

const load = async () => ({
  ...(await loadTill()),
  ...(await import('@/pos/floor/floor')),
  ...(await import('@/pos/floor/tableActions')),
  ...(await import('@/pos/kitchen/courses')),
  ...(await import('@/pos/kitchen/sendToKitchen')),
  ...(await import('@/pos/open-orders/loadOrder')),
  ...(await import('@/pos/open-orders/saveOrder')),
  ...(await import('@/sale/splitSale')),
  ...(await import('@/pos/till/selling/holdCart')),
  ...(await import('@/device/storedExtras')),
  ...(await import('@/device/terminalAuth')),
})

type Modules = Awaited<ReturnType<typeof load>>

export interface Station {
  /** Of the till. */
  number: number
  clock: Clock
  shop: Shop
  device: Device
  place: Place
  random: Random
  rungUp: RungUp
  /**
   * pay() adds an entry before it submits and takes it out again when no sale was completed, so
   * during a payment the list holds one that is still unsure.
   */
  takings: Taking[]
  /** What each till showed at each turn, for whoever has to find out why a seed fails. */
  story: string[]
}

const SECOND = 1000
const MINUTE = 60 * SECOND
const COURSES = 3

export type Waiter = ReturnType<typeof newWaiter>

export function newWaiter(station: Station) {
  const { number, clock, shop, device, place, random, rungUp, takings, story } = station
  const { tenant, products } = shop
  const { dishes } = rungUp
  const { noteChange, noteSettled, noteForgotten, noteTurnedBack, noteLanded } = notesOf(
    number,
    rungUp,
    clock,
  )
  const wasBlind = watchLine(device, clock)
  /** When each order on the screen was read, by the id under which its changes are saved. */
  const readTimes = new Map<string | undefined, number>()
  let tab: Tab & Modules
  let till: Till

  /** Gives null when the page ends meanwhile. */
  const atTill = <Result>(work: () => Promise<Result>): Promise<Result | null> =>
    Promise.race([tab.run(work), tab.gone.then(() => null)])

  // Runs again after each breakdown. The other functions look up tab and till when they are
  // called, so they act on the new page; a copy kept elsewhere would point to the dead one.
  async function openTill() {
    const page = await openTillPage(device, load, place, shop)
    tab = page.tab
    till = page.till
  }

  const signIn = () =>
    atTill(async () => {
      // A refused code is tried again every five seconds; any other outcome goes on to the till
      // with the staff it names.
      for (;;) {
        const code = tenant.people.branch_manager.waiterCode!
        const answer = await tab.signInWithStaffCode(tenant.branchId, code)
        if (answer.outcome !== 'refused') return tab.signInAtTill(till, answer.staff)
        await clock.sleep(5 * SECOND)
      }
    })

  const lines = () => till.cart.readCart().lines
  // The "#" in the mark keeps numbers apart: a name ending in "#1007" doesn't end in "#007". Each
  // line must come from a dish in the list, or the callers get undefined.
  const dishOf = ({ name }: { name: string }) => dishes.find(({ mark }) => name.endsWith(mark))!

  function tell(what: string) {
    // Characters 11 to 18 of the ISO string are the time in UTC, such as 18:05:09.
    const time = new Date(clock.now()).toISOString().slice(11, 19)
    const goods = lines().map(
      (line) => `${line.quantity} ${dishOf(line).mark} (${line.sentQuantity ?? 0} sent)`,
    )
    const said = notices.findLast((notice) => notice.tab === tab.id)?.text ?? ''
    const table = till.read().sale.selectedTable?.table_number ?? '-'
    story.push(`${time} till ${number} table ${table} ${what}: ${goods} "${said.slice(0, 80)}"`)
  }

  // The first call for an id fixes its time and later calls return the same one. An order without
  // an id yet is kept under undefined.
  function orderReadAt(): number {
    const id = till.read().sale.openOrder?.request.id
    if (!readTimes.has(id)) readTimes.set(id, clock.now())
    return readTimes.get(id)!
  }

  const readQueue = async () =>
    (await atTill(() => tab.store.offlineStorage.getAll(tab.store.STORES.PENDING_SALES))) ?? []

  /** When nothing stands on the screen or in the queue, the backend has it all. */
  async function seeWhatLanded() {
    tell('then')
    // The cart is looked at after the wait for the queue, so nothing can come onto the screen
    // between that look and noteLanded.
    if ((await readQueue()).length === 0 && !tab.isCartInUse(till)) noteLanded()
  }

  /** Without a line a till can't know what others have told the kitchen of. Time limits make it late to notice. */
  function noteTold() {
    // Copied before the wait, since the lines may be sent or gone ten seconds later. Of 3 with 1
    // sent, 2 are unsent.
    const unsent = lines().map((line) => [dishOf(line), line.quantity - (line.sentQuantity ?? 0)] as const)
    // wasBlind looks back less than a minute from then, so a line lost from just under 50 seconds
    // before this call until ten seconds after it counts. The largest quantity is kept: 2 and
    // later 1 stay 2.
    clock.ringAfter(10 * SECOND, () => {
      if (!wasBlind()) return
      for (const [dish, quantity] of unsent) dish.toldBlindly = Math.max(dish.toldBlindly, quantity)
    })
  }

  async function addDish() {
    const product = random.pick(products)
    // The mark comes from the length of the list, so a fourth dish is #004. Nothing is awaited
    // before the push, which keeps two additions from taking the same number.
    const dish: Dish = {
      mark: `#${String(dishes.length + 1).padStart(3, '0')}`,
      changes: [],
      toldBlindly: 0,
    }
    const quantity = 1 + random.upTo(3)
    dishes.push(dish)
    await atTill(async () => {
      till.cart.addToCart({
        productId: product.id,
        name: `${product.name} ${dish.mark}`,
        price: product.price,
        vatType: product.vat,
        quantity,
        modifiers: [{ name: dish.mark, priceAdjustment: 0 }],
      })
      // Without a line the till didn't take the dish: no change is noted, though the dish keeps
      // its number in the list.
      const line = lines().find(({ name }) => name.endsWith(dish.mark))
      if (!line) return
      noteChange(dish, quantity, orderReadAt())
      tab.setCourse(till, line.key, 1 + random.upTo(COURSES))
    })
  }

  const changeDish = () =>
    atTill(async () => {
      if (lines().length === 0) return
      const at = random.upTo(lines().length)
      const line = lines()[at]!
      // A line of 3 becomes 4 in four of ten cases and otherwise 0, 1 or 2. What is noted is the
      // difference, so going from 3 to 1 is noted as -2.
      const quantity = random.chance(0.4) ? line.quantity + 1 : random.upTo(line.quantity)
      till.cart.updateQuantity(at, quantity)
      noteChange(dishOf(line), quantity - line.quantity, orderReadAt())
    })

  /** All that can be tapped, on any floor. */
  async function tablesInSight() {
    const floor = await tab.readFloor(tenant.branchId)
    const floors = tab.floorsToShow(floor)
    return floors.flatMap(({ id }) => tab.tablesOn(floor, id))
  }

  async function chooseTable() {
    await atTill(async () => {
      const tables = await tablesInSight()
      if (tables.length === 0) return
      const table = random.pick(tables)
      await (tab.isFree(table) ? tab.seatTable(till, table, 2) : tab.loadTable(till, table))
      // Called for its effect alone: it fixes the time of reading now, before the waiter spends
      // time on the order.
      orderReadAt()
    })
    await seeWhatLanded()
  }

  /** Each guest of a shared bill, and once more where the till asks to look at a new total. */
  async function pay() {
    if (lines().length === 0) return
    await atTill(async () => tab.openPayment(till))
    await clock.sleep(2 * SECOND)
    // Only refusals are counted, and the second ends the attempt. Payments that go through while
    // goods stay on the screen may repeat, as a shared bill needs one round for each guest.
    for (let refusals = 0; refusals < 2; ) {
      // The lines and their read time are taken before the payment, because a completed sale
      // empties the cart.
      const paid = lines().map(dishOf)
      const readAt = orderReadAt()
      // Rounding is needed since a total like 19.99 times 100 gives 1998.9999999999998. The taking
      // starts as unsure and is listed before submitting, so a page that ends in between leaves it
      // behind that way.
      const taking: Taking = { amount: Math.round(till.readTotals().total * 100), isUnsure: true }
      takings.push(taking)
      const isTaken = await atTill(() =>
        tab.submitPayment(till, { paymentMethod: 'cash' }).then(
          () => true,
          () => false,
        ),
      )
      // The page ended, so nobody saw the answer: the dishes count as settled and the taking stays
      // unsure.
      if (isTaken === null) return noteSettled(paid, readAt)
      taking.isUnsure = false
      if (isTaken && lines().length === 0) {
        noteSettled(paid, readAt)
        return seeWhatLanded()
      }
      // Either the payment was refused or goods are still on the screen; no sale is complete, so
      // this taking doesn't count. It is looked up by position because others may have added to
      // the list during the wait.
      takings.splice(takings.indexOf(taking), 1)
      if (!isTaken) refusals++
    }
  }

  async function split() {
    const total = Math.round(till.readTotals().total * 100)
    // Both shares need at least one cent. With a total of 3 the first is 1 and the second 2; with
    // 1000 the first lies between 1 and 998. Counting in cents keeps their sum equal to the total.
    if (total < 3) return
    const first = 1 + random.upTo(total - 2)
    const amounts = [first / 100, (total - first) / 100]
    await atTill(async () => till.change('sale', { split: tab.splitInto(amounts) }))
    await pay()
  }

  /** Nobody stands beside him who could allow more than he may himself. */
  async function alone<Result>(acting: Promise<Result>): Promise<Result> {
    // The question for a manager may open at any moment while the action runs, and the action
    // could wait for its answer without end. The closing is repeated until the action settles,
    // also when it fails.
    const refusing = setInterval(() => till.close('managerOverride'), 5 * SECOND)
    return acting.finally(() => clearInterval(refusing))
  }

  const send = () =>
    atTill(() => alone(tab.requestKitchenSend(till, { hasTables: true }))).then(seeWhatLanded)
  const save = () => atTill(() => tab.saveOrderAsTab(till)).then(seeWhatLanded)
  const lock = () => atTill(() => tab.putCartAside(till, 'Inactivity lock')).then(seeWhatLanded)

  const fire = () =>
    atTill(async () => {
      // Needs at least one line, or there is no course to pick; serve() checks that before it
      // calls.
      const course = random.pick(tab.coursesOf(lines()))
      const keys = course.lines.map(({ key }) => key)
      await tab.fireLines(till, keys, { hasTables: true })
    })

  const move = () =>
    atTill(async () => {
      const tables = await tablesInSight()
      const [from, to] = [tables.filter((table) => !tab.isFree(table)), tables.filter(tab.isFree)]
      // Does nothing unless one table in sight is taken and another is free.
      if (from.length > 0 && to.length > 0) await tab.moveTable(till, random.pick(from), random.pick(to))
    })

  async function close() {
    await atTill(async () => {
      const tables = await tablesInSight()
      if (tables.length === 0) return
      const table = random.pick(tables)
      // Read before closing, because closing can change which table is selected. If the table was
      // the chosen one, its order has left the screen too, which noteForgotten records.
      const isChosen = till.read().sale.selectedTable?.id === table.id
      const hasOrders = tab.isOnScreen(till, table) || table.orders.length > 0
      if (!(await alone(tab.closeTable(till, table, hasOrders)))) return
      noteSettled(dishes)
      if (isChosen) noteForgotten()
    })
    await seeWhatLanded()
  }

  /** A reload, or a power cut after which local storage is as it was up to a minute before. */
  async function breakDown() {
    tell('breaks down')
    const isPowerCut = random.chance(0.5)
    // An empty screen isn't written down at all: the order stays as it was read.
    if (isPowerCut || lines().length === 0) noteForgotten()
    // This and the notes above read the cart of the page that is about to end, so they must come
    // before kill.
    if (isPowerCut) for (const line of lines()) dishOf(line).isCutOff = true
    tab.kill()
    if (isPowerCut) {
      // One moment serves both the notes and the storage, so they agree on what was lost. The page
      // is killed first and can't write after the storage is turned back.
      const since = clock.now() - random.upTo(MINUTE)
      noteTurnedBack(since)
      device.forgetSince(since)
    }
    await clock.sleep(3 * SECOND + random.upTo(20 * SECOND))
    await clock.during(openTill())
    await signIn()
    // What stood on the screen is on its way to its table.
    await clock.sleep(10 * SECOND)
    await seeWhatLanded()
  }

  // Twenty entries: send is picked in 35 of 100 cases, pay in 25, save in 15, split in 10, and
  // lock, move and close in 5 each.
  const WAYS_OUT = [
    ...Array(7).fill(send),
    ...Array(3).fill(save),
    ...Array(5).fill(pay),
    ...Array(2).fill(split),
    lock,
    move,
    close,
  ] as (() => Promise<unknown>)[]

  async function serve() {
    // Counts down to and including 0, which makes one to three additions or changes.
    for (let dish = random.upTo(3); dish >= 0; dish--) {
      await (random.chance(0.7) ? addDish() : changeDish())
      await clock.sleep(SECOND + random.upTo(2 * SECOND))
    }
    noteTold()
    if (random.chance(0.2) && lines().length > 0) await fire()
    const leave = random.pick(WAYS_OUT)
    // An arrow function bears the name of its constant, so the story reads "send" or "lock".
    tell(leave.name)
    // Noted before firing and again here, since either step may tell the kitchen something and the
    // unsent quantities may have changed in between.
    noteTold()
    // Not awaited yet, so that a breakdown can strike within the first 200 milliseconds of it. It
    // is awaited below, after the new page is up.
    const leaving = leave()
    if (random.chance(0.08)) {
      await clock.sleep(random.upTo(200))
      await breakDown()
    }
    await leaving
  }

  async function serveUntil(closing: number) {
    await clock.sleep(random.upTo(5 * SECOND))
    await signIn()
    // The time is checked between turns, so the last turn may run past closing.
    while (clock.now() < closing) {
      // The rest of a shared bill comes first.
      if (till.cart.readCart().chargedTender) await pay()
      // With goods on the screen he stays at his order in three of ten turns; with an empty one he
      // has to choose a table.
      if (random.chance(0.7) || lines().length === 0) await chooseTable()
      if (till.read().sale.selectedTable) await serve()
      await clock.sleep(2 * SECOND + random.upTo(15 * SECOND))
    }
  }

  /** Nothing stays on a screen over night. */
  async function tidy() {
    if (till.cart.readCart().chargedTender) await pay()
    await lock()
  }

  const closeDay = () =>
    atTill(async () => {
      const closed_at = new Date().toISOString()
      const { branchId, people } = tenant
      const { functions } = tab.client.backendClient
      const terminalAuth = tab.getTerminalAuth({ branchId })
      const pin = people.branch_manager.waiterCode
      const asked = { pin, branchId, permission: 'close_day', terminalAuth }
      // The manager's approval comes first, because closing the day must name its ids. Unlike a
      // refused payment, a refused closing throws and ends the run.
      const { data: manager } = await functions.invoke('verify-manager-override', { body: asked })
      const closure = { branch_id: branchId, trading_date: closed_at.slice(0, 10), closed_at }
      const allowed = { managerId: manager.userId, approvalId: manager.approvalId }
      const body = { closure, terminalAuth, allowed }
      const { data, error } = await functions.invoke('close-day-end', { body })
      if (error || !data.ok) throw new Error(`The day was not closed: ${error ?? data.error}`)
      noteSettled(dishes)
    })

  /** As the device's hourly download does. */
  const storeFloor = () =>
    atTill(async () => {
      const { floors, tables } = await tab.readFloor(tenant.branchId)
      await tab.replaceCatalogExtras('floor_plans', tenant.branchId, floors)
      await tab.replaceCatalogExtras('pos_tables', tenant.branchId, tables as never)
    })

  return { openTill, storeFloor, serveUntil, tidy, closeDay, readQueue, leave: () => tab.kill() }
}

/** Says whether the till has been without a good line in the last minute. */
function watchLine(device: Device, clock: Clock): () => boolean {
  // Before the first loss the difference to now is infinite, so a fresh till doesn't count as
  // blind.
  let lostAt = Number.NEGATIVE_INFINITY
  let { line } = device
  // Others go on assigning device.line as before: the setter keeps their function, and the getter
  // wraps it to note the time of each fate but "answered", "late" included. The wrapper asks for
  // the current function at each request.
  Object.defineProperty(device, 'line', {
    get: (): Device['line'] => (request) => {
      const fate = line(request)
      if (fate !== 'answered') lostAt = clock.now()
      return fate
    },
    set(next: Device['line']) {
      line = next
    },
  })
  return () => !device.onLine || clock.now() - lostAt < MINUTE
}
