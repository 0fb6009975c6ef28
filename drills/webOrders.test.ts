/*
 * Plays a random run for each seed against one test backend, then compares what the web shop, the
 * database and the kitchen's paper say. drill opens a shop, lets customers, tills, office and
 * linker act step by step, ends the disturbances and lets everything settle; faultsOf turns each
 * disagreement into a sentence, and the test expects none. The mocks read the module-wide kitchen
 * and cashiers objects, which each drill sets anew, so seeds must run one after another. The
 * backend is shared too, which is why most queries name a branch.
 */
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { linkShop, SHOP_SETTINGS } from '../backend/storefront/fixtures'
import { type StandInShop, startStandInShop } from '../backend/storefront/standIn'
import { workForShops } from '../backend/storefront/work'
import { type Backend, type Client, clientFor, startTestBackend } from '../backend/testing'
import { isDead, tabId } from './device'
import { installTerminals } from './evening'
import { fork, type Random, randomFrom } from './random'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'
import { openShop } from './shop'
import { newWebCustomers } from './webCustomers'
import { openWebTill, type World } from './webTill'

/*
 * A web shop's customers order, pay, cancel and get their money back, while its notices get lost, come twice, late or forged.
 * Three tills and the office load, pay, discard, hold, take over and hand out what was ordered, and lose their line and their
 * power. In the end every paid order is one sale of its exact total or waits in the queue, nothing was sold twice, and the
 * kitchen has each dish on paper once, unless the slip says that it may be a copy.
 */

vi.mock('@/ui/layers/toast', () => import('@/testing/toasts'))
vi.mock('@/printing/receipts/printReceipt', () => ({ printReceipt: async () => {} }))
/** Whoever is asked whether he takes an order over agrees more often than not. */
const cashiers = vi.hoisted(() => ({ agree: () => true as boolean }))
// agree is looked up at each question, so drill can change the answers in the middle of a run.
vi.mock('@/ui/layers/confirm', () => ({ confirm: async () => cashiers.agree() }))

interface Ticket {
  orderType: string
  mayBeCopy?: boolean
  collectionLabel?: string
}
/**
 * One ticket as the kitchen sees it. A cancelled one takes dishes back, and a copy admits that the
 * same dishes may be on paper already.
 */
interface Slip {
  marks: string[]
  isCopy: boolean
  isCancelled: boolean
}
/**
 * Vitest lifts vi.mock above the imports, so what its factories use must be lifted with it. The
 * functions here are placeholders until beforeAll and drill set them.
 */
const kitchen = vi.hoisted(() => ({
  paper: [] as Slip[],
  isOff: () => false as boolean | undefined,
  hasPaper: () => true as boolean,
  tell: (_: string) => {},
}))
vi.mock('@/printing/kitchen/routeKitchenTicket', () => ({
  async routeKitchenTicket(
    items: { modifiers?: { name: string }[] }[],
    { orderType, mayBeCopy = false, collectionLabel }: Ticket,
  ) {
    // Of a sale's own slip the cashier hears at once.
    if (orderType.startsWith('ONLINE') && !kitchen.hasPaper())
      return { printed: 0, skipped: 0, errors: ['Out of paper'] }
    // A modifier without a mark gives null, which becomes nothing here. Dishes are known by these
    // marks and not by their names, which are all alike.
    const marks = items.flatMap(({ modifiers = [] }) =>
      modifiers.flatMap(({ name }) => name.match(MARK) ?? []),
    )
    // Asked at the moment of printing, so a page that has ended leaves nothing on the paper.
    if (!kitchen.isOff()) {
      kitchen.paper.push({ marks, isCopy: mayBeCopy, isCancelled: collectionLabel === 'CANCELLED' })
      kitchen.tell(
        `  the kitchen reads ${marks.join(' ')}${mayBeCopy ? ', perhaps a copy' : ''} ${collectionLabel ?? ''}`,
      )
    }
    return { printed: 1, skipped: 0, errors: [] }
  },
}))
/**
 * Finds "#12.3" within a longer name. It must stay without groups and the g flag: match() would
 * return a group as a further mark.
 */
const MARK = /#\d+\.\d+/

const SEEDS = seedsToPlay(2)
const STEPS = isLong ? 120 : 60

/**
 * Kept before any page replaces fetch; drill gives it back to code that runs outside the pages.
 */
const realFetch = globalThis.fetch
let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend({ settings: { WEB_SHOPS_ANYWHERE: 'true' } })
  // Set here because the lifted object above is made before the import of isDead can be used.
  kitchen.isOff = isDead
  hushApplication()
})
afterAll(() => backend.close())

const rows = async <Row = Record<string, unknown>>(text: string, ...params: unknown[]) =>
  (await backend.context.db.query<Row>(text, params)).rows

/** Somebody with a browser, who may hand orders out and cancel them. */
function newOffice(client: Client, { shop: { tenant }, random, tell }: World) {
  return async () => {
    // The fixed order matters: the random pick is a position in this list, and a seed could
    // otherwise choose another order the next time.
    const orders = await rows<{ id: string; name: string }>(
      `select id, wc_order_number as name from woocommerce_orders
       where branch_id = $1 and state in ('received', 'loaded_at_pos', 'reserved') order by wc_order_id`,
      tenant.branchId,
    )
    if (orders.length === 0) return
    const { id: orderId, name } = random.pick(orders)
    // "collected" stands twice and so comes up in half of the cases.
    const action = random.pick(['ready', 'collected', 'collected', 'cancel'])
    const { data, error } = await client.functions.invoke('woocommerce-update-order-status', {
      body: { orderId, action, branchId: tenant.branchId, signedByName: 'Thandi', reason: 'Sold out' },
    })
    // A refusal is told and not thrown, since a till may have changed the order in the meantime.
    const refusal = error ? await error.context.text() : data.error
    tell(`the office: ${action} ${name}, ${refusal ?? 'done'}`)
  }
}

/** The link to the web shop is cut, customers go on ordering, and it is made anew. */
function newLinker(client: Client, web: StandInShop, { shop: { tenant }, random, tell }: World) {
  const { branchId, id: tenantId } = tenant
  // Throws where the office merely tells, because a link that fails to come back would make the
  // rest of the run meaningless.
  const manage = async (name: string, body: object) => {
    const { data, error } = await client.functions.invoke(name, { body: { branchId, ...body } })
    if (!data?.ok) throw new Error(`${name}: ${error ? await error.context.text() : data.error}`)
  }
  return async (meanwhile: () => Promise<string>) => {
    if (web.isCut) return
    // The orders are kept: faultsOf later looks for a row for each order of the shop.
    await manage('woocommerce-disconnect-store', { wipeOrders: false })
    tell('the link is cut')
    // Up to three acts of customers fall into the time without a link, so the backend has to learn
    // of them afterwards.
    for (let more = random.upTo(4); more > 0; more--) tell(await meanwhile())
    const { url: storeUrl, consumerKey, consumerSecret } = web
    const keys = { storeUrl, consumerKey, consumerSecret }
    await manage('woocommerce-save-store', { tenantId, ...keys, settings: SHOP_SETTINGS })
    await manage('woocommerce-register-webhooks', {})
    tell('the link is made anew')
  }
}

/** For what the backend waits for, without anybody waiting. */
const passTime = (branchId: string) =>
  rows(
    `with asked as (update woocommerce_stores set next_ask_at = now() where branch_id = $1),
       told as (update woocommerce_sync_jobs set next_run_at = now() where state = 'failed')
     update woocommerce_orders set
       loaded_at = loaded_at - interval '11 minutes',
       kitchen_claimed_at = kitchen_claimed_at - interval '61 seconds',
       kitchen_cancel_claimed_at = kitchen_cancel_claimed_at - interval '61 seconds'
     where branch_id = $1`,
    branchId,
  )

async function drill(random: Random) {
  const shop = await openShop(backend)
  const { branchId } = shop.tenant
  // Empties the same list that the mock writes to, or slips of the seed before would be judged
  // with this one.
  kitchen.paper.length = 0
  await rows('update branches set uses_kds = true where id = $1', branchId)
  const story: string[] = []
  kitchen.tell = (what) => void story.push(what)
  // Each caller gets a fork of its own, so that parts that run at the same time don't draw from
  // one another's numbers.
  const world = (): World => ({
    backend,
    shop,
    random: fork(random),
    tell: (what: string) => void story.push(what),
  })
  // Cashiers and printer are asked from within the tills' work, so they have a fork of their own
  // as well.
  const chance = fork(random)
  cashiers.agree = () => chance.chance(0.7)
  kitchen.hasPaper = () => !chance.chance(0.1)

  const web = await startStandInShop()
  await linkShop(backend, web, shop.tenant, { 77: shop.products[0]!.id, 78: shop.products[1]!.id })
  // Customers also buy 79, which the link above ties to no product of this shop.
  const customers = newWebCustomers(web, [77, 78, 79], fork(random))
  const manager = await clientFor(backend, shop.tenant.people.branch_manager)
  const office = newOffice(manager, world())
  const linkAnew = newLinker(manager, web, world())
  const tills: Awaited<ReturnType<typeof openWebTill>>[] = []
  for (const place of await installTerminals(backend, shop)) tills.push(await openWebTill(place, world()))
  // The shop and the backend are no pages.
  const pageFetch = globalThis.fetch
  // Must follow the opening of the tills, because pageFetch is whatever fetch has become by then.
  // Tab 0 stands for code outside any page, which gets the real one.
  vi.stubGlobal('fetch', (input: RequestInfo, init?: RequestInit) =>
    (tabId() === 0 ? realFetch : pageFetch)(input, init),
  )

  const work = () => workForShops(backend.context.db, backend.context.setting)
  for (let step = 0; step < STEPS; step++) {
    // Of twenty numbers, 0 to 6 go to a customer, 7 to 14 to one till, 15 to all tills at once and
    // 16 to the office. 17 renews the link in three of ten cases and otherwise cuts or restores
    // the shop's line; 18 and 19 let the backend work.
    const what = random.upTo(20)
    if (what < 7) story.push(await customers.act())
    else if (what < 15) await random.pick(tills).act()
    else if (what === 15) await Promise.all(tills.map((till) => till.run(random.pick(['load', 'print']))))
    else if (what === 16) await office()
    else if (what === 17 && random.chance(0.3)) await linkAnew(customers.act)
    else if (what === 17) web.isCut = !web.isCut
    else {
      // The waits are shortened first, so that the work after it finds them over.
      if (what === 18) await passTime(branchId)
      await work()
    }
  }

  // All disturbances end before the settling: what is still missing after that can't be put down
  // to a refusal, empty paper or a notice on its way.
  cashiers.agree = () => true
  kitchen.hasPaper = () => true
  web.isCut = false
  await customers.settle()
  // The order counts: time passes so that waiting jobs fall due, the backend does them, and the
  // tills print what came of it.
  const settle = async () => {
    await passTime(branchId)
    await work()
    for (const till of tills) await till.run('print')
  }
  // One round may leave something for the next, so there are two before the tills finish, and
  // another for what finishing brings about.
  await settle()
  await settle()
  for (const till of tills) await till.finish()
  await settle()
  return { shop, tills, web, customers, story }
}

interface Known {
  id: string
  /** Whoever hands an order out knows that it was cooked. */
  isAtTill: boolean
  /**
   * The number under which the web shop knows the order; it joins this row to web.orders.
   */
  wcId: number
  state: string
  isOpen: boolean
  isCancelledHere: boolean
  isPaidOnline: boolean
}

interface Sold {
  marks: string[]
  /**
   * Sums the positive items other than Coffee, so that it can be compared with the shop's own
   * total.
   */
  total: number
  paidOnline: number
  isFlagged: boolean
  /** Other goods came back with it. */
  paysBack: boolean
}

/**
 * Needs the tills still open, because the first one is asked for its list, and the web shop's
 * orders still at hand. An empty result means that all accounts agree.
 */
async function faultsOf({
  shop,
  tills,
  web,
  customers,
}: Awaited<ReturnType<typeof drill>>): Promise<string[]> {
  const { branchId } = shop.tenant
  const known = await rows<Known>(
    `select id, wc_order_id::int as "wcId", state = 'loaded_at_pos' as "isAtTill", state,
       state in ('received', 'loaded_at_pos') and tillora_sale_id is null as "isOpen",
       cancelled_here as "isCancelledHere", paid_online as "isPaidOnline"
     from woocommerce_orders where branch_id = $1`,
    branchId,
  )
  // The join gives one row for each item, so payments and marks are read in subqueries: summed
  // over the join, one payment of R100 for three items would count as R300.
  const sales = await rows<Sold>(
    `select coalesce(sum(item.subtotal) filter (where product_name <> 'Coffee' and item.subtotal > 0), 0)::float as total,
       (select coalesce(sum(amount), 0)::float from pos_payments where sale_id = sales.id and payment_method = 'paid_online')
         as "paidOnline",
       exists (
         select from security_audit_log
         where branch_id = $1 and action_type = 'web_order_differs' and starts_with(reason, sales.order_number)) as "isFlagged",
       bool_or(item.subtotal < 0) as "paysBack",
       array(select substring(name from '#[0-9]+[.][0-9]+') from sale_modifiers where sale_item_id in (
         select id from sale_items where sale_id = sales.id)) as marks
     from sales join sale_items as item on item.sale_id = sales.id
     where branch_id = $1 and payment_status = 'completed' group by sales.id`,
    branchId,
  )
  // What a till names to its cashier isn't forgotten.
  const late = (await tills[0]!.listed()).flatMap(({ id, isLate }) => (isLate ? [id] : []))
  for (const till of tills) till.leave()
  const faults: string[] = []
  // The web shop's orders lead, so an order that never arrived here is found as well.
  for (const order of web.orders.values()) {
    const marks = customers.marksOf(order.id)
    const say = (what: string) => faults.push(`${order.id} (${marks.join(' ')}): ${what}`)
    const row = known.find(({ wcId }) => wcId === order.id)
    if (!row) {
      say('nobody here knows of it')
      continue
    }
    // One common mark is enough to tie a sale to an order, even if the sale holds other goods.
    const own = sales.filter((sale) => sale.marks.some((mark) => marks.includes(mark)))
    const isGone = ['cancelled', 'refunded', 'failed'].includes(String(order.status)) || row.isCancelledHere
    const isPaid = row.isPaidOnline
    if (order.date_paid_gmt && !isPaid && own.length === 0) say('paid, and nobody here knows')
    // Without a sale, a paid order that isn't cancelled must still be open, which means it waits
    // in the queue.
    if (isPaid && !isGone && own.length === 0 && !row.isOpen) say(`paid, ${row.state} and never sold`)
    if (own.length > 0 && row.isOpen) say('sold, and still open')
    // Further sales are accepted if they are flagged in the audit log: two sales with one flagged
    // pass, two unflagged ones don't.
    if (own.length > 1 && own.filter(({ isFlagged }) => !isFlagged).length > 1)
      say(`sold ${own.length} times`)
    for (const { total, paidOnline, isFlagged, paysBack } of own) {
      if (total !== Number(order.total)) say(`sold for R${total} instead of R${order.total}`)
      // A flagged sale, or one that pays back other goods, may have an online payment that differs
      // from the total.
      if (isPaid && paidOnline !== total && !isFlagged && !paysBack)
        say(`R${paidOnline} of R${total} paid online`)
    }
    const slips = kitchen.paper.filter((slip) => slip.marks.some((mark) => marks.includes(mark)))
    const ordered = slips.filter(({ isCancelled }) => !isCancelled)
    const takenBack = slips.length - ordered.length
    const plain = ordered.filter(({ isCopy }) => !isCopy).length
    // Each cancelling slip allows one more plain one: two plain slips pass with one taken back and
    // are a fault with none. Copies aren't counted.
    if (plain > 1 + takenBack) say(`${plain} times on paper`)
    const isKnownAsLate = late.includes(row.id)
    // Paper is demanded for an open order that the till doesn't list as late, and for a sold one
    // whose state is still loaded_at_pos. A copy is enough here.
    if (((row.isOpen && !isKnownAsLate) || (own.length > 0 && row.isAtTill)) && ordered.length === 0)
      say('never on paper')
    if (isGone && own.length === 0 && ordered.length > 0 && takenBack === 0) say('cooked for nobody')
    // A slip that names one dish of an order must name them all: "#4.1" alone is a fault if the
    // order also has "#4.2".
    if (slips.some((slip) => marks.some((mark) => !slip.marks.includes(mark)))) say('a dish is missing')
  }
  // Without a group by, the sum gives exactly one row, 0 if nothing matches. A cash payment of -35
  // comes out as 35.
  const [drawer] = await rows<{ out: number }>(
    `select coalesce(-sum(amount), 0)::float as out from pos_payments join sales on sales.id = sale_id
     where branch_id = $1 and amount < 0 and pos_payments.payment_method <> 'paid_online'`,
    branchId,
  )
  if (drawer!.out > 0) faults.push(`R${drawer!.out} left the drawer for what the web shop was paid`)
  return faults
}

it.each(SEEDS)(
  'each order of the web shop is cooked and sold once (seed %i)',
  async (seed) => {
    const end = await drill(randomFrom(seed))
    const faults = await faultsOf(end)
    await end.web.close()
    // The faults are compared as a list, so a failure shows every one of them, with the story of
    // the run as its message.
    expect(faults, end.story.join('\n')).toEqual([])
  },
  MOST_MS,
)
