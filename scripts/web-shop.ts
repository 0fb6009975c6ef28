import { createInterface } from 'node:readline'
import { startStandInShop } from '../backend/storefront/standIn'

/*
 * A web shop to try things out with: `npx tsx scripts/web-shop.ts`. The backend must allow local shops
 * (`WEB_SHOPS_ANYWHERE=true npm start`); the page "Online Store" of a branch then takes the address and the keys.
 */

const GOODS = [
  ['Flat White', 'FW', 42],
  ['Cappuccino', 'CAP', 38],
  ['Beef Burger', 'BB', 95],
  ['Chicken Wrap', 'CW', 85],
] as const

const shop = await startStandInShop({ port: Number(process.env.WEB_SHOP_PORT ?? 5190) })
const products = GOODS.map(([name, sku, price]) => ({
  name,
  price,
  ...shop.addProduct({ name, sku, regular_price: String(price), manage_stock: true, stock_quantity: 5 }),
}))

console.log(`
  Store URL        ${shop.url}
  Consumer Key     ${shop.consumerKey}
  Consumer Secret  ${shop.consumerSecret}

  order        a customer orders and pays by card
  unpaid       he orders and has not paid yet
  cash         he pays when he comes
  pay 105      the money for an order has come
  cancel 105   he has changed his mind
  list         all orders
`)

let turn = 0
const place = (more: object) => {
  const [one, other] = [products[turn++ % GOODS.length]!, products[turn % GOODS.length]!]
  return shop.order({
    items: [one, other].map(({ id, name, price }, at) => ({
      product_id: id,
      name,
      quantity: at + 1,
      total: price * (at + 1),
    })),
    delivery: turn % 2 ? 35 : 0,
    ...more,
  })
}

const COMMANDS: Record<string, (id: number) => Promise<unknown>> = {
  order: () => place({ customer_note: turn % 3 ? '' : 'Nut allergy, please' }),
  unpaid: () => place({ isPaid: false }),
  cash: () => place({ isPaid: false, status: 'processing', method: 'cod' }),
  pay: (id) => shop.pay(id),
  cancel: (id) => shop.change(id, { status: 'cancelled' }),
  list: async () =>
    console.table([...shop.orders.values()].map(({ id, status, total }) => ({ id, status, total }))),
}

for await (const line of createInterface({ input: process.stdin })) {
  const [name = '', id] = line.trim().split(/\s+/)
  const command = COMMANDS[name]
  if (!command) console.log('order, unpaid, cash, pay, cancel or list')
  else
    await command(Number(id)).then(
      (order) =>
        order && console.log(`  ${(order as { id: number }).id} ${(order as { status: string }).status}`),
      (error) => console.error(`  ${error.message}`),
    )
}
await shop.close()
