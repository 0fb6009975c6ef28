import { z } from 'zod'
import type { Sql } from '../../../db/database'
import { chosenGoods, type OrderedLine, orderLines } from '../../kiosk/orderLines'
import { generateKioskVoucherCode } from '../../kiosk/voucherCode'
import { Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { terminalAction } from '../action'

/** Every till reads what waits, and anybody can order at a kiosk without ever paying. */
const MOST_UNPAID = 300

const order = z.object({
  /** Made before the first attempt. Sent again under it, the same voucher comes back, whatever else is sent. */
  id: z.uuid(),
  customerName: z.string().trim().min(1).max(40),
  /** From `greet_member`. */
  memberId: z.uuid().nullish(),
  orderType: z.enum(['dinein', 'takeaway']),
  goods: z.array(chosenGoods).min(1).max(100),
})

interface Voucher {
  id: string
  code: string
  /** What the guest is told. A till takes the money afterwards too, until the night is over. */
  expiresAt: string
  /** What the till will bill. */
  lines: OrderedLine[]
}

/** Puts an order on the tills' list, to be paid there. The guest finds it by its code. */
export default terminalAction({
  openToKiosks: true,
  fields: order,
  async run({ sql, fields, place }): Promise<{ voucher: Voucher }> {
    const before = await voucherOf(sql, place, fields.id)
    if (before) return { voucher: before }
    await refuseTooMany(sql, place)
    const lines = await orderLines(sql, place, fields.goods)
    await sql.query(
      `insert into held_orders
         (id, branch_id, terminal_id, customer_name, order_type, cart_data, status, source, voucher_code, voucher_expires_at)
       values ($1, $2, $3, coalesce((select name from patrons where id = $4 and customer_id = $5), $6), $7, $8,
         'awaiting_cashier_payment', 'kiosk', $9, now() + interval '15 minutes')
       on conflict (id) do nothing`,
      [
        fields.id,
        place.branchId,
        place.terminalId,
        fields.memberId ?? null,
        place.tenantId,
        fields.customerName,
        fields.orderType,
        JSON.stringify(lines),
        generateKioskVoucherCode(),
      ],
    )
    // A second attempt may have been faster than the first.
    const voucher = await voucherOf(sql, place, fields.id)
    if (!voucher) throw new Refusal('This order has another id already.', { code: 'INVALID' })
    return { voucher }
  },
})

async function voucherOf(sql: Sql, place: Place, id: string): Promise<Voucher | undefined> {
  const { rows } = await sql.query<Voucher>(
    `select id, voucher_code as code, to_jsonb(voucher_expires_at) as "expiresAt", cart_data as lines
     from held_orders
     where id = $1 and branch_id = $2 and terminal_id is not distinct from $3 and source = 'kiosk'`,
    [id, place.branchId, place.terminalId],
  )
  return rows[0]
}

async function refuseTooMany(sql: Sql, { branchId, terminalId }: Place): Promise<void> {
  const { rows } = await sql.query<{ count: number }>(
    `select count(*)::int from held_orders
     where branch_id = $1 and status = 'awaiting_cashier_payment' and terminal_id is not distinct from $2
       and internal.can_be_paid(held_orders)`,
    [branchId, terminalId],
  )
  if (rows[0]!.count < MOST_UNPAID) return
  throw new Refusal('Too many orders wait to be paid. Please order at the counter.', { code: 'BUSY' })
}
