import { expect } from 'vitest'
import { addLine } from '@/pos/cart/cart'
import type { CartLine } from '@/pos/cart/cartLine'
import { saleTotals } from '@/pos/cart/totals'
import type { OfflineSaleRecord } from '@/pos/sale/offlineSale'
import { offlineSaleRecord } from '@/pos/sale/offlineSale'
import { buildSaleRows } from '@/pos/sale/saleRows'
import type { SaleSnapshot, SelectedPatron } from '@/pos/sale/saleSnapshot'
import { tenderOf } from '@/pos/sale/tender'
import { randomText } from '@/shared/ids'
import { type Backend, newTenant, type Tenant } from '../backend/testing'
import type { Random } from './random'

const ON_THE_SHELF = 100_000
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
    currentTabSaleId: null,
    session: { terminal_id: tenant.terminalId, branch_id: tenant.branchId, customer_id: tenant.id },
  }
  const [splitCash, splitCard] = [5, totals.total - 5]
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
  shop.sold.push(record)
  return record
}

const sum = (numbers: number[]) => Number(numbers.reduce((total, number) => total + number, 0).toFixed(2))

/** Every sale is there once and whole, and money, points and stock are what was sold. */
export async function expectAllArrived(backend: Backend, { tenant, products, patron, sold }: Shop) {
  const read = async <Row>(text: string, params: unknown[]) =>
    (await backend.context.db.query<Row>(text, params)).rows
  const sales = await read<Record<string, unknown>>(
    `select client_sale_id, order_status, total_amount::float8 as total, tax_amount::float8 as tax,
       tip_amount::float8 as tip, order_number,
       (select count(*)::int from sale_items where sale_id = sales.id) as lines,
       (select count(*)::int from sale_modifiers join sale_items on sale_items.id = sale_item_id
        where sale_id = sales.id) as modifiers,
       (select count(*)::int from order_items where sale_id = sales.id) as dishes,
       (select count(*)::int from order_discounts where sale_id = sales.id) as discounts,
       (select count(*)::int from waiter_tips where sale_id = sales.id) as tips,
       (select coalesce(sum(amount), 0)::float8 from pos_payments where sale_id = sales.id) as paid
     from sales where branch_id = $1`,
    [tenant.branchId],
  )
  const wanted = sold.map(({ sale, ...record }) => ({
    client_sale_id: record.client_sale_id,
    order_status: 'completed',
    total: sale.total_amount,
    tax: sale.tax_amount,
    tip: sale.tip_amount,
    lines: record.sale_items.length,
    modifiers: record.sale_items.flatMap((item) => item.modifiers ?? []).length,
    dishes: record.order_items.length,
    discounts: record.discount ? 1 : 0,
    tips: record.tip ? 1 : 0,
    paid: sale.total_amount,
  }))
  const byId = (rows: { client_sale_id?: unknown }[]) =>
    rows.toSorted((a, b) => String(a.client_sale_id).localeCompare(String(b.client_sale_id)))
  expect(byId(sales.map(({ order_number, ...sale }) => sale))).toEqual(byId(wanted))
  // Two sales with one number can't be told apart on a receipt.
  expect(new Set(sales.map((sale) => sale.order_number)).size).toBe(sold.length)

  for (const product of products) {
    const [stock] = await read<{ quantity: number }>(
      'select quantity::float8 as quantity from branch_stock where branch_id = $1 and product_id = $2',
      [tenant.branchId, product.id],
    )
    const units = sold
      .flatMap(({ sale_items }) => sale_items)
      .filter((item) => item.product_id === product.id)
    expect(ON_THE_SHELF - stock!.quantity, product.name).toBe(sum(units.map((item) => Number(item.quantity))))
  }
  const [member] = await read<{ points: number; awards: number }>(
    `select loyalty_points::float8 as points,
       (select count(*)::int from loyalty_transactions where patron_id = patrons.id) as awards
     from patrons where id = $1`,
    [patron.id],
  )
  const awards = sold.flatMap(({ loyalty }) => (loyalty?.points_to_award ? [loyalty.points_to_award] : []))
  expect(member).toEqual({ points: sum(awards), awards: awards.length })
}
