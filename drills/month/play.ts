/*
 * Plays a trading month day by day: desk work in the morning, sales in steps of three hours, then
 * the counting of drawers and the day end. Cashiers and offices work on the same books, debtors
 * and suppliers, so what one side does shows in the other's figures. The clock is moved forward by
 * `waitUntil` between the steps, and calls run one after the other because they share that state.
 * The result carries `lateDay`, to be played once the month is closed.
 */
import type { Random } from '../random'
import { type Drawer, openBooks } from './books'
import { type Day, dayAfter, waitUntil } from './calendar'
import { type Debtor, type Member, newCashiers, type Shift } from './cashiers'
import type { Company, Store, Till } from './company'
import { expectCommandCentre } from './glances'
import { newOffices, type Supplier } from './offices'

/**
 * Taken from what `playMonth` returns, so a field added there reaches the checks by itself.
 */
export type Month = Awaited<ReturnType<typeof playMonth>>

/** Two days after each other, now and then. */
const isWithoutLine = (number: number) => [3, 4, 13, 14].includes(number)

/**
 * Days run from `first` to `last`, both included. `number` counts them from 1 and decides by
 * remainders which special events fall on a day.
 */
export async function playMonth(company: Company, member: Member, first: Day, last: Day, random: Random) {
  const books = openBooks()
  const debtors: Debtor[] = []
  const suppliers: Supplier[] = []
  const cashiers = newCashiers(company, books, { debtors, member }, random)
  const offices = newOffices(company, books, { debtors, suppliers }, random)
  const stores = Object.values(company.stores)
  const { Shop: shop, Kitchen: kitchen } = company.stores
  const lonely = kitchen.tills[1]!
  // Days that a store has left unclosed, to be made up for at its next day end.
  const forgotten = new Map<Store, Day[]>()

  async function endDay(store: Store, day: Day, missed?: Day[]) {
    await offices.closeDay(store, day, missed)
    // A combined day end reports the missed days under its own date, so their receipts move to
    // that date as well.
    for (const receipt of books.receipts) {
      if (receipt.store === store.name && missed?.includes(receipt.day)) receipt.day = day
    }
    const isBanked = (drawer: Drawer) => drawer.store === store.name && drawer.day <= day
    books.bank(day, cashiers.drawers.filter(isBanked))
    // The array is emptied and refilled in place, because `cashiers` is spread into the result and
    // a new array would leave the two apart. Banking comes first, as it needs the drawers removed
    // here.
    cashiers.drawers.splice(0, Infinity, ...cashiers.drawers.filter((drawer) => !isBanked(drawer)))
  }

  /** What it has sold on closed days stays there, or goes to today. */
  async function comeBack(till: Till, today: Day | null) {
    // The waiting sales must reach the backend before there is anything to settle. Without `today`
    // the receipts keep their own day.
    const late = await cashiers.flush(till)
    await offices.settleLateSales(till.store, today ? 'roll_forward' : 'amend_prior')
    if (today) for (const receipt of late) receipt.day = today
  }

  waitUntil(first, 7)
  await offices.addPartners()
  for (let day = first, number = 1; day <= last; number++, day = dayAfter(day)) {
    waitUntil(day, 7)
    for (const store of stores) if (number % 6 === 1) await offices.deliver(store)
    // Deliveries come on day 1 of six, a cancellation on day 2 and the invoice on day 3. In this
    // order there is still a delivery without an invoice to cancel.
    if (number % 6 === 2) await offices.cancelDelivery(random.pick(suppliers))
    if (number === 5) await offices.changePrice(kitchen, 'Cola', 2675)
    if (number === 5) await offices.dismiss(shop, 1)
    if (number % 10 === 1) await offices.loadWallet(member)
    if (number % 6 === 3) for (const supplier of suppliers) await offices.captureInvoice(supplier)
    if (number % 6 === 5) for (const supplier of suppliers) await offices.paySupplier(day, supplier)

    const shifts: Shift[] = []
    for (const store of stores) {
      for (const [at, till] of store.tills.entries()) {
        // Nobody hears of its last day before the month is closed.
        if (till === lonely && day === last) continue
        // The lonely till has no line on days 3, 4, 13 and 14. It is back on day 5, when the old
        // days are amended, and on day 15, when its sales roll forward to that day.
        till.isOnline = till !== lonely || !isWithoutLine(number)
        if (till.isOnline && till.waiting.length > 0) await comeBack(till, number < 10 ? null : day)
        // Till and cashier are matched by position, so a store needs at least as many cashiers as
        // tills.
        shifts.push(await cashiers.openShift(till, day, store.cashiers[at]!))
      }
    }
    for (let hour = 9; hour < 18; hour += 3) {
      waitUntil(day, hour)
      for (const shift of shifts) {
        for (let guest = random.upTo(3); guest > 0; guest--) await cashiers.sell(shift)
        if (random.chance(0.15)) await cashiers.sellLunch(shift)
        if (random.chance(0.1)) await cashiers.takeBack(shift)
        if (random.chance(0.08)) {
          const changed = await cashiers.voidSale(shift)
          if (changed) await offices.amendDay(shift.till.store, changed)
        }
        if (random.chance(0.1)) {
          await cashiers.payOut(shift, random.pick(['petty', 'banking', 'supplier'] as const), suppliers[0]!)
        }
      }
      for (const shift of shifts) {
        // Tabs open at 9 and 12 only. At 15 they can just be paid, which helps to clear them
        // before the evening.
        if (hour < 15 && random.chance(0.15)) await cashiers.openTab(shift)
        else if (random.chance(0.5)) await cashiers.payTab(shift)
      }
      if (random.chance(0.1)) await offices.creditClient()
      if (random.chance(0.2)) await offices.supplyClient(random.pick(stores))
      if (random.chance(0.2)) await offices.receiveMoney(random.pick(debtors))
      if (random.chance(0.2)) await offices.waste(random.pick(stores))
      if (random.chance(0.1)) await offices.transfer(shop, kitchen)
    }
    // What the lonely till has sold today is gone, and is written down tomorrow.
    if (number % 7 === 2 && day < last) await offices.count(random.pick(stores))
    waitUntil(day, 18)
    // The day end accepts no open orders or tables. A shift opens two tabs a day at most, so nine
    // rounds leave ample room.
    for (const shift of shifts) for (let table = 0; table < 9; table++) await cashiers.payTab(shift)
    for (const store of stores) await expectCommandCentre(store, books, day)
    waitUntil(day, 19)
    const isNight = number % 5 === 0 && day < last
    // On a night day the kitchen's drawers wait, since it goes on selling after midnight.
    for (const shift of shifts) if (!isNight || shift.till.store === shop) await cashiers.count(shift)
    waitUntil(day, 20)
    for (const store of stores) {
      if (isNight && store === kitchen) {
        // The restaurant goes on past midnight.
        const night = shifts.filter(({ till }) => till.store === kitchen)
        waitUntil(dayAfter(day), 0.5)
        for (const shift of night) for (let guest = 0; guest < 3; guest++) await cashiers.sell(shift)
        waitUntil(dayAfter(day), 1)
        for (const shift of night) await cashiers.count(shift)
      }
      const missed = forgotten.get(store) ?? []
      // The missed days are read and cleared before today may be added as a new one. The last day
      // is never skipped, so none is left over when the month ends.
      forgotten.delete(store)
      if (store === shop && number % 7 === 4 && day < last) {
        forgotten.set(store, [day])
        continue
      }
      // Together, or one after the other.
      if (missed.length > 0 && number > 10) await endDay(store, day, missed)
      else for (const each of [...missed, day]) await endDay(store, each)
    }
  }
  /** The month is closed, and its customers come back. */
  async function lateDay(day: Day) {
    waitUntil(day, 7)
    const yesterday = dayAfter(day, -1)
    lonely.isOnline = false
    // The till's sales are dated yesterday although the real clock has moved on. The pretence ends
    // before the till comes back, and `null` lets the sales stay on their closed day.
    cashiers.pretend(yesterday, 9)
    const shift = await cashiers.openShift(lonely, yesterday, kitchen.cashiers[1]!)
    for (let hour = 10; hour < 18; hour++) {
      cashiers.pretend(yesterday, hour)
      await cashiers.sell(shift)
    }
    await cashiers.count(shift)
    cashiers.pretend(null)
    lonely.isOnline = true
    await comeBack(lonely, null)

    const shifts: Shift[] = []
    for (const { tills, cashiers: people } of stores) {
      shifts.push(await cashiers.openShift(tills[0]!, day, people[0]!))
    }
    for (let hour = 9; hour < 18; hour++) {
      waitUntil(day, hour)
      for (const shift of shifts) {
        await cashiers.takeBack(shift)
        const changed = await cashiers.voidSale(shift)
        if (changed) await offices.amendDay(shift.till.store, changed)
      }
    }
    // Bills what has been delivered since the last invoice, so no delivery is left open at the
    // end.
    for (const supplier of suppliers) await offices.captureInvoice(supplier)
    waitUntil(day, 19)
    for (const shift of shifts) await cashiers.count(shift)
    for (const store of stores) await endDay(store, day)
  }
  return { books, debtors, suppliers, member, ...cashiers, offices, lateDay }
}
