import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { asker, newSale, openShop } from '../backend/functions/sync-terminal-data/fixtures'
import { SHOP_SETTINGS } from '../backend/storefront/fixtures'
import { type Item, startStandInShop } from '../backend/storefront/standIn'
import { workForShops } from '../backend/storefront/work'
import { type Backend, clientFor, startTestBackend, trustDevice } from '../backend/testing'
import { type Random, randomFrom } from './random'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'

/*
 * A web shop sells what three tills sell too. Its customers pay, change their minds or never pay; its notices get lost, come
 * twice, late or forged; tills load orders, take them from each other and ring up what they still have on the screen; the link is
 * cut and made anew. In the end each paid order is one sale of what was paid, or waits in the queue; each is on paper once
 * unmarked; and the web shop shows what the shelf holds less what is still to be handed out.
 */

const SEEDS = seedsToPlay(2)
const MOVES = isLong ? 400 : 70
/**
 * Opening stock that openPlace writes into every stock row of the branch.
 */
const SHELF = 500

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend({ settings: { WEB_SHOPS_ANYWHERE: 'true' } })
  hushApplication()
})
afterAll(() => backend.close())

const rowsOf = async <Row>(text: string, params: unknown[] = []) =>
  (await backend.context.db.query<Row>(text, params)).rows

/**
 * An order as the backend stores it. wcId is the web shop's own number, by which faultsOf finds
 * the row for an order in web.orders; id is the backend's key, used for carts, slips and calls.
 * saleId is null while no sale is tied to the order.
 */
interface KnownOrder {
  id: string
  wcId: number
  state: string
  isPaid: boolean
  total: number
  saleId: string | null
}

async function openPlace() {
  const shop = await openShop(backend)
  const { branchId, id: tenantId, terminalId } = shop.tenant
  const office = await clientFor(backend, shop.tenant.people.branch_manager)
  const web = await startStandInShop()
  await rowsOf(
    'insert into branch_products (branch_id, product_id, price) values ($1, $2, 10), ($1, $3, 18)',
    [branchId, shop.cola, shop.bread],
  )
  await rowsOf('update branch_stock set quantity = $2 where branch_id = $1', [branchId, SHELF])
  // The order matters: faultsOf walks cola and bread by index and reads goods at the same index,
  // so cola must stay at 0 and bread at 1.
  const goods = [web.addProduct({ name: 'Cola' }), web.addProduct({ name: 'Brown bread' })]

  // The first till comes with the shop; T2 and T3 are added below. A cart maps the backend's order
  // id to the total the till saw on loading, and keeps it even when another till takes the order
  // over.
  const tills = [{ ask: shop.ask, auth: shop.identity, cart: new Map<string, number>() }]
  for (const code of ['T2', 'T3']) {
    const [terminal] = await rowsOf<{ id: string }>(
      'insert into terminals (branch_id, terminal_code, username) values ($1, $2, $3) returning id',
      [branchId, code, `${code}-${terminalId}`],
    )
    const auth = await trustDevice(backend, { ...shop.tenant, terminalId: terminal!.id })
    tills.push({ ask: asker(shop.client, { terminalAuth: auth }), auth, cart: new Map() })
  }
  // The name stands on both sides of the comparison so that a failure tells which function
  // refused.
  const manage = async (name: string, body: object) => {
    const { data, error } = await office.functions.invoke(name, { body })
    expect([name, error ?? data]).toEqual([name, expect.objectContaining({ ok: true })])
  }
  // Gives back the reply without checking it. A refusal is an ordinary outcome here, for instance
  // when another till holds the order, and the state is judged at the end.
  const act = async (orderId: string, action: string, more: object) =>
    (
      await shop.client.functions.invoke('woocommerce-update-order-status', {
        body: { orderId, action, ...more },
      })
    ).data
  // The store is saved first because the two calls after it name only the branch. The relink move
  // runs this again after a disconnect, so it has to work for a branch that was linked before.
  const link = async () => {
    await manage('woocommerce-save-store', {
      branchId,
      tenantId,
      storeUrl: web.url,
      consumerKey: web.consumerKey,
      consumerSecret: web.consumerSecret,
      settings: { ...SHOP_SETTINGS, syncIntervalMinutes: 1 },
    })
    await manage('woocommerce-auto-link-products', { branchId, dryRun: false })
    await manage('woocommerce-register-webhooks', { branchId })
  }
  // The casts make wcId and total plain numbers, which faultsOf compares with === against the web
  // shop's numbers.
  const orders = () =>
    rowsOf<KnownOrder>(
      `select id, wc_order_id::int as "wcId", state, paid_online as "isPaid", total::float, tillora_sale_id as "saleId"
       from woocommerce_orders where branch_id = $1 order by wc_order_id`,
      [branchId],
    )
  /** All that would happen within the next minutes. */
  const work = async () => {
    await workForShops(backend.context.db, backend.context.setting)
    // The first pass leaves the next question and any retries set for later. Both are moved to
    // now, so that the second pass takes them up without a real wait.
    await rowsOf('update woocommerce_stores set next_ask_at = now() where branch_id = $1', [branchId])
    await rowsOf(
      `update woocommerce_sync_jobs set next_run_at = now() where state in ('queued', 'failed')
         and store_id = (select id from woocommerce_stores where branch_id = $1)`,
      [branchId],
    )
    await workForShops(backend.context.db, backend.context.setting)
  }
  await link()
  return { shop, branchId, web, goods, tills, manage, act, link, orders, work }
}

type Place = Awaited<ReturnType<typeof openPlace>>
type Till = Place['tills'][number]

/** Slips that came out, by order. */
type Paper = Map<string, { unmarked: number; cancelled: number }>

function movesOf(place: Place, random: Random, paper: Paper) {
  const { shop, web, goods, tills, act, orders } = place
  // Picks among the orders the backend knows. atWeb below picks among the web shop's own, which
  // may include some the backend has not heard of yet.
  const pickOrder = async (isWanted: (order: KnownOrder) => boolean) => {
    const found = (await orders()).filter(isWanted)
    return found.length ? random.pick(found) : undefined
  }
  const atWeb = (isWanted: (order: Item) => boolean) => {
    const found = [...web.orders.values()].filter(isWanted)
    return found.length ? random.pick(found) : undefined
  }
  const till = () => random.pick(tills)

  // Each move takes no arguments, as the test draws one from Object.values and calls it. print and
  // relink call other moves through this object.
  const moves = {
    async order() {
      // Used as an index into the two goods, so it has to be 0 or 1. The quantity below runs from
      // 1 to 3 in the same way, and two pieces make a line of 66.70.
      const at = random.upTo(2)
      const quantity = 1 + random.upTo(3)
      await web.order({
        items: [
          { product_id: goods[at]!.id, name: String(goods[at]!.name), quantity, total: quantity * 33.35 },
        ],
        delivery: random.chance(0.3) ? 35 : 0,
        isPaid: random.chance(0.7),
      })
    },
    async pay() {
      // A cancelled order can still be paid, which covers the customer who changes his mind twice.
      const order = atWeb(({ status }) => status === 'pending' || status === 'cancelled')
      if (order) await web.pay(order.id)
    },
    async cancelAtWeb() {
      const order = atWeb(({ status }) => status === 'processing' || status === 'pending')
      // An order with a payment date becomes refunded, one without becomes cancelled. Neither
      // status counts as paid in isPaidAtWeb.
      if (order) await web.change(order.id, { status: order.date_paid_gmt ? 'refunded' : 'cancelled' })
    },
    async walkIn() {
      const { ask } = till()
      expect(await ask('sync_sale', { item: newSale(shop) })).toMatchObject({ ok: true })
    },
    async load() {
      // Orders already loaded are wanted too, so that tills compete for them; half of the requests
      // ask to take over.
      const order = await pickOrder(({ state }) => state === 'received' || state === 'loaded_at_pos')
      const { auth, cart } = till()
      if (!order) return
      const reply = await act(order.id, 'load', { terminalAuth: auth, takeOver: random.chance(0.5) })
      // An order still to be paid is loaded but not put in the cart, so ringUp cannot book it as
      // paid online and clear does not release it.
      if (reply.ok && reply.order.paidOnline) cart.set(order.id, reply.order.total)
    },
    async clear() {
      const { auth, cart } = till()
      // Release is sent for every order in the cart, even one that another till has taken over
      // since. The cart is emptied whatever the replies say.
      for (const orderId of cart.keys()) await act(orderId, 'release', { terminalAuth: auth })
      cart.clear()
    },
    async ringUp() {
      // The return ends the loop, so one move rings up the first till with a filled cart and
      // leaves the others as they are.
      for (const one of tills) if (one.cart.size) return ringUp(place, one)
    },
    async collect() {
      const order = await pickOrder(({ state }) => state === 'received')
      if (order) await act(order.id, 'collected', { terminalAuth: till().auth, signedByName: 'Thandi' })
    },
    async print(): Promise<void> {
      const { ask } = till()
      const { slip } = await ask('claim_web_slip', {})
      if (!slip) return
      // Counts by kind: a cancellation slip, or an order slip that does not say it may be a copy.
      // A slip marked as a possible copy adds to neither, as a second one of those is allowed.
      const seen = paper.get(slip.orderId) ?? { unmarked: 0, cancelled: 0 }
      if (slip.isCancelled) seen.cancelled++
      else if (!slip.mayBeCopy) seen.unmarked++
      paper.set(slip.orderId, seen)
      // Its power fails before it can say so. The others ask all the time, and the next one prints it.
      if (random.chance(0.2)) {
        const claimed = slip.isCancelled ? 'kitchen_cancel_claimed_at' : 'kitchen_claimed_at'
        // Setting the claim back by 61 seconds makes it look abandoned without a wait. No
        // confirmation is sent, and the print that follows claims anew at a till drawn again.
        await rowsOf(
          `update woocommerce_orders set ${claimed} = now() - interval '61 seconds' where id = $1`,
          [slip.orderId],
        )
        return moves.print()
      }
      await ask('confirm_web_slip', { orderId: slip.orderId, isCancelled: slip.isCancelled, slips: 1 })
    },
    async cutLine() {
      web.isCut = !web.isCut
    },
    async repeatNotice() {
      if (web.sent.length && !web.isCut) await web.send(random.pick(web.sent))
    },
    async forgeNotice() {
      const [hook] = web.hooks.values()
      if (!hook || web.isCut) return
      // A genuine order with a changed status, signed with a secret the backend does not know, so
      // that the signature alone can give it away. The 401 shows that the notice was turned down.
      const body = JSON.stringify({ ...random.pick([...web.orders.values()]), status: 'cancelled' })
      expect(await web.send({ hook: { ...hook, secret: randomUUID() }, topic: hook.topic, body })).toBe(401)
    },
    async price() {
      await rowsOf('update products set retail_incl = $2 where id = $1', [shop.cola, 10 + random.upTo(50)])
    },
    work: place.work,
    async relink() {
      // Needs a working line, and even then goes on in about three of ten draws.
      if (web.isCut || random.chance(0.7)) return
      await place.manage('woocommerce-disconnect-store', {
        branchId: place.branchId,
        wipeOrders: random.chance(0.3),
      })
      // Up to two orders arrive while the shop is not linked. Linking again has to bring in the
      // paid ones, or faultsOf reports them as lost.
      for (let more = random.upTo(3); more > 0; more--) await moves.order()
      await place.link()
    },
  }
  return moves
}

/** What a till has on its screen, whoever else may have taken it over by now. */
async function ringUp({ shop }: Place, { ask, cart }: Till): Promise<void> {
  // Each order becomes a sale of its own. Line, payment and sale carry the same total: an order of
  // 66.70 is one piece at 66.70, paid with 66.70. The reply is not checked, since another till may
  // have sold the order already.
  for (const [orderId, total] of cart) {
    const item = newSale(shop, { payment_method: 'paid_online', total_amount: total })
    item.sale_items = [{ ...item.sale_items[0]!, quantity: 1, subtotal: total }]
    item.pos_payments = [{ id: randomUUID(), payment_method: 'paid_online', amount: total }]
    await ask('sync_sale', { item: { ...item, woo_order_ids: [orderId] } })
  }
  cart.clear()
}

/**
 * A payment date alone is not enough: the status must also be one of these three, which leaves out
 * refunded orders.
 */
const isPaidAtWeb = ({ status, date_paid_gmt }: Item) =>
  Boolean(date_paid_gmt) && ['processing', 'completed', 'ready-for-pickup'].includes(String(status))

async function faultsOf({ web, goods, shop, branchId, orders }: Place, paper: Paper): Promise<string[]> {
  const faults: string[] = []
  const known = await orders()
  const sales = await rowsOf<{ id: string; total: number }>(
    `select id, total_amount::float as total from sales
     where branch_id = $1 and payment_method = 'paid_online' and payment_status <> 'voided'`,
    [branchId],
  )
  for (const order of [...web.orders.values()].filter(isPaidAtWeb)) {
    const here = known.find(({ wcId }) => wcId === order.id)
    const total = Number(order.total)
    // Undefined when the order has no sale or its sale was voided. The order must then be in one
    // of the three states below; with a sale, the two totals must be equal.
    const sale = sales.find(({ id }) => id === here?.saleId)
    // Settled long ago, and its history was wiped on purpose.
    if (!here) {
      // With its row gone there is no sale id to follow, so any online sale of the same total is
      // accepted.
      if (!sales.some((each) => each.total === total)) faults.push(`order ${order.id} is lost`)
    } else if (
      sale ? sale.total !== total : !['received', 'loaded_at_pos', 'cancelled'].includes(here.state)
    ) {
      faults.push(`order ${order.id} of ${total} is ${here.state}, with a sale of ${sale?.total}`)
    }
  }
  const sold = known.filter(({ saleId }) => saleId)
  // A set drops repeats: two orders that both point to sale A give a set of 1 against a list of 2.
  if (new Set(sold.map(({ saleId }) => saleId)).size !== sold.length) faults.push('one sale for two orders')
  for (const [id, { unmarked, cancelled }] of paper) {
    // Each cancellation slip allows one more unmarked slip, as an order can be cancelled, paid and
    // printed again. Two unmarked with one cancelled pass; three with one cancelled do not.
    if (unmarked > 1 + cancelled) faults.push(`order ${id} is on ${unmarked} unmarked slips`)
  }
  for (const [at, productId] of [shop.cola, shop.bread].entries()) {
    // Takes off what orders without a sale still hold. With 500 on the shelf and one such order of
    // 3, the web shop must show 497; coalesce makes it 500 when there is no such order.
    const [shelf] = await rowsOf<{ left: number }>(
      `select (quantity - coalesce((
         select sum(item.quantity) from woocommerce_order_items as item join woocommerce_orders as web on web.id = order_id
         where web.branch_id = $1 and item.product_id = $2 and tillora_sale_id is null
           and state in ('reserved', 'received', 'loaded_at_pos')), 0))::float as left
       from branch_stock where branch_id = $1 and product_id = $2`,
      [branchId, productId],
    )
    const shown = goods[at]!.stock_quantity
    if (shown !== shelf!.left) faults.push(`the web shop shows ${shown} of ${shelf!.left}`)
  }
  return faults
}

it.each(SEEDS)(
  'sells each paid web order once, and shows what is left (seed %i)',
  async (seed) => {
    const random = randomFrom(seed)
    const place = await openPlace()
    const paper: Paper = new Map()
    const moves = movesOf(place, random, paper)
    const all = Object.values(moves)
    // Gives the web shop an order before the first random move, because forgeNotice picks from its
    // orders without checking that there are any.
    await moves.order()
    for (let move = 0; move < MOVES; move++) {
      // Customers and tills are at it more often than anything fails.
      await (random.chance(0.3) ? moves.order : random.pick(all))()
    }
    // The line must be whole before the last work, or changes could not reach the web shop. The
    // second call makes jobs that are still queued or failed due once more.
    place.web.isCut = false
    await place.work()
    await place.work()
    process.stdout.write(`Web shop ${seed}: ${place.web.orders.size} orders.\n`)
    expect(await faultsOf(place, paper)).toEqual([])
    await place.web.close()
  },
  MOST_MS,
)
