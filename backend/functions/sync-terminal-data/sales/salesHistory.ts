import type { Row } from '../../../../src/core/writes'
import type { Sql } from '../../../db/database'
import { jsonRows } from '../rows'

const COLUMNS = [
  'id',
  'branch_id',
  'terminal_id',
  'order_number',
  'invoice_number',
  'total_amount',
  'subtotal',
  'tax_amount',
  'payment_method',
  'payment_status',
  'cash_session_id',
  'trading_date',
  'created_at',
  'updated_at',
  'table_number',
  'customer_name',
  'user_id',
  'waiter_id',
  'discount_amount',
  'tip_amount',
  'loyalty_points_earned',
  'loyalty_points_redeemed',
  'loyalty_discount_amount',
  'client_sale_id',
  'effective_trading_date',
  'is_historical_capture',
  'offline_sync_status',
] as const

export interface SalesHistory
  extends Awaited<ReturnType<typeof salesWithRows>>,
    Awaited<ReturnType<typeof drawerHistory>> {
  /**
   * More was changed than one reply holds: ask again with this as `sinceISO`. Null at the end. The time is the
   * backend's own, so that a device whose clock is wrong misses nothing.
   */
  nextSinceISO: string | null
  /** Where the next pull may begin, some minutes before the newest change that this reply holds. */
  cursorISO: string | null
  /** The backend's own time, from which a device learns by how much its clock is wrong. */
  nowISO?: string
}

/** The chosen sales, with their lines and payments. `where` reads the parameters from $2 on; $1 is the branch. */
export async function salesWithRows(sql: Sql, where: string, params: unknown[]) {
  const sales = await jsonRows<Pick<Row<'sales'>, (typeof COLUMNS)[number]>>(
    sql,
    `select ${COLUMNS.join()} from sales where branch_id = $1 and ${where}`,
    params,
  )
  const ids = [sales.map(({ id }) => id)]
  return {
    sales,
    saleItems: (
      await jsonRows<{ item: Omit<Row<'sale_items'>, 'cart_line'> }>(
        sql,
        `select to_jsonb(sale_items) - 'cart_line' as item from sale_items where sale_id = any ($1) order by created_at`,
        ids,
      )
    ).map(({ item }) => item),
    paymentLegs: await jsonRows<
      Pick<Row<'pos_payments'>, 'id' | 'sale_id' | 'payment_method' | 'amount' | 'tip_amount'>
    >(
      sql,
      'select id, sale_id, payment_method, amount, tip_amount from pos_payments where sale_id = any ($1)',
      ids,
    ),
  }
}

/** What has moved in the branch's drawers besides its sales. */
export async function drawerHistory(sql: Sql, branchId: string, since: string) {
  const find = <Row>(query: string) => jsonRows<Row>(sql, query, [branchId, since])
  // Made without a line they arrive long after the time they bear, when other tills have asked past it.
  return {
    payouts: await find<Row<'drawer_payouts'>>(
      'select * from drawer_payouts where branch_id = $1 and created_at >= $2',
    ),
    sessions: await find<Row<'cash_register_sessions'>>(
      'select * from cash_register_sessions where branch_id = $1 and updated_at >= $2',
    ),
    closures: await find<Row<'day_end_closures'>>(
      'select * from day_end_closures where branch_id = $1 and greatest(closed_at, created_at) >= $2',
    ),
    reconciliations: await find<Row<'cash_reconciliations'> & { branch_id: string }>(
      `select r.*, s.branch_id from cash_reconciliations r join cash_register_sessions s on s.id = session_id
       where s.branch_id = $1 and greatest(r.reconciled_at, r.created_at) >= $2`,
    ),
  }
}
