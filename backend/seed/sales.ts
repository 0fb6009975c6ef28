import { roundCents } from '../../src/shared/money'
import { vatWithin } from '../../src/shared/prices'
import type { Sql } from '../db/database'
import { hasSerials, isSoldAt, isWeighed, priceAt, SEEDED_PRODUCTS, type SeededProduct } from './catalogue'
import { RESTAURANT, type SeededBranch, SHOP } from './company'
import { MODIFIER_GROUPS, type SeededChoice } from './offers'
import { ACCOUNT_HOLDER, SEEDED_PATRONS, type SeededPatron } from './patrons'
import { type SeededPerson, staffOf } from './people'
import { at, idOf, insertRows, pick, type Row, randomFrom } from './rows'
import { terminalsOf } from './terminals'

const DAYS = 30

/** What people order by the hour of the day; a name that stands twice is ordered twice as often. */
const MENU_OF_THE_HOUR: [until: number, groups: string[]][] = [
  [11, ['Coffee', 'Coffee', 'Coffee', 'Breakfast', 'Breakfast', 'Tea', 'Water and juice']],
  [15, ['Burgers', 'Classics', 'Salads', 'Pizza and pasta', 'Sides', 'Soft drinks', 'Soft drinks', 'Coffee']],
  [17, ['Coffee', 'Coffee', 'Desserts', 'Milkshakes', 'Tea']],
  [
    24,
    ['Grill', 'Classics', 'Pizza and pasta', 'Starters', 'Desserts', 'Beer and cider', 'Wine and spirits'],
  ],
]
const RESTAURANT_HOURS = [8, 9, 9, 10, 12, 12, 13, 13, 14, 16, 18, 19, 19, 20, 20]
const SHOP_HOURS = [8, 9, 10, 11, 12, 13, 14, 15, 16, 16, 17, 17, 18]

export interface SoldLine {
  id: string
  product: SeededProduct
  quantity: number
  /** With VAT and with what was chosen for it. */
  price: number
  total: number
  choices: SeededChoice[]
}

export interface Payment {
  method: string
  amount: number
  tendered?: number
  tip?: number
}

export interface SeededSale {
  id: string
  branch: SeededBranch
  terminalId: string
  dayOffset: number
  time: string
  staff: SeededPerson
  patron?: SeededPatron
  table?: string
  lines: SoldLine[]
  discount: number
  total: number
  tax: number
  payments: Payment[]
}

type Random = () => number

function lineOf(random: Random, branch: SeededBranch, product: SeededProduct, id: string): SoldLine {
  const choices = MODIFIER_GROUPS.filter((group) => group.for.includes(product.name))
    .filter(({ required }) => required || random() < 0.3)
    .map((group) => pick(random, group.choices))
  const price = roundCents(priceAt(branch, product) + choices.reduce((sum, choice) => sum + choice.price, 0))
  const quantity = isWeighed(product)
    ? Number((0.25 + random() * 1.5).toFixed(3))
    : pick(random, [1, 1, 1, 1, 2, 2, 3])
  return { id, product, quantity, price, total: roundCents(price * quantity), choices }
}

/** The VAT of each line by its own rate; a discount lowers all lines alike. */
function totalsOf(lines: SoldLine[], discount: number): Pick<SeededSale, 'total' | 'tax' | 'discount'> {
  const full = roundCents(lines.reduce((sum, line) => sum + line.total, 0))
  const total = roundCents(full - discount)
  const tax = lines.reduce(
    (sum, line) => sum + vatWithin((line.total * total) / full, line.product.vatType),
    0,
  )
  return { total, tax: roundCents(tax), discount }
}

function payFor(random: Random, total: number, atTable: boolean, onAccount: boolean): Payment[] {
  if (onAccount) return [{ method: 'account', amount: total }]
  const chance = random()
  if (chance < 0.3) {
    return [{ method: 'cash', amount: total, tendered: Math.ceil(total / 50) * 50 }]
  }
  if (chance < 0.36 && total > 100) {
    return [
      { method: 'cash', amount: 50, tendered: 50 },
      { method: 'card', amount: roundCents(total - 50) },
    ]
  }
  // Tips in cash go straight into a pocket.
  const tip = atTable && random() < 0.7 ? Math.max(5, Math.round(total / 10)) : undefined
  return [{ method: 'card', amount: total, tip }]
}

function makeSale(random: Random, branch: SeededBranch, dayOffset: number, place: number): SeededSale {
  const isRestaurant = branch === RESTAURANT
  const hour = pick(random, isRestaurant ? RESTAURANT_HOURS : SHOP_HOURS)
  const minute = String(Math.floor(random() * 60)).padStart(2, '0')
  const onSale = SEEDED_PRODUCTS.filter((product) => isSoldAt(branch, product) && !hasSerials(product))
  const groups = MENU_OF_THE_HOUR.find(([until]) => hour < until)![1]
  const id = idOf('sale', branch.code, String(dayOffset), String(place))

  const wanted = new Set<SeededProduct>()
  const count = 1 + Math.floor(random() * (isRestaurant ? 4 : 7))
  while (wanted.size < count) {
    const group = pick(random, groups)
    wanted.add(pick(random, isRestaurant ? onSale.filter((product) => product.group.name === group) : onSale))
  }
  const lines = [...wanted].map((product, index) => lineOf(random, branch, product, idOf(id, String(index))))
  const full = lines.reduce((sum, line) => sum + line.total, 0)
  const totals = totalsOf(lines, random() < 0.05 ? roundCents(full / 10) : 0)

  const patron = random() < 0.25 ? pick(random, SEEDED_PATRONS) : undefined
  const table = isRestaurant && random() < 0.7 ? String(1 + Math.floor(random() * 10)) : undefined
  return {
    id,
    branch,
    terminalId: pick(random, terminalsOf(branch)).id,
    dayOffset,
    time: `${String(hour).padStart(2, '0')}:${minute}`,
    staff: pick(random, staffOf(branch, ...(table ? ['waiter'] : ['cashier']))),
    patron,
    table,
    lines,
    ...totals,
    payments: payFor(random, totals.total, Boolean(table), patron === ACCOUNT_HOLDER && isRestaurant),
  }
}

/** The money goes out through the till as a sale below zero; the goods came back with the refund itself. */
function takeBack(sale: SeededSale, line: SoldLine): SeededSale {
  const id = idOf('refund sale', sale.id)
  const lines = [{ ...line, id: idOf(id, '0'), price: -line.price, total: -line.total, choices: [] }]
  const totals = totalsOf(lines, 0)
  return {
    ...sale,
    ...totals,
    id,
    time: '18:45',
    patron: undefined,
    lines,
    payments: [{ method: 'cash', amount: totals.total }],
  }
}

export interface SeededHistory {
  sales: SeededSale[]
  /** Brought back for cash, and what was paid out for it. */
  returned: { sale: SeededSale; line: SoldLine }
}

export function makeHistory(): SeededHistory {
  const random = randomFrom(2027)
  const sales: SeededSale[] = []
  for (let dayOffset = -DAYS; dayOffset < 0; dayOffset += 1) {
    for (const branch of [RESTAURANT, SHOP]) {
      const count = 8 + Math.floor(random() * 6)
      for (let place = 0; place < count; place += 1) sales.push(makeSale(random, branch, dayOffset, place))
    }
  }
  const sale = sales.find(
    (sold) =>
      sold.branch === SHOP && sold.dayOffset === -3 && !sold.discount && !isWeighed(sold.lines[0]!.product),
  )!
  const line = sale.lines[0]!
  sales.push(takeBack(sale, line))
  return { sales, returned: { sale, line } }
}

export const sessionIdOf = ({ terminalId, dayOffset }: Pick<SeededSale, 'terminalId' | 'dayOffset'>) =>
  idOf('session', terminalId, String(dayOffset))

function saleRow(sale: SeededSale): Row {
  const { id, branch, staff, patron, table, payments, total, tax, discount } = sale
  const soldAt = at(sale.dayOffset, sale.time)
  return {
    id,
    client_sale_id: `pos_${Date.parse(soldAt)}_${id.slice(0, 8)}`,
    branch_id: branch.id,
    terminal_id: sale.terminalId,
    user_id: staff.id,
    waiter_id: staff.id,
    cash_session_id: sessionIdOf(sale),
    order_type: table ? 'dine-in' : 'takeaway',
    table_id: table && idOf('table', table),
    table_number: table,
    guest_count: table ? Math.min(sale.lines.length, 4) : 1,
    patron_id: patron?.id,
    customer_name: patron?.name,
    subtotal: roundCents(total - tax),
    tax_amount: tax,
    discount_amount: discount,
    tip_amount: payments[0]!.tip ?? 0,
    total_amount: total,
    loyalty_points_earned: patron ? Math.floor(total) : 0,
    payment_method: payments.length > 1 ? 'split' : payments[0]!.method,
    payment_status: 'completed',
    order_status: 'completed',
    created_at: soldAt,
    updated_at: soldAt,
  }
}

export async function seedSales(sql: Sql, { sales, returned }: SeededHistory): Promise<void> {
  await insertRows(sql, 'sales', sales.map(saleRow))
  const lines = sales.flatMap((sale) => sale.lines.map((line) => ({ sale, line })))
  await insertRows(
    sql,
    'sale_items',
    lines.map(({ sale, line }) => ({
      id: line.id,
      sale_id: sale.id,
      product_id: line.product.id,
      quantity: line.quantity,
      unit_price: line.price,
      subtotal: line.total,
      created_at: at(sale.dayOffset, sale.time),
    })),
  )
  await insertRows(
    sql,
    'sale_modifiers',
    lines.flatMap(({ line }) =>
      line.choices.map(({ id, name, price }) => ({
        sale_item_id: line.id,
        modifier_item_id: id,
        name,
        price_adjustment: price,
      })),
    ),
  )
  const payments = sales.flatMap((sale) => sale.payments.map((payment) => ({ sale, payment })))
  await insertRows(
    sql,
    'pos_payments',
    payments.map(({ sale, payment }) => ({
      sale_id: sale.id,
      payment_method: payment.method,
      amount: payment.amount,
      tendered: payment.tendered,
      tip_amount: payment.tip,
      created_at: at(sale.dayOffset, sale.time),
    })),
  )
  await insertRows(
    sql,
    'waiter_tips',
    payments
      .filter(({ payment }) => payment.tip)
      .map(({ sale, payment }) => ({
        branch_id: sale.branch.id,
        sale_id: sale.id,
        waiter_id: sale.staff.id,
        tip_amount: payment.tip,
        tip_type: payment.method,
        created_at: at(sale.dayOffset, sale.time),
      })),
  )
  await insertRows(
    sql,
    'order_discounts',
    sales
      .filter(({ discount }) => discount)
      .map(({ id, discount, staff }) => ({
        sale_id: id,
        discount_type: 'fixed',
        discount_value: discount,
        reason: 'POS discount',
        applied_by: staff.id,
      })),
  )
  await seedRefunds(sql, returned)
  await seedVoid(sql)
  await seedKitchenRows(sql)
  await numberSales(sql)
}

async function seedRefunds(sql: Sql, { sale, line }: SeededHistory['returned']): Promise<void> {
  const id = idOf('refund', sale.id)
  await insertRows(sql, 'refunds', [
    {
      id,
      branch_id: sale.branch.id,
      refund_number: 'RF-000001',
      original_sale_id: sale.id,
      total_amount: line.total,
      payment_method: 'cash',
      reason: 'Customer changed mind',
      refunded_by: staffOf(SHOP, 'branch_manager')[0]!.id,
      created_at: at(sale.dayOffset, '18:44'),
    },
  ])
  await insertRows(sql, 'refund_lines', [
    {
      refund_id: id,
      sale_item_id: line.id,
      product_id: line.product.id,
      quantity: line.quantity,
      unit_price: line.price,
      line_total: line.total,
    },
  ])
}

/** A table that left before its food came. */
async function seedVoid(sql: Sql): Promise<void> {
  const id = idOf('voided sale')
  const dish = SEEDED_PRODUCTS.find(({ name }) => name === 'Oxtail potjie')!
  const openedAt = at(-2, '19:20')
  const manager = staffOf(RESTAURANT, 'branch_manager')[0]!.id
  await insertRows(sql, 'sales', [
    {
      id,
      branch_id: RESTAURANT.id,
      terminal_id: terminalsOf(RESTAURANT)[0]!.id,
      user_id: manager,
      order_type: 'dine-in',
      table_number: '6',
      total_amount: dish.price,
      tax_amount: vatWithin(dish.price, dish.vatType),
      subtotal: roundCents(dish.price - vatWithin(dish.price, dish.vatType)),
      payment_method: 'pending',
      payment_status: 'voided',
      order_status: 'pending',
      created_at: openedAt,
      updated_at: openedAt,
    },
  ])
  await insertRows(sql, 'sale_items', [
    { sale_id: id, product_id: dish.id, unit_price: dish.price, subtotal: dish.price, created_at: openedAt },
  ])
  await insertRows(sql, 'voids', [
    {
      branch_id: RESTAURANT.id,
      sale_id: id,
      void_type: 'full',
      reason: 'Customer left',
      status: 'approved',
      voided_by: manager,
      approved_by: manager,
      created_at: at(-2, '19:55'),
    },
  ])
}

async function seedKitchenRows(sql: Sql): Promise<void> {
  await sql.exec(`
    insert into order_items (
      sale_id, product_id, kitchen_station_id, quantity, unit_price, subtotal, status, created_at, prepared_at
    )
    select sale_id, product_id, kitchen_station_id, quantity, unit_price, total_price, 'ready', sales.created_at,
      -- Ready after 4 to 19 minutes.
      sales.created_at + interval '1 minute' * (4 + abs(hashtext(sale_items.id::text)) % 16)
    from sale_items
    join sales on sales.id = sale_id
    join products on products.id = product_id
    where kitchen_station_id is not null and payment_status = 'completed'`)
}

/** Order numbers carry their day, so they are given again when the times of the sales move. */
export async function numberSales(sql: Sql): Promise<void> {
  await sql.exec(`
    alter table sales disable trigger touch_updated_at;
    update sales set order_number = branches.code || '-' || to_char(trading_date, 'YYYYMMDD') || '-' || lpad(place::text, 4, '0')
    from (
      select id, row_number() over (partition by branch_id, trading_date order by created_at, id) as place
      from sales
    ) numbered, branches
    where numbered.id = sales.id and branches.id = sales.branch_id;
    alter table sales enable trigger touch_updated_at`)
}
