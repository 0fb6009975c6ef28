import { createHmac, randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

/*
 * A web shop on this machine, for tests, drills and for trying things out (`scripts/web-shop.ts`). It keeps products and orders,
 * checks its keys, signs its notices and sends each once, and none any more after five failures: what a real one does, as far
 * as the backend asks it.
 */

type Fields = Record<string, unknown>
export interface Item extends Fields {
  id: number
}

interface Hook extends Item {
  topic: string
  delivery_url: string
  secret: string
  status: string
  failures: number
}

export interface Bought {
  product_id?: number
  variation_id?: number
  name: string
  quantity?: number
  /** With VAT, after coupons. */
  total: number
  choices?: Record<string, string>
}

interface Placed extends Fields {
  items: Bought[]
  delivery?: number
  status?: string
  method?: string
  isPaid?: boolean
}

export interface StandInShop {
  url: string
  consumerKey: string
  consumerSecret: string
  products: Map<number, Item>
  orders: Map<number, Item>
  hooks: Map<number, Hook>
  /** Notices that nobody has taken; a test may lose them, or send one again. */
  sent: { hook: Hook; topic: string; body: string }[]
  addProduct(product: Fields): Item
  /** A customer orders. Its notice has been answered, or has failed, when this returns. */
  order(placed: Placed): Promise<Item>
  change(id: number, fields: Fields): Promise<Item>
  pay(id: number): Promise<Item>
  remove(id: number): Promise<void>
  send(notice: { hook: Hook; topic: string; body: string }): Promise<number>
  /** What the shop does to all that it is asked and should tell: nothing, while its line is cut. */
  isCut: boolean
  /** It adds VAT to its prices where they don't hold it. */
  pricesWithVat: boolean
  close(): Promise<void>
}

const VAT = 0.15
const MOST_FAILURES = 5
const gmt = (time = new Date()) => time.toISOString().slice(0, 19)
const money = (amount: number) => amount.toFixed(2)

export async function startStandInShop({ port = 0 } = {}): Promise<StandInShop> {
  let lastId = 100
  const consumerKey = `key_${randomBytes(12).toString('hex')}`
  const consumerSecret = `secret_${randomBytes(12).toString('hex')}`
  const lists: Record<string, Map<number, Item>> = {
    products: new Map(),
    orders: new Map(),
    webhooks: new Map(),
  }
  const hooks = lists.webhooks as Map<number, Hook>

  const server = createServer(async (request, response) => {
    if (shop.isCut) return void request.socket.destroy()
    const { status, body, total } = await answer(request).catch((error: Error) => ({
      status: 400,
      body: { code: 'rest_invalid', message: error.message },
      total: undefined,
    }))
    response.writeHead(status, {
      'content-type': 'application/json',
      ...(total !== undefined && { 'x-wp-total': String(total) }),
    })
    response.end(JSON.stringify(body))
  })

  async function answer(
    request: IncomingMessage,
  ): Promise<{ status: number; body: unknown; total?: number }> {
    const url = new URL(request.url ?? '/', 'http://shop')
    const expected = `Basic ${Buffer.from(`${consumerKey}:${consumerSecret}`).toString('base64')}`
    if (request.headers.authorization !== expected) {
      const message = 'Consumer key or secret is invalid.'
      return { status: 401, body: { code: 'woocommerce_rest_authentication_error', message } }
    }
    const [list = '', ...more] = url.pathname.replace('/wp-json/wc/v3/', '').split('/')
    const body = await readJson(request)
    if (list === 'system_status') {
      const environment = { version: '9.4.1', wp_version: '6.7', php_version: '8.2.1' }
      const settings = { currency: 'ZAR', currency_symbol: 'R' }
      return { status: 200, body: { environment, settings } }
    }
    if (list === 'settings') {
      const isOn = more[1] === 'woocommerce_calc_taxes' || shop.pricesWithVat
      return { status: 200, body: { id: more[1], value: isOn ? 'yes' : 'no' } }
    }
    // Variations are kept with the products, under ids of their own.
    const isOfProduct = list === 'products' && more[1] === 'variations'
    const parent = isOfProduct ? Number(more[0]) : 0
    const items = lists[list]
    if (!items) return { status: 404, body: { code: 'rest_no_route', message: 'No route was found.' } }
    const [id, action] = isOfProduct ? [more[2], more[2]] : more
    if (id === 'batch' || action === 'batch') {
      const update = await Promise.all(
        ((body.update as Item[]) ?? []).map(async ({ id: one, ...fields }) =>
          items.has(one) && (list !== 'products' || Number(items.get(one)!.parent_id) === parent)
            ? changeItem(list, one, fields)
            : { id: one, error: { code: 'invalid_id', message: 'Invalid ID.', data: { status: 400 } } },
        ),
      )
      const create = ((body.create as Fields[]) ?? []).map((fields) => addItem(list, fields))
      return { status: 200, body: { update, create } }
    }
    if (request.method === 'POST' && !id) return { status: 201, body: addItem(list, body) }
    if (!id) {
      const found = [...items.values()].filter(matches(url.searchParams, parent))
      const [size, page] = [
        Number(url.searchParams.get('per_page') ?? 10),
        Number(url.searchParams.get('page') ?? 1),
      ]
      return { status: 200, body: found.slice((page - 1) * size, page * size), total: found.length }
    }
    const item = items.get(Number(id))
    if (!item) return { status: 404, body: { code: 'invalid_id', message: 'Invalid ID.' } }
    if (request.method === 'DELETE') {
      items.delete(item.id)
      return { status: 200, body: item }
    }
    const isChange = request.method === 'PUT' || request.method === 'POST'
    return { status: 200, body: isChange ? await changeItem(list, item.id, body) : item }
  }

  function addItem(list: string, fields: Fields): Item {
    const item: Item = { status: list === 'webhooks' ? 'active' : 'publish', ...fields, id: ++lastId }
    if (list === 'webhooks') item.failures = 0
    if (list === 'products') Object.assign(item, { type: 'simple', parent_id: 0, ...fields })
    lists[list]!.set(item.id, item)
    return item
  }

  async function changeItem(list: string, id: number, fields: Fields): Promise<Item> {
    const item = lists[list]!.get(id)!
    // Nobody changes an order twice in one second, but tests.
    const after = Date.parse(`${item.date_modified_gmt ?? gmt(new Date(0))}Z`) + 1000
    Object.assign(item, fields, { date_modified_gmt: gmt(new Date(Math.max(Date.now(), after))) })
    if (list === 'webhooks' && fields.status === 'active') item.failures = 0
    if (list === 'orders') await tell('order.updated', item)
    return item
  }

  async function tell(topic: string, body: object): Promise<void> {
    for (const hook of hooks.values()) {
      if (hook.topic !== topic || hook.status !== 'active') continue
      await shop.send({ hook, topic, body: JSON.stringify(body) })
    }
  }

  const shop: StandInShop = {
    url: '',
    consumerKey,
    consumerSecret,
    products: lists.products!,
    orders: lists.orders!,
    hooks,
    sent: [],
    isCut: false,
    pricesWithVat: true,
    addProduct: (product) => addItem('products', product),
    async order({ items, delivery = 0, status, method = 'payfast', isPaid = true, ...fields }) {
      const total = items.reduce((sum, item) => sum + item.total, delivery)
      const order = addItem('orders', {
        status: status ?? (isPaid ? 'processing' : 'pending'),
        currency: 'ZAR',
        date_created_gmt: gmt(),
        date_modified_gmt: gmt(),
        date_paid_gmt: isPaid ? gmt() : null,
        total: money(total),
        payment_method: method,
        customer_note: '',
        billing: {
          first_name: 'Thandi',
          last_name: 'Nkosi',
          email: 'thandi@example.co.za',
          phone: '0825550101',
        },
        line_items: items.map(({ total: paid, choices = {}, quantity = 1, ...item }, at) => ({
          id: at + 1,
          variation_id: 0,
          sku: '',
          ...item,
          quantity,
          total: money(paid / (1 + VAT)),
          total_tax: money(paid - Number(money(paid / (1 + VAT)))),
          meta_data: Object.entries(choices).map(([name, value]) => ({
            key: name,
            display_key: name,
            display_value: value,
          })),
        })),
        shipping_lines: delivery
          ? [
              {
                method_id: 'flat_rate',
                method_title: 'Delivery',
                total: money(delivery / (1 + VAT)),
                total_tax: money(delivery - Number(money(delivery / (1 + VAT)))),
              },
            ]
          : [],
        fee_lines: [],
        refunds: [],
        ...fields,
      })
      order.number = String(order.id)
      await tell('order.created', order)
      return order
    },
    change: (id, fields) => changeItem('orders', id, fields),
    pay: (id) => changeItem('orders', id, { status: 'processing', date_paid_gmt: gmt() }),
    async remove(id) {
      lists.orders!.delete(id)
      await tell('order.deleted', { id })
    },
    async send(notice) {
      shop.sent.push(notice)
      const { hook, topic, body } = notice
      const signature = createHmac('sha256', hook.secret).update(body).digest('base64')
      const status = shop.isCut
        ? 0
        : await fetch(hook.delivery_url, {
            method: 'POST',
            headers: {
              'content-type': 'application/json',
              'x-wc-webhook-topic': topic,
              'x-wc-webhook-signature': signature,
            },
            body,
          }).then(
            (response) => response.status,
            () => 0,
          )
      const isTaken = status >= 200 && status < 300
      hook.failures = isTaken ? 0 : hook.failures + 1
      if (hook.failures >= MOST_FAILURES) hook.status = 'disabled'
      return status
    },
    close: () => new Promise((resolve) => void server.close(() => resolve()).closeAllConnections()),
  }
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve))
  shop.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return shop
}

async function readJson(request: IncomingMessage): Promise<Fields> {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part as Buffer)
  return parts.length ? (JSON.parse(Buffer.concat(parts).toString()) as Fields) : {}
}

/** What a list is asked for. A product's variations are asked for by their parent. */
const matches =
  (asked: URLSearchParams, parent: number) =>
  (item: Item): boolean => {
    const status = asked.get('status')
    const after = asked.get('modified_after')
    const include = asked.get('include')?.split(',')
    return (
      (item.parent_id === undefined || item.parent_id === parent) &&
      (!include || include.includes(String(item.id))) &&
      (!status || status === 'any' || item.status === status) &&
      (!after || String(item.date_modified_gmt) >= after) &&
      (!asked.get('sku') || item.sku === asked.get('sku'))
    )
  }
