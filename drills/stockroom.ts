import { randomUUID } from 'node:crypto'
import { expect } from 'vitest'
import { roundCents } from '@/shared/money'
import { asker } from '../backend/functions/sync-terminal-data/fixtures'
import type { SaleItem } from '../backend/functions/sync-terminal-data/sales/syncSale'
import { type Backend, type Client, clientFor, newTenant, type Tenant, trustDevice } from '../backend/testing'
import { fork, type Random } from './random'

export type GoodsName = 'Cola' | 'Bread' | 'Flour' | 'Dough' | 'Milk' | 'Phone'

interface Goods {
  tracking: 'none' | 'serial' | 'batch'
  unit: 'each' | 'kg'
}

const GOODS: Record<GoodsName, Goods> = {
  Cola: { tracking: 'none', unit: 'each' },
  /** Baked in the morning, and often sold before anybody has written it down. */
  Bread: { tracking: 'none', unit: 'each' },
  Flour: { tracking: 'none', unit: 'kg' },
  /** Made of flour. */
  Dough: { tracking: 'none', unit: 'kg' },
  Milk: { tracking: 'batch', unit: 'each' },
  Phone: { tracking: 'serial', unit: 'each' },
}
export const goodsNames = Object.keys(GOODS) as GoodsName[]

/** What somebody would see who walked along the shelves. */
export interface Place {
  branchId: string
  holds: Record<GoodsName, number>
  /** Serial numbers. */
  phones: string[]
}

export interface Till {
  id: string
  place: Place
  ask: ReturnType<typeof asker>
  isOnline: boolean
  /** Sales of which the backend has yet to hear. */
  waiting: SaleItem[]
  /** Its line's own luck: tills send at the same time, in an order that nobody draws. */
  luck: Random
}

export interface Sold {
  place: Place
  till: Till
  item: SaleItem
  lines: { id: string; name: GoodsName; left: number; phones: string[] }[]
  isRefunded: boolean
}

export type Amounts = Partial<Record<GoodsName, number>>

export interface Stockroom {
  tenant: Tenant
  products: Record<GoodsName, string>
  places: [Place, Place]
  /** Of the first place: where goods are received, and where they are sold. */
  locations: string[]
  tills: Till[]
  /** The office of the whole company, and the manager of the first branch. */
  office: Client
  manager: Client
  /** How each place is asked for by them. */
  atDesk: (client: Client, place: Place) => ReturnType<typeof asker>
}

export const roundGrams = (quantity: number) => Math.round(quantity * 1000) / 1000

export function put(place: Place, name: GoodsName, quantity: number): void {
  place.holds[name] = roundGrams(place.holds[name] + quantity)
}

/** As much as somebody may want of it. */
export const some = (name: GoodsName, random: Random, most: number) =>
  GOODS[name].unit === 'kg' ? (1 + random.upTo(most * 1000)) / 1000 : 1 + random.upTo(most)

export const isOf = (name: GoodsName, tracking: Goods['tracking']) => GOODS[name].tracking === tracking

export async function openStockroom(backend: Backend, random: Random): Promise<Stockroom> {
  const one = async (text: string, ...params: unknown[]) =>
    (await backend.context.db.query<{ id: string }>(text, params)).rows[0]!.id
  const tenant = await newTenant(backend)
  const depot = await one(
    `insert into branches (customer_id, name, code) values ($1, 'Depot', 'DEP') returning id`,
    tenant.id,
  )
  const places = [tenant.branchId, depot].map((branchId) => ({
    branchId,
    holds: Object.fromEntries(goodsNames.map((name) => [name, 0])) as Place['holds'],
    phones: [],
  })) as unknown as [Place, Place]
  for (const { branchId } of places) await one('select internal.equip_branch($1)', branchId)
  const locations = []
  for (const isShop of [false, true]) {
    locations.push(
      await one(
        `insert into stock_locations (tenant_id, branch_id, name, is_default_grv, is_default_sales)
         values ($1, $2, $3, $4, $5) returning id`,
        tenant.id,
        tenant.branchId,
        isShop ? 'Shop' : 'Store room',
        !isShop,
        isShop,
      ),
    )
  }
  const products = {} as Stockroom['products']
  for (const [name, { tracking, unit }] of Object.entries(GOODS)) {
    products[name as GoodsName] = await one(
      `insert into products (customer_id, name, sku, tracking_mode, sold_unit, base_unit) values ($1, $2, $2, $3, $4, $4)
       returning id`,
      tenant.id,
      name,
      tracking,
      unit,
    )
  }
  // Where a branch keeps no stock of a product, its sales take none, and what it doesn't list is counted only while it is there.
  await backend.context.db.query('select create_missing_stock($1)', [tenant.id])
  await backend.context.db.query(
    `insert into branch_products (branch_id, product_id)
     select branches.id, products.id from branches join products using (customer_id) where customer_id = $1
     on conflict do nothing`,
    [tenant.id],
  )
  const till = await clientFor(backend)
  const tills: Till[] = []
  for (const place of [places[0], places[0], places[1]]) {
    const id = await one(
      `insert into terminals (branch_id, terminal_code) values ($1, $2) returning id`,
      place.branchId,
      `S${tills.length}`,
    )
    const identity = await trustDevice(backend, { ...tenant, branchId: place.branchId, terminalId: id })
    const luck = fork(random)
    tills.push({ id, place, ask: asker(till, { terminalAuth: identity }), isOnline: true, waiting: [], luck })
  }
  return {
    tenant,
    products,
    places,
    locations,
    tills,
    office: await clientFor(backend, tenant.people.customer_admin),
    manager: await clientFor(backend, tenant.people.branch_manager),
    atDesk: (client, { branchId }) => asker(client, { branchId }),
  }
}

const PRICE = 20

/** The goods leave with the customer at once, whenever the backend hears of it. */
export function sell({ tenant, products }: Stockroom, till: Till, random: Random): Sold | null {
  const { place } = till
  const lines: Sold['lines'] = []
  for (const name of goodsNames) {
    const wanted = some(name, random, 3)
    const isThere = name === 'Bread' || place.holds[name] >= wanted
    if (!isThere || random.chance(0.6)) continue
    put(place, name, -wanted)
    const phones = name === 'Phone' ? place.phones.splice(0, wanted) : []
    lines.push({ id: randomUUID(), name, left: wanted, phones })
  }
  if (lines.length === 0) return null
  const sale_items = lines.map(({ id, name, left }) => ({
    id,
    product_id: products[name],
    quantity: left,
    unit_price: PRICE,
    subtotal: roundCents(left * PRICE),
  }))
  const total = roundCents(sale_items.reduce((sum, { subtotal }) => sum + subtotal, 0))
  const tax = roundCents(total - total / 1.15)
  const client_sale_id = `pos_${randomUUID()}`
  const item = {
    client_sale_id,
    sale: {
      client_sale_id,
      branch_id: place.branchId,
      terminal_id: till.id,
      user_id: tenant.people.cashier.id,
      order_number: 'S-1',
      order_status: 'pending',
      payment_status: 'completed',
      payment_method: 'cash',
      subtotal: roundCents(total - tax),
      tax_amount: tax,
      total_amount: total,
      created_at: new Date().toISOString(),
    },
    sale_items,
    order_items: [],
    pos_payments: [{ id: randomUUID(), payment_method: 'cash', amount: total }],
    discount: null,
    tip: null,
    stock_unit_ids: lines.flatMap(({ phones }) => phones),
    quote_ids: [],
    open_sale_id: null,
  } as SaleItem
  till.waiting.push(item)
  return { place, till, item, lines, isRefunded: false }
}

export async function send(till: Till): Promise<void> {
  while (till.isOnline && till.waiting.length > 0) {
    expect(await till.ask('sync_sale', { item: till.waiting[0]! })).toMatchObject({ ok: true })
    // The answer is lost now and then, and the till sends it again.
    if (till.luck.chance(0.85)) till.waiting.shift()
  }
}
