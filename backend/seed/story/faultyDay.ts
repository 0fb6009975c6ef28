import type { Sql } from '../../db/database'
import { RESTAURANT, SHOP } from '../company'
import { day } from '../rows'

/** In each store a card payment was lost on its way: the balance audit shows the day, and can be asked why. */
export async function faultyDay(sql: Sql): Promise<void> {
  await loseCardPayment(sql, SHOP.id, -2)
  await loseCardPayment(sql, RESTAURANT.id, -4)
}

async function loseCardPayment(sql: Sql, branchId: string, offset: number): Promise<void> {
  await sql.query(
    `delete from pos_payments where id = (
       select pos_payments.id from pos_payments join sales on sales.id = sale_id
       where branch_id = $1 and trading_date = $2 and pos_payments.payment_method = 'card' and sales.payment_method = 'card'
         and coalesce(pos_payments.tip_amount, 0) = 0
       order by sales.created_at limit 1)`,
    [branchId, day(offset)],
  )
}
