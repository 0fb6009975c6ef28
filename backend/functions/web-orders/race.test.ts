import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { linkShop } from '../../storefront/fixtures'
import { type StandInShop, startStandInShop } from '../../storefront/standIn'
import { type Backend, startServerBackend, trustDevice } from '../../testing'
import { asker, newSale, openShop, type Shop } from '../sync-terminal-data/fixtures'

/** What only several connections can show. */
describe.runIf(process.env.DATABASE_URL)('in the same second', () => {
  let backend: Backend
  let shop: Shop
  let web: StandInShop
  // A till here is a device identity and an `ask` bound to it; the first one is the shop's own.
  let tills: Pick<Shop, 'identity' | 'ask'>[]

  beforeAll(async () => {
    backend = await startServerBackend({ settings: { WEB_SHOPS_ANYWHERE: 'true' } })
    shop = await openShop(backend)
    web = await startStandInShop()
    await linkShop(backend, web, shop.tenant, { 77: shop.cola })
    tills = [shop]
    // Same branch as the first till, since they must compete for the same orders. Its terminal id
    // in the username keeps the names apart from those of other shops.
    for (const code of ['T2', 'T3']) {
      const { rows } = await backend.context.db.query<{ id: string }>(
        'insert into terminals (branch_id, terminal_code, username) values ($1, $2, $3) returning id',
        [shop.tenant.branchId, code, `${code}-${shop.tenant.terminalId}`],
      )
      const identity = await trustDevice(backend, { ...shop.tenant, terminalId: rows[0]!.id })
      tills.push({ identity, ask: asker(shop.client, { terminalAuth: identity }) })
    }
  })
  afterAll(async () => {
    await web.close()
    await backend.close()
  })

  const rowsOf = async (text: string, params: unknown[] = []) =>
    (await backend.context.db.query<{ id: string }>(text, params)).rows
  // `row!` counts on the order being stored by the time `web.order` resolves.
  const order = async () => {
    const { id } = await web.order({ items: [{ product_id: 77, name: 'Burger', quantity: 2, total: 205 }] })
    const [row] = await rowsOf('select id from woocommerce_orders where wc_order_id = $1', [id])
    return { wcId: id, orderId: row!.id }
  }
  // A till that comes too late gets an answer with a `code`, not an `error`, so only a failed call
  // throws.
  const load = async (orderId: string, { identity }: Pick<Shop, 'identity'>, takeOver = false) => {
    const body = { orderId, action: 'load', terminalAuth: identity, takeOver }
    const { data, error } = await shop.client.functions.invoke('woocommerce-update-order-status', { body })
    if (error) throw error
    return data as { ok: boolean; code?: string }
  }
  // Each call makes a payment with a new id, so what ties the rival sales together is
  // `woo_order_ids`. Line, payment and total all say 205, the amount of the order.
  const sell = (orderId: string, { ask }: Pick<Shop, 'ask'>) => {
    const sale = newSale(shop, { payment_method: 'paid_online', total_amount: 205 })
    sale.sale_items = [{ ...sale.sale_items[0]!, subtotal: 205 }]
    sale.pos_payments = [{ id: randomUUID(), payment_method: 'paid_online', amount: 205 }]
    return ask('sync_sale', { item: { ...sale, woo_order_ids: [orderId] } })
  }
  const okOf = (answers: { ok?: boolean }[]) => answers.filter(({ ok }) => ok)

  // Eight copies of one notice are all answered with 200 but leave one row. Of the three tills one
  // gets the slip, one gets the cart, and the other two hear TAKEN.
  it('takes one order in, tells the kitchen once, and gives one till the cart', async () => {
    for (let round = 0; round < 5; round++) {
      const { wcId, orderId } = await order()
      // Read right after `order()`, while the newest notice is still that of this order.
      const notice = web.sent.at(-1)!
      expect(await Promise.all(Array.from({ length: 8 }, () => web.send(notice)))).toEqual(Array(8).fill(200))
      expect(await rowsOf('select id from woocommerce_orders where wc_order_id = $1', [wcId])).toHaveLength(1)

      const slips = await Promise.all(tills.map(({ ask }) => ask('claim_web_slip', {})))
      expect(slips.filter(({ slip }) => slip)).toHaveLength(1)

      const answers = await Promise.all(tills.map((till) => load(orderId, till)))
      expect(okOf(answers)).toHaveLength(1)
      expect(answers.filter(({ code }) => code === 'TAKEN')).toHaveLength(2)
    }
  })

  // Repeated five times, because a race may happen to go well once.
  it('makes one sale of an order that several tills have had', async () => {
    for (let round = 0; round < 5; round++) {
      const { orderId } = await order()
      // The first goes dark, the second takes over and is paid while the first comes back.
      await load(orderId, tills[0]!)
      // The first till still holds the order, so this needs `takeOver`; a plain load would be
      // TAKEN, as in the test above.
      expect(await load(orderId, tills[1]!, true)).toMatchObject({ ok: true })
      // The third till sells as well, though it never loaded the order. One sale goes through and
      // two are told ORDER_SETTLED, whoever held the cart last.
      const answers = await Promise.all(tills.map((till) => sell(orderId, till)))
      expect(okOf(answers)).toHaveLength(1)
      expect(answers.filter(({ code }) => code === 'ORDER_SETTLED')).toHaveLength(2)
    }
  })
})
