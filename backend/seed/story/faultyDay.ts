import type { Sql } from '../../db/database'
import { SHOP } from '../company'
import { day } from '../rows'

/** A card payment of the day before yesterday was lost on its way: the balance audit shows the day, and can be asked why. */
export async function faultyDay(sql: Sql): Promise<void> {
  await sql.query(
    `delete from pos_payments where id = (
       select pos_payments.id from pos_payments join sales on sales.id = sale_id
       where branch_id = $1 and trading_date = $2 and pos_payments.payment_method = 'card' and sales.payment_method = 'card'
         and coalesce(pos_payments.tip_amount, 0) = 0
       order by sales.created_at limit 1)`,
    [SHOP.id, day(-2)],
  )
}
