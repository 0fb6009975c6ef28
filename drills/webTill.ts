/*
 * Plays a till and its cashier in a drill: the application's own modules run in a tab of a
 * simulated device against a test backend, and the random source picks what is done next.
 * openWebTill registers the device, opens a tab and returns the controls. The actions share the
 * variables tab and till, which run replaces when the tab dies, and each returns a phrase that run
 * passes to tell. act does one action, perhaps with a loss of power or a bad line, while finish
 * pays and recalls until nothing is held.
 */
import { randomUUID } from 'node:crypto'
import { type Backend, enterCode, trustDevice } from '../backend/testing'
import { type Device, newDevice } from './device'
import type { installTerminals } from './evening'
import type { Random } from './random'
import type { Shop } from './shop'

/**
 * Handed to openTab as a function, so the imports happen when a tab asks for them. All exports
 * land in one object; if two modules exported the same name, the later one would win.
 */
const loadTill = async () => ({
  ...(await import('@/device/kitchen/kdsUsage')),
  ...(await import('@/pos/completion/owedSlips')),
  ...(await import('@/pos/completion/paymentUnderWay')),
  ...(await import('@/pos/completion/settleSale')),
  ...(await import('@/pos/completion/submitPayment')),
  ...(await import('@/pos/external-orders/webOrders')),
  ...(await import('@/pos/external-orders/webReturns')),
  ...(await import('@/pos/external-orders/webSlips')),
  ...(await import('@/pos/held/heldOrderActions')),
  ...(await import('@/pos/held/heldOrders')),
  ...(await import('@/pos/refunds/askForRefund')),
  ...(await import('@/pos/refunds/refundCart')),
  ...(await import('@/pos/till/selling/autosave')),
  ...(await import('@/pos/till/selling/saleOperations')),
  ...(await import('@/pos/till/testTill')),
  ...(await import('@/device/terminalAuth')),
  ...(await import('@/device/terminalProxy')),
})

export interface World {
  backend: Backend
  shop: Shop
  random: Random
  tell: (what: string) => void
}

type Place = Awaited<ReturnType<typeof installTerminals>>[number]

/** A till with a cashier who does one thing at a time. */
export async function openWebTill(place: Place, { backend, shop, random, tell }: World) {
  const { tenant } = shop
  const { branchId } = tenant
  const name = place.session.terminal_code
  await enterCode(backend, { terminalId: place.session.terminal_id }, tenant.people.branch_manager.id)
  const identity = await trustDevice(backend, { ...tenant, terminalId: place.session.terminal_id })
  const device: Device = newDevice(backend)
  // Session and device trust are stored before the first tab opens, and a tab opened after a loss
  // of power relies on the same entries.
  localStorage.setItem('terminal_session', JSON.stringify(place.session))
  localStorage.setItem('terminal_device_trust', JSON.stringify({ v: 2, ...identity, issuedAt: '2027-01-01' }))

  // Serves the first start and each start after a loss of power. Autosave is subscribed before the
  // recovery, so changes made while recovering are saved as well. The cart comes back first, then
  // a payment that was under way, then the slips still owed.
  const open = async () => {
    const tab = await device.openTab(loadTill)
    const till = tab.testTill(place)
    const { id, fullName } = tenant.people.branch_manager
    till.change('staff', { activeWaiter: { id, full_name: fullName } })
    till.cart.subscribe(() => tab.autosaveCart(till))
    await tab.run(async () => {
      tab.setBranchUsesKds(branchId, true)
      await tab.recoverAutosavedCart(till)
      await tab.resumePayment(till)
      await tab.printOwedSlips(till)
    })
    return { tab, till }
  }
  // Reassigned by run. The actions read both variables when they are called, so they must not keep
  // a copy across a loss of power.
  let { tab, till } = await open()

  const lines = () => till.cart.readCart().lines
  const listed = async () =>
    (await tab.askForBranch('list_external_orders', branchId, tab.getTerminalAuth({ branchId }), {}))
      .wooOrders

  async function load() {
    const orders = await listed()
    if (orders.length === 0) return 'finds no order'
    const { id, wc_order_number } = random.pick(orders)
    const isLoaded = await tab.loadWebOrder(till, id)
    return `${isLoaded ? 'loads' : 'does not get'} ${wc_order_number}`
  }

  async function pay() {
    if (lines().length === 0) return 'has nothing to pay'
    // Sometimes a coffee joins whatever is in the cart, so that a web order is sold together with
    // goods bought at the till. refund knows it by its name and leaves it out.
    if (random.chance(0.3)) {
      const { id: productId, price } = shop.products[3]!
      till.cart.addToCart({ productId, name: 'Coffee', price })
    }
    const accepted = await tab.acceptPayment(till, { paymentMethod: random.pick(['cash', 'card']) })
    if (accepted) await tab.settleSale(till, accepted)
    return `is paid for ${accepted?.rows.woo_order_ids?.length ? 'a web order' : 'a sale'}`
  }

  /** Of goods that the web shop was paid for. */
  async function refund() {
    // The fixed order matters: without it the same seed could pick a different sale.
    const { rows: sales } = await backend.context.db.query<{ id: string }>(
      `select sales.id from sales join woocommerce_orders on tillora_sale_id = sales.id
       where sales.branch_id = $1 and paid_online and payment_status = 'completed'
       order by wc_order_id`,
      [branchId],
    )
    if (sales.length === 0) return 'has nothing to refund'
    const sold = random.pick(sales)
    const auth = tab.getTerminalAuth({ branchId })
    const { lines: goods } = await tab.askForBranch('read_sale', branchId, auth, { saleId: sold.id })
    // Keeps goods that cost something and are not all returned: of 2 sold with 1 returned, one may
    // still go back; with 2 returned the line drops out.
    const left = goods.filter(({ name, subtotal, quantity, returned }) => {
      return name !== 'Coffee' && subtotal > 0 && quantity > returned
    })
    if (left.length === 0) return 'has nothing left to refund'
    const answer = await tab.askForRefund(till, {
      refundId: randomUUID(),
      originalSaleId: sold.id,
      reason: 'Quality issue',
      tender: 'cash',
      lines: [{ saleItemId: random.pick(left).id, quantity: 1 }],
    })
    if (!answer.ok) return `refunds nothing: ${answer.error}`
    return tab.takeIntoCart(till, answer) ? 'takes goods back' : 'has made a refund that waits'
  }

  async function discard() {
    await tab.discardSale(till)
    return 'discards its cart'
  }

  async function hold() {
    return (await tab.holdCurrentOrder(till, 'Later')) ? 'holds its cart' : 'holds nothing'
  }

  async function recall() {
    const orders = await tab.readOrdersOfBranch(branchId)
    if (orders.length === 0) return 'finds nothing held'
    return (await tab.recallOrder(till, random.pick(orders)))
      ? 'takes back a held cart'
      : 'takes nothing back'
  }

  async function print() {
    await tab.sendWebReturns()
    await tab.printWebSlips(branchId)
    return 'looks for slips'
  }

  async function sendWaiting() {
    await tab.drain.drainAll()
    return 'sends what waits'
  }

  /** Something of it, unless the power goes meanwhile. */
  async function run(work: () => Promise<string>) {
    // Whichever ends first decides. An error becomes a phrase, so it does not stop the drill; null
    // comes only from the tab's end.
    const done = await Promise.race([
      tab.run(work).catch((error: Error) => `fails: ${error.message}`),
      tab.gone.then(() => null),
    ])
    if (done) return tell(`${name} ${done}`)
    // work.name is the function's own name, such as pay, which is why the actions are named
    // functions.
    tell(`${name} loses its power (${work.name})`)
    device.onStep = () => {}
    // What the dead tab left under way has to settle before a new one opens. device.line is not
    // reset here, so the till may come up over the same bad line.
    await device.settle()
    ;({ tab, till } = await open())
  }

  return {
    device,
    run: (work: 'load' | 'print') => run({ load, print }[work]),
    async act() {
      if (random.chance(0.1)) {
        // Counts down over the steps of the device: with left at 3, the fourth step kills the tab.
        // After that the count is below zero and cannot hit again. An action with fewer steps ends
        // normally.
        let left = random.upTo(12)
        device.onStep = () => {
          if (left-- === 0) tab.kill()
        }
      }
      // Drawn anew at each call, so one action can meet several kinds of failure.
      if (random.chance(0.2)) device.line = () => random.pick(['answered', 'unheard', 'late', 'cut'])
      // Repeated names are weights: loading and paying come up 3 times in 13 each, printing twice,
      // the rest once.
      await run(
        random.pick([
          load,
          load,
          load,
          pay,
          pay,
          pay,
          print,
          print,
          discard,
          hold,
          recall,
          refund,
          sendWaiting,
        ]),
      )
      // Power and line are made good again before settling, so the next action starts from a sound
      // device.
      device.onStep = () => {}
      device.line = () => 'answered'
      await device.settle()
    },
    async finish() {
      // The current cart is paid first, so that recall starts without it. Each round then takes
      // back one held order and pays it, until the branch has none left.
      await run(pay)
      for (;;) {
        const before = await tab.run(() => tab.readOrdersOfBranch(branchId))
        if (before.length === 0) break
        await run(recall)
        await run(pay)
      }
      await run(sendWaiting)
    },
    listed: () => tab.run(listed),
    // Kills the tab outside run, so no new one is opened.
    leave: () => tab.kill(),
  }
}
