/*
 * Makes up the trade of a demonstration's stores, either for one past day or for today. Both ways
 * read the products and patrons, draw sales from a random sequence seeded by the store, and hand
 * them to one writer that stores them and has the database post them. A past day also gets a
 * drawer session, written before the sales that carry its id, and closures written after them.
 * Products and patrons must be there beforehand.
 */
import { roundCents } from '../../../src/shared/money'
import { vatWithin } from '../../../src/shared/prices'
import { sastDateString } from '../../../src/shared/tradingDay'
import type { Sql } from '../../db/database'
import { at, day, insertRows, pick, randomFrom } from '../generate'
import type { Demonstration, Store } from './company'
import { planOf } from './goods'

const FLOAT = 500
/**
 * 12, 13 and 19 stand here twice and so have twice the weight in the pick. The latest sale
 * possible is at 19:59, before the drawer is counted.
 */
const HOURS = [8, 9, 10, 11, 12, 12, 13, 13, 14, 16, 17, 18, 19, 19]
const OPENED = '07:30'
const COUNTED = '21:30'
/** As late as can be: a till asks what to do about its open day once the last closure is a day old. */
const CLOSED = '23:58'

const MINUTE_MS = 60_000

interface Product {
  id: string
  name: string
  price: number
  stationId: string | null
}

interface Goods {
  products: Product[]
  patrons: { id: string; name: string }[]
}

async function readGoods(sql: Sql, { id }: Demonstration): Promise<Goods> {
  // Both lists come back as JSON in a single row. Their order is fixed by SKU and phone number
  // because sales pick by position. Over no rows jsonb_agg gives null, not an empty list, so this
  // must not run before the menu and the patrons are seeded.
  const { rows } = await sql.query<Goods>(
    `select
       (select jsonb_agg(jsonb_build_object(
          'id', id, 'name', name, 'price', retail_incl, 'stationId', kitchen_station_id) order by sku)
        from products where customer_id = $1 and product_type = 'sellable') as products,
       (select jsonb_agg(jsonb_build_object('id', id, 'name', name) order by phone_number)
        from patrons where customer_id = $1) as patrons`,
    [id],
  )
  return rows[0]!
}

interface Sale {
  /**
   * Provisional: writeSales deals the ids out again before anything is stored.
   */
  id: string
  soldAt: string
  lines: { id: string; product: Product; quantity: number }[]
  total: number
  /**
   * Contained in the total, not added to it.
   */
  vat: number
  method: 'cash' | 'card'
  patron?: { id: string; name: string }
  person?: { id: string }
  table?: string
}

type Random = () => number

/** Each store sells something else. */
const seedOf = ({ code }: Store) =>
  [...code].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) % 1e9, 0)

/**
 * `part` takes its share of each line: the whole amount for the total, the tax for the VAT. The
 * sum is rounded here once, after adding.
 */
const sumOf = (lines: Sale['lines'], part: (amount: number) => number) =>
  roundCents(lines.reduce((sum, { product, quantity }) => sum + part(product.price * quantity), 0))

function ringUp(
  random: Random,
  demo: Demonstration,
  goods: Goods,
  soldAt: string,
  mayPayCash: boolean,
): Sale {
  const { tables } = planOf(demo.businessType)
  // One to four picks, but the set drops repeats: three picks of which two are the same product
  // make two lines.
  const products = new Set(
    Array.from({ length: 1 + Math.floor(random() * 4) }, () => pick(random, goods.products)),
  )
  // The list is a weighting: a quantity of 1 has three chances in six, 2 has two and 3 has one.
  const lines = [...products].map((product) => ({
    id: crypto.randomUUID(),
    product,
    quantity: pick(random, [1, 1, 1, 2, 2, 3]),
  }))
  // The order of these fields matters, since each draw moves the random sequence on. Where cash is
  // not allowed, the table count is 0 or there is no staff, the draw is skipped altogether and the
  // later ones shift. Tables are numbered from 1 up to the plan's count.
  return {
    id: crypto.randomUUID(),
    soldAt,
    lines,
    total: sumOf(lines, (amount) => amount),
    vat: sumOf(lines, (amount) => vatWithin(amount, 'standard')),
    method: mayPayCash && random() < 0.35 ? 'cash' : 'card',
    patron: random() < 0.3 ? pick(random, goods.patrons) : undefined,
    person: demo.staff.length > 0 ? pick(random, demo.staff) : undefined,
    table: tables > 0 && random() < 0.6 ? String(1 + Math.floor(random() * tables)) : undefined,
  }
}

/** A past day of a store: its sales, its drawer, its day end and what they mean for stock and books. */
export async function tradePastDay(
  sql: Sql,
  demo: Demonstration,
  store: Store,
  dayOffset: number,
): Promise<void> {
  // Subtracting the negative offset gives each past day of a store its own seed: from a store seed
  // of 1000, day -30 gets 1030 and day -1 gets 1001, while today uses 1000 itself. An extra draw
  // anywhere below changes all that is drawn after it.
  const random = randomFrom(seedOf(store) - dayOffset)
  const goods = await readGoods(sql, demo)
  // From five to nine sales.
  const count = 5 + Math.floor(random() * 5)
  // Sorting puts the sales in order of time. The order numbers and the dealing of ids in
  // writeSales both rely on it.
  const times = Array.from({ length: count }, () => {
    const minute = String(Math.floor(random() * 60)).padStart(2, '0')
    return at(dayOffset, `${String(pick(random, HOURS)).padStart(2, '0')}:${minute}`)
  }).sort()
  const sales = times.map((soldAt) => ringUp(random, demo, goods, soldAt, true))
  const session = crypto.randomUUID()
  const taken = (method: Sale['method']) =>
    roundCents(sales.reduce((sum, sale) => sum + (sale.method === method ? sale.total : 0), 0))
  const cash = taken('cash')
  // Now and then a coin is missing or too many.
  const counted = roundCents(FLOAT + cash + (random() < 0.2 ? pick(random, [-10, -5, -2, 5]) : 0))
  // Undefined where there is no staff; the session and the closures then name nobody.
  const manager = demo.staff[0]
  // With cash sales of 640.50 the drawer should hold 1140.50. If the draw is -5, 1135.50 is
  // counted and the variance is -5. The differences are rounded again because floating point
  // subtraction can leave stray fractions of a cent.
  await insertRows(sql, 'cash_register_sessions', [
    {
      id: session,
      branch_id: store.id,
      terminal_id: store.terminalId,
      user_id: manager?.id,
      session_number: `S-${Date.parse(at(dayOffset, OPENED))}`,
      opening_balance: FLOAT,
      closing_balance: counted,
      expected_balance: roundCents(FLOAT + cash),
      variance: roundCents(counted - FLOAT - cash),
      status: 'closed',
      opened_at: at(dayOffset, OPENED),
      created_at: at(dayOffset, OPENED),
      closed_at: at(dayOffset, COUNTED),
      reconciled_at: at(dayOffset, COUNTED),
    },
  ])
  await insertRows(sql, 'terminal_floats', [
    {
      branch_id: store.id,
      terminal_id: store.terminalId,
      trading_date: day(dayOffset),
      opening_float: FLOAT,
      created_at: at(dayOffset, OPENED),
    },
  ])
  await writeSales(sql, store, sales, { session })
  // Made here rather than by the database, since the shift closure below has to refer to it.
  const closure = crypto.randomUUID()
  const total = roundCents(cash + taken('card'))
  // Cards are taken to agree to the cent, so a variance can come from the cash alone.
  await insertRows(sql, 'day_end_closures', [
    {
      id: closure,
      branch_id: store.id,
      trading_date: day(dayOffset),
      closed_by: manager?.id,
      closed_at: at(dayOffset, CLOSED),
      created_at: at(dayOffset, CLOSED),
      settled_at: at(dayOffset, CLOSED),
      opening_float: FLOAT,
      cash_expected: roundCents(FLOAT + cash),
      cash_counted: counted,
      variance: roundCents(counted - FLOAT - cash),
      card_counted: taken('card'),
      card_variance: 0,
      total_revenue: total,
      cash_sales: cash,
      card_sales: taken('card'),
      transaction_count: count,
    },
  ])
  // The store's one till has a single shift that lasts all day, so its figures repeat those of the
  // day end. It closes when the drawer is counted, earlier than the day itself.
  await insertRows(sql, 'terminal_shift_closures', [
    {
      client_closure_id: `tsc_${session}`,
      branch_id: store.id,
      terminal_id: store.terminalId,
      cash_session_id: session,
      day_end_id: closure,
      terminal_label: store.terminalCode,
      trading_date: day(dayOffset),
      shift_number: 1,
      shift_label: 'Shift 1',
      closed_by: manager?.id,
      closed_by_name: manager?.name,
      closed_at: at(dayOffset, COUNTED),
      created_at: at(dayOffset, COUNTED),
      opening_float: FLOAT,
      cash_counted: counted,
      cash_expected: roundCents(FLOAT + cash),
      cash_variance: roundCents(counted - FLOAT - cash),
      card_counted: taken('card'),
      card_expected: taken('card'),
      total_revenue: total,
      transaction_count: count,
    },
  ])
  // The alias passes the whole closure row to the function, not its id, so the row must be
  // complete by now.
  await sql.query('select internal.bank_day_end(closure) from day_end_closures as closure where id = $1', [
    closure,
  ])
}

const TODAY = 6
/**
 * Six sales 35 minutes apart: the oldest lies 210 minutes back, the newest 35.
 */
const MINUTES_BETWEEN = 35

/** What a store has sold today until now, by card: nobody has opened a drawer yet. The last orders still cook. */
export async function tradeToday(sql: Sql, demo: Demonstration, store: Store): Promise<void> {
  const random = randomFrom(seedOf(store))
  const goods = await readGoods(sql, demo)
  const today = sastDateString()
  // Times that fall on the previous date are dropped. With the date changing at midnight, a run at
  // 01:30 keeps two sales, at 00:20 and 00:55, and a run at 00:30 keeps none.
  const times = Array.from(
    { length: TODAY },
    (_, index) => new Date(Date.now() - (TODAY - index) * MINUTES_BETWEEN * MINUTE_MS),
  ).filter((time) => sastDateString(time) === today)
  const sales = times.map((time) => ringUp(random, demo, goods, time.toISOString(), false))
  await writeSales(sql, store, sales, { session: null, cooking: 2 })
  // Tills count on from here.
  await sql.query(
    'insert into internal.number_counters (name, last_number) values ($1, $2) on conflict do nothing',
    [`order ${store.code} ${today}`, sales.length],
  )
}

interface Writing {
  /**
   * Null while no drawer is open; the sales are then stored without a cash session.
   */
  session: string | null
  /** So many of the last are still in the kitchen. */
  cooking?: number
}

/**
 * Stores the sales of one store and one day. They must come in order of time, and their ids are
 * changed in place.
 */
async function writeSales(
  sql: Sql,
  store: Store,
  sales: Sale[],
  { session, cooking = 0 }: Writing,
): Promise<void> {
  // Happens for today shortly after midnight.
  if (sales.length === 0) return
  // The backend takes them off the shelf in the order of their ids, and that is to be the order in which they were sold.
  const ids = sales.map(({ id }) => id).sort()
  // The earliest sale gets the smallest id. This has to precede the inserts below, which all read
  // the id from the sale.
  for (const [index, sale] of sales.entries()) sale.id = ids[index]!
  // `id` is the line's own here. The sale is reached through `sale`, which is the same object as
  // in the list, so that `waiting` can find it further down.
  const lines = sales.flatMap((sale) => sale.lines.map((line) => ({ sale, ...line })))
  // Numbers start at 1 in each call, so the third sale ends in -0003. Two calls for the same store
  // and date would give the same numbers twice.
  const numberOf = (soldAt: string, index: number) =>
    `${store.code}-${sastDateString(new Date(soldAt)).replaceAll('-', '')}-${String(index + 1).padStart(4, '0')}`
  // A table makes the sale a dine-in. Points are the whole units of the total, so 149.90 earns
  // 149, and nothing without a patron.
  await insertRows(
    sql,
    'sales',
    sales.map(({ id, soldAt, total, vat, method, patron, person, table }, index) => ({
      id,
      client_sale_id: `pos_${id}`,
      branch_id: store.id,
      terminal_id: store.terminalId,
      user_id: person?.id,
      waiter_id: person?.id,
      cash_session_id: session ?? undefined,
      order_number: numberOf(soldAt, index),
      order_type: table ? 'dine-in' : 'takeaway',
      table_number: table,
      patron_id: patron?.id,
      customer_name: patron?.name,
      subtotal: roundCents(total - vat),
      tax_amount: vat,
      total_amount: total,
      loyalty_points_earned: patron ? Math.floor(total) : 0,
      payment_method: method,
      payment_status: 'completed',
      order_status: 'completed',
      created_at: soldAt,
      updated_at: soldAt,
    })),
  )
  // Unit prices include VAT, so the subtotals of the lines add up to the sale's total and not to
  // its subtotal, which is without VAT.
  await insertRows(
    sql,
    'sale_items',
    lines.map(({ sale, id, product, quantity }) => ({
      id,
      sale_id: sale.id,
      product_id: product.id,
      quantity,
      unit_price: product.price,
      subtotal: roundCents(product.price * quantity),
      created_at: sale.soldAt,
    })),
  )
  // Cash is handed over in the next multiple of 50: 132.50 is paid with 150, and 150 with exactly
  // 150.
  await insertRows(
    sql,
    'pos_payments',
    sales.map(({ id, method, total, soldAt }) => ({
      sale_id: id,
      payment_method: method,
      amount: total,
      tendered: method === 'cash' ? Math.ceil(total / 50) * 50 : undefined,
      created_at: soldAt,
    })),
  )
  // Counting from the length matters when `cooking` is 0: the slice is then empty, whereas
  // slice(-0) would take the whole list.
  const waiting = new Set(sales.slice(sales.length - cooking))
  // Products without a station give no kitchen order. The others are ready nine minutes after the
  // sale, unless their sale is among those still waiting.
  await insertRows(
    sql,
    'order_items',
    lines
      .filter(({ product }) => product.stationId)
      .map(({ sale, product, quantity }) => ({
        sale_id: sale.id,
        product_id: product.id,
        kitchen_station_id: product.stationId,
        quantity,
        unit_price: product.price,
        subtotal: roundCents(product.price * quantity),
        status: waiting.has(sale) ? 'pending' : 'ready',
        created_at: sale.soldAt,
        prepared_at: waiting.has(sale)
          ? undefined
          : new Date(Date.parse(sale.soldAt) + 9 * MINUTE_MS).toISOString(),
      })),
  )
  // restock adds up movements by created_at. Left at the time of seeding, they would all look
  // recent, and a delivery would bring back everything sold so far instead of one week's sales.
  await sql.query(
    `update stock_movements set created_at = sales.created_at, moved_at = sales.created_at
     from sales where reference_type = 'sale' and reference_id = sales.id and sales.id = any ($1)`,
    [ids],
  )
  // Comes last, when the sales have their lines and payments. The cast is needed because unnest
  // cannot tell the element type from a bare parameter.
  await sql.query('select internal.post_sale(id) from unnest($1::uuid[]) as id', [ids])
}

/**
 * Offset in days from today of the oldest trading day. The patrons are dated to day -31, just
 * before it, and would have to move with it.
 */
export const FIRST_DAY = -30
