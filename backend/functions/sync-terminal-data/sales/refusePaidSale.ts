import type { Sql } from '../../../db/database'
import { Refusal } from '../../runtime/define'

/** A charge that was long on its way must not take money for a sale that was paid in another way since. */
export async function refusePaidSale(
  sql: Sql,
  clientSaleId: string | null | undefined,
  method: 'account' | 'wallet',
): Promise<void> {
  const { rows } = await sql.query(
    `select from sales where client_sale_id = $1 and order_status = 'completed' and payment_method <> $2
       and not exists (select from pos_payments where sale_id = sales.id and pos_payments.payment_method = $2)`,
    [clientSaleId ?? null, method],
  )
  if (rows.length > 0) throw new Refusal('This sale was paid in another way', { code: 'INVALID' })
}
