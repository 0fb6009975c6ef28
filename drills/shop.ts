/*
 * Builds a small shop in a test backend and rings up random sales for it, in the form the till
 * queues while offline. openShop has to run first: it creates the tenant, products, stock and
 * patron, and returns them as one Shop object. ringUp then works from that object alone, without
 * the backend, carrying a cart through totals, snapshot, tender and rows to a finished record. The
 * records gather in shop.sold, whose length also supplies the order numbers.
 */
import { addLine } from '@/sale/cart/cart'
import type { CartLine } from '@/sale/cart/cartLine'
import { saleTotals } from '@/sale/cart/totals'
import type { OfflineSaleRecord } from '@/sale/offlineSale'
import { offlineSaleRecord } from '@/sale/offlineSale'
import { buildSaleRows } from '@/sale/saleRows'
import type { SaleSnapshot, SelectedPatron } from '@/sale/saleSnapshot'
import { tenderOf } from '@/sale/tender'
import { randomText } from '@/shared/ids'
import { type Backend, newTenant, type Tenant } from '../backend/testing'
import type { Random } from './random'

/**
 * The quantity every product starts with in the tenant's branch. ringUp gets no backend and so
 * leaves this stock as it is.
 */
export const ON_THE_SHELF = 100_000
const GOODS = [
  { name: 'Brown bread', price: 18.99, vat: 'zero' },
  { name: 'Cola', price: 14.5, vat: 'standard' },
  { name: 'Biltong', price: 389.9, vat: 'standard' },
  { name: 'Coffee', price: 36, vat: 'standard' },
]

export interface Shop {
  tenant: Tenant
  products: { id: string; name: string; price: number; vat: string }[]
  patron: SelectedPatron
  sold: OfflineSaleRecord[]
}

export async function openShop(backend: Backend): Promise<Shop> {
  const tenant = await newTenant(backend)
  // Appends the returning clause itself, so the text passed in must be an insert without one. An
  // insert that yields no row throws here.
  const add = async (text: string, params: unknown[]) =>
    (await backend.context.db.query<{ id: string }>(`${text} returning id`, params)).rows[0]!.id
  const products = []
  for (const good of GOODS) {
    const id = await add('insert into products (customer_id, name, sku, vat_type) values ($1, $2, $2, $3)', [
      tenant.id,
      good.name,
      good.vat,
    ])
    await add('insert into branch_stock (branch_id, product_id, quantity) values ($1, $2, $3)', [
      tenant.branchId,
      id,
      ON_THE_SHELF,
    ])
    products.push({ ...good, id })
  }
  await add('insert into loyalty_settings (customer_id) values ($1)', [tenant.id])
  const patron = await add('insert into patrons (customer_id, name, phone_number) values ($1, $2, $3)', [
    tenant.id,
    'Lerato Mokoena',
    `082${randomText(7)}`,
  ])
  return { tenant, products, patron: { id: patron, name: 'Lerato Mokoena' }, sold: [] }
}

/** A sale as the till hands it to the queue. */
export function ringUp(shop: Shop, random: Random): OfflineSaleRecord {
  const { tenant } = shop
  let cart: CartLine[] = []
  // The counter runs down and doubles as the line key, so keys differ within a sale: three lines
  // get 3, 2 and 1.
  for (let count = 1 + random.upTo(4); count > 0; count--) {
    const product = random.pick(shop.products)
    cart = addLine(cart, {
      key: String(count),
      productId: product.id,
      name: product.name,
      price: product.price,
      vatType: product.vat,
      quantity: 1 + random.upTo(5),
      modifiers: random.chance(0.2) ? [{ name: 'Sliced', priceAdjustment: 0 }] : undefined,
    } as never)
  }
  const totals = saleTotals(
    cart,
    { tipAmount: 0, loyaltyDiscount: 0, discountAmount: random.chance(0.2) ? 5 : 0 },
    15,
  )
  const snapshot: SaleSnapshot = {
    clientSaleId: `pos_${Date.now()}_${randomText(8)}`,
    cart,
    totals,
    discountReason: null,
    selectedTable: null,
    orderType: 'takeaway',
    selectedPatron: random.chance(0.5) ? shop.patron : null,
    patronAccount: null,
    priceLevel: null,
    activeWaiter: { id: tenant.people.cashier.id, full_name: tenant.people.cashier.fullName },
    loyaltySettings: { program_type: 'points_per_rand', points_per_dollar: 1 } as never,
    session: { terminal_id: tenant.terminalId, branch_id: tenant.branchId, customer_id: tenant.id },
  }
  // The parts add up to the total by construction: a total of 38 gives 5 in cash and 33 by card.
  const [splitCash, splitCard] = [5, totals.total - 5]
  // Without a split the empty object adds nothing, and the tender stays plain cash.
  const choice = random.chance(0.3) ? { splitCash, splitCard } : {}
  const rows = buildSaleRows({
    snapshot,
    tender: tenderOf(totals, {
      paymentMethod: 'cash',
      tipAmount: random.chance(0.2) ? 10 : undefined,
      ...choice,
    }),
    userId: tenant.people.cashier.id,
    orderNumber: null,
    isSandbox: false,
  })
  const record = offlineSaleRecord(rows, snapshot, {
    orderNumber: `OFF${shop.sold.length + 1}`,
    queuedAt: new Date(),
  })
  // Pushed after the length gave this record its number, so the sale after OFF1 becomes OFF2.
  shop.sold.push(record)
  return record
}
