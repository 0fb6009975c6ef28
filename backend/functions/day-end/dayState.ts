import type { Tables } from '../../../src/core/database.types'
import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'
import { jsonRows } from '../sync-terminal-data/rows'

/** One day of a branch, from `internal.sales_by_day`: the only place where a day is added up. */
export type DaySales = typeof NOTHING_SOLD

export type CountedDrawer = Row<'terminal_shift_closures'>

/** The cash of a day end: the sums of the drawers that it banks. */
export interface DayCash {
  drawers: number
  float: number
  expected: number
  counted: number
  payouts: number
  card_expected: number
  card_counted: number
  /** Of `expected`, what was taken for sales of other days, such as those after midnight. */
  other_days: number
  /** Of `expected`, what was handed back since for sales that were voided after their drawer had been counted. */
  voided_since: number
}

/** A sale that says it was paid by voucher or wallet, though none was charged for it: its money is missing. */
export interface MissingVoucher {
  id: string
  order_number: string | null
  till: string | null
  staff: string | null
  amount: number
}

export type TillStatus = Tables<'v_terminal_shift_status'>

/** What is still to be done at the tills before the day can be closed. */
export interface DayBlockers {
  orders: {
    id: string
    order_number: string | null
    table_number: string | null
    total_amount: number
    waiter_name: string | null
  }[]
  tables: { id: string; table_number: string; waiter_name: string | null }[]
  heldOrders: number
}

export type ClosedDay = Row<'day_end_closures'> & { closed_by_name: string | null }

/** What was sold of one product or combo. */
export interface SoldItem {
  name: string
  isCombo: boolean
  quantity: number
  revenue: number
}

export interface Day {
  branchId: string
  tradingDate: string
  /** Missed days that are closed with it. */
  covered?: readonly string[] | null
}

/** The day end of a day, and who made it. Also of one that was closed together with a later day. */
export async function closedDay(sql: Sql, { branchId, tradingDate }: Day): Promise<ClosedDay | null> {
  const [closed] = await jsonRows<ClosedDay>(
    sql,
    `select closure.*, full_name as closed_by_name
     from day_end_closures as closure left join profiles on profiles.id = closed_by
     where closure.branch_id = $1 and closure.status <> 'reopened'
       and (trading_date = $2::date or $2::date = any (covered_dates))
     order by trading_date = $2::date desc limit 1`,
    [branchId, tradingDate],
  )
  return closed ?? null
}

const placeOfDay = ({ branchId, tradingDate, covered }: Day) => [branchId, tradingDate, covered ?? null]

/** Reads the sales as a day end would file them. Filing is tried and undone, so that both come to the same. */
async function asFiled<Result>(sql: Sql, day: Day, read: () => Promise<Result>): Promise<Result> {
  await sql.query('savepoint filing')
  await sql.query('select internal.file_sales($1, $2, $3)', placeOfDay(day))
  const result = await read()
  await sql.query('rollback to savepoint filing')
  return result
}

/** What a day end would count now. */
export const dayFigures = (
  sql: Sql,
  day: Day,
): Promise<{ sales: DaySales; cash: DayCash; missingVouchers: MissingVoucher[] }> =>
  asFiled(sql, day, async () => ({
    sales: await daySales(sql, day),
    cash: await dayCash(sql, day),
    missingVouchers: await missingVouchers(sql, day),
  }))

const missingVouchers = (sql: Sql, { branchId, tradingDate }: Day): Promise<MissingVoucher[]> =>
  jsonRows<MissingVoucher>(
    sql,
    `select sales.id, order_number, terminal_code as till, full_name as staff, amount
     from sales
     cross join lateral (
       select internal.paid_without_voucher(sales.id) + coalesce(internal.paid_without_wallet(sales.id), 0) as amount
     ) as missing
     left join terminals on terminals.id = sales.terminal_id
     left join profiles on profiles.id = coalesce(sales.user_id, waiter_id)
     where sales.branch_id = $1 and trading_date = $2 and payment_status = 'completed' and order_status = 'completed'
       and not sales.is_historical and amount > 0
     order by sales.created_at`,
    [branchId, tradingDate],
  )

async function dayCash(sql: Sql, day: Day): Promise<DayCash> {
  const [cash] = await jsonRows<DayCash>(
    sql,
    `select
       count(*) as drawers, coalesce(sum(opening_float), 0) as float, coalesce(sum(cash_expected), 0) as expected,
       coalesce(sum(cash_counted), 0) as counted, coalesce(sum(drawer_payouts_total), 0) as payouts,
       coalesce(sum(card_expected), 0) as card_expected, coalesce(sum(card_counted), 0) as card_counted,
       internal.other_days_cash(array_agg(cash_session_id), $2) as other_days,
       coalesce(sum((
         select sum(part.amount) from sales join pos_payments as part on part.sale_id = sales.id
         where sales.cash_session_id = drawer.cash_session_id and payment_status = 'voided'
           and internal.tender_of(part.payment_method) = 'cash'
           and exists (select from voids where voids.sale_id = sales.id and voids.created_at > drawer.closed_at)
       )), 0) as voided_since
     from internal.drawers_to_bank($1, $2, $3) as drawer`,
    placeOfDay(day),
  )
  return cash!
}

/** The goods of the same sales, what sold most first. */
export const soldItems = (sql: Sql, day: Day): Promise<SoldItem[]> =>
  asFiled(sql, day, () =>
    jsonRows<SoldItem>(
      sql,
      `select
         coalesce(max(products.name), max(product_name), 'Unknown item') as name,
         product_id is null and combo_id is not null as "isCombo", sum(internal.quantity_sold(item)) as quantity,
         sum(item.subtotal) as revenue
       from sales join sale_items as item on item.sale_id = sales.id left join products on products.id = product_id
       where branch_id = $1 and trading_date = $2 and payment_status = 'completed' and order_status = 'completed'
         and not sales.is_historical
       group by product_id, case when product_id is null then coalesce(combo_id::text, product_name) end, 2
       -- What was all brought back leaves nothing to tell.
       having sum(internal.quantity_sold(item)) <> 0 or sum(item.subtotal) <> 0
       order by quantity desc, name`,
      [day.branchId, day.tradingDate],
    ),
  )

/** What was paid out of the drawers that the day end banks, while they were open. */
export const drawerPayouts = (sql: Sql, day: Day): Promise<Row<'drawer_payouts'>[]> =>
  jsonRows<Row<'drawer_payouts'>>(
    sql,
    `select payout.* from internal.drawers_to_bank($1, $2, $3) as drawer
     join cash_register_sessions as shift on shift.id = drawer.cash_session_id
     join drawer_payouts as payout on payout.terminal_id = drawer.terminal_id
       and coalesce(made_at, payout.created_at) between shift.opened_at and drawer.closed_at
     order by coalesce(made_at, payout.created_at)`,
    placeOfDay(day),
  )

async function daySales(sql: Sql, { branchId, tradingDate }: Day): Promise<DaySales> {
  const [sales] = await jsonRows<DaySales>(
    sql,
    'select * from internal.sales_by_day(array[$1::uuid], $2, $2)',
    [branchId, tradingDate],
  )
  return sales ?? NOTHING_SOLD
}

const NOTHING_SOLD = {
  sales_count: 0,
  total: 0,
  vat: 0,
  discount: 0,
  tips: 0,
  card_tips: 0,
  loyalty_earned: 0,
  loyalty_redeemed: 0,
  loyalty_discount: 0,
  loyalty_sales: 0,
  cash: 0,
  card: 0,
  eft: 0,
  voucher: 0,
  account: 0,
  wallet: 0,
  other: 0,
  cash_count: 0,
  card_count: 0,
  wallet_count: 0,
  other_count: 0,
  /** Receipts that sell something. `sales_count` has also those that only give money back. */
  orders: 0,
}

export const drawersToBank = (sql: Sql, day: Day): Promise<CountedDrawer[]> =>
  jsonRows<CountedDrawer>(
    sql,
    'select * from internal.drawers_to_bank($1, $2, $3) order by closed_at',
    placeOfDay(day),
  )

/** The tills of the branch, and which of them a day end waits for (`is_closed` false). */
export const tillsOfDay = (sql: Sql, { branchId, tradingDate }: Day): Promise<TillStatus[]> =>
  jsonRows<TillStatus>(
    sql,
    'select * from v_terminal_shift_status where branch_id = $1 and trading_date = $2 order by terminal_label',
    [branchId, tradingDate],
  )

export async function dayBlockers(sql: Sql, { branchId, tradingDate }: Day): Promise<DayBlockers> {
  const { rows } = await sql.query<{ blockers: DayBlockers }>(
    'select internal.day_end_blockers($1, $2) as blockers',
    [branchId, tradingDate],
  )
  return rows[0]!.blockers
}
