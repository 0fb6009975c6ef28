import { asker } from '../backend/functions/sync-terminal-data/fixtures'
import { linkShop } from '../backend/storefront/fixtures'
import { type StandInShop, startStandInShop } from '../backend/storefront/standIn'
import {
  type Backend,
  clientFor,
  newTenant,
  startTestBackend,
  type Tenant,
  trustDevice,
} from '../backend/testing'
import type { Figure } from './run'

/*
 * A Friday evening of sixty shops that sell on the web: what has come in before weighs on each notice and each question of a
 * till, and three tills a shop ask twice a minute.
 */

const STORES = 60
const ORDERS = 200
const PRODUCTS = 10_000
const TILLS = 3
const POLL_MS = 30_000
const MEASURED = 240

/**
 * Product n gets sku n and is linked to shop product n, so an order can name its products by plain
 * number.
 */
async function stock({ context: { db } }: Backend, { id, branchId }: Tenant, storeId: string) {
  await db.query(
    `with made as (
       insert into products (customer_id, name, sku) select $1, 'Product ' || n, n::text from generate_series(1, $4::integer) n
       returning id, sku)
     insert into woocommerce_product_links (tenant_id, branch_id, store_id, product_id, wc_product_id)
     select $1, $2, $3, id, sku::bigint from made`,
    [id, branchId, storeId, PRODUCTS],
  )
}

/** The evening so far. A few of its orders are still open. */
async function fill({ context: { db } }: Backend, branchId: string, storeId: string) {
  // The 200 past orders get ids -1 to -200, which can't meet a positive id. Order n came in n
  // minutes ago, and the first ten stay 'received'. All carry a claim and a print time, the open
  // ones too.
  await db.query(
    `with made as (
       insert into woocommerce_orders (
         store_id, branch_id, wc_order_id, wc_order_number, wc_status, state, paid_online, total, received_at, due_since,
         kitchen_claimed_at, kitchen_printed_at, kitchen_slips, completed_at)
       select $1, $2, -n, n::text, 'processing', case when n <= 10 then 'received' else 'completed' end, true, 205,
         now() - n * interval '1 minute', now() - n * interval '1 minute', now(), now(), 1, now()
       from generate_series(1, $3::integer) n returning id)
     insert into woocommerce_order_items (order_id, name, quantity, line_total, position)
     select id, 'Burger', 2, 95, n from made, generate_series(1, 3) n`,
    [storeId, branchId, ORDERS],
  )
}

/**
 * `part` must lie below 1: of 240 times, 0.95 takes index 228, the 229th smallest. An empty list
 * gives undefined in spite of the `!`.
 */
const at = (times: number[], part: number) =>
  times.toSorted((one, other) => one - other)[Math.floor(times.length * part)]!

/** A till that hears of orders as they come, and takes their slips. */
async function openTill(backend: Backend, tenant: Tenant) {
  const client = await clientFor(backend)
  const ask = asker(client, { terminalAuth: await trustDevice(backend, tenant) })
  return { client, ask, branchId: tenant.branchId }
}

export async function measureWebOrders(): Promise<Figure[]> {
  const backend = await startTestBackend({ settings: { WEB_SHOPS_ANYWHERE: 'true' } })
  const webs: StandInShop[] = []
  let polling: NodeJS.Timeout | undefined
  try {
    const shops: { web: StandInShop; till: Awaited<ReturnType<typeof openTill>> }[] = []
    for (let index = 0; index < STORES; index++) {
      const tenant = await newTenant(backend)
      const web = await startStandInShop()
      webs.push(web)
      const { storeId } = await linkShop(backend, web, tenant)
      if (index === 0) await stock(backend, tenant, storeId)
      await fill(backend, tenant.branchId, storeId)
      shops.push({ web, till: await openTill(backend, tenant) })
    }
    // So many rows at once leave the planner's statistics behind, and the timings would then rest
    // on badly chosen query plans.
    await backend.context.db.query('analyze')
    const polls: number[] = []
    let asked = 0
    // 30,000 ms over 60 × 3 tills is a question about every 167 ms. Going round the shops, each is
    // asked about every ten seconds, as often as by three tills twice a minute. No question waits
    // for the one before.
    polling = setInterval(
      async () => {
        const begun = performance.now()
        await shops[asked++ % STORES]!.till.ask('list_external_orders', {})
        polls.push(performance.now() - begun)
      },
      POLL_MS / (STORES * TILLS),
    )

    // One queue for all shops: each change appends a take, so no two claims from here overlap. A
    // change that finds no slip to claim ends quietly.
    let taking = Promise.resolve()
    const slips = new Map<string, (time: number) => void>()
    for (const { till } of shops) {
      const filter = `branch_id=eq.${till.branchId}`
      const take = async (): Promise<void> => {
        const { slip } = await till.ask('claim_web_slip', {})
        if (!slip) return
        slips.get(till.branchId)?.(performance.now())
        await till.ask('confirm_web_slip', { orderId: slip.orderId, isCancelled: false, slips: 1 })
      }
      // Goes on only once the channel is live, or an early order's change could be missed. CLOSED
      // is passed over, since removing the channels at the end reports it too.
      await new Promise<void>((resolve, reject) =>
        till.client
          .channel(`orders-${till.branchId}`)
          .on('postgres_changes', { event: '*', schema: 'public', table: 'order_versions', filter }, () => {
            taking = taking.then(take)
          })
          .subscribe((status) =>
            status === 'SUBSCRIBED' ? resolve() : status === 'CLOSED' ? null : reject(status),
          ),
      )
    }
    const notices: number[] = []
    const untilSlip: number[] = []
    for (let count = 0; count < MEASURED; count++) {
      const { web, till } = shops[count % STORES]!
      // Registered before the order is placed, because the slip may be claimed before the notice
      // is answered.
      const claimed = new Promise<number>((resolve) => slips.set(till.branchId, resolve))
      // Order 0 names products 1 to 4 and order 239 names 2391 to 2394: no product comes twice,
      // and all stay below PRODUCTS.
      const items = Array.from({ length: 4 }, (_, at) => ({
        product_id: count * 10 + at + 1,
        name: 'Burger',
        quantity: 2,
        total: 190,
      }))
      const begun = performance.now()
      await web.order({ items, delivery: 35 })
      notices.push(performance.now() - begun)
      untilSlip.push((await claimed) - begun)
    }
    clearInterval(polling)
    // With the channels gone nothing more joins the queue, so waiting for `taking` lets the last
    // confirmation finish before the backend closes.
    await Promise.all(shops.map(({ till }) => till.client.removeAllChannels()))
    await taking
    return [
      { what: `a notice answered, ${STORES} shops, half of them`, value: at(notices, 0.5), unit: 'ms' },
      { what: 'nineteen of twenty', value: at(notices, 0.95), unit: 'ms', aim: 200 },
      { what: 'its slip at a till, nineteen of twenty', value: at(untilSlip, 0.95), unit: 'ms', aim: 5000 },
      {
        what: 'a till asks for open orders, nineteen of twenty',
        value: at(polls, 0.95),
        unit: 'ms',
        aim: 200,
      },
    ]
  } finally {
    // Needed when something threw halfway. Clearing a timer twice, or one that was never set, does
    // nothing.
    clearInterval(polling)
    for (const web of webs) await web.close()
    await backend.close()
  }
}
