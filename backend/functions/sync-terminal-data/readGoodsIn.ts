/*
 * Lists what a till needs to book in a delivery: the company's active suppliers by name, and the
 * orders still open for this branch or for no branch in particular. Both lists are read only after
 * receiverOf has accepted the call.
 */
import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { terminalAction } from './action'
import { receiverOf } from './goodsIn'
import { jsonRows } from './rows'

const RECENT_ORDERS = 100
/** Whoever got the last orders is offered first, as in the office. */
const RECENT_SUPPLIERS = 5

/** From whom a delivery may come, and which orders it may answer. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({ staffId: z.uuid().nullish() }),
  async run(call) {
    const { sql, place, fields } = call
    // Its result is not needed, but it has to come first: if it throws, neither list is read.
    await receiverOf(call, fields.staffId)
    // The limit counts orders, not suppliers: if the last five went to two suppliers, two are
    // marked as recent.
    return {
      suppliers: await jsonRows<Row<'fin_suppliers'> & { is_recent: boolean }>(
        sql,
        `select supplier.*, id in (
           select supplier_id from purchase_orders
           where tenant_id = $1 and supplier_id is not null order by created_at desc limit ${RECENT_SUPPLIERS}
         ) as is_recent
         from fin_suppliers as supplier where tenant_id = $1 and is_active order by name, id`,
        [place.tenantId],
      ),
      orders: await jsonRows<Pick<Row<'purchase_orders'>, 'id' | 'po_number' | 'supplier_id'>>(
        sql,
        `select id, po_number, supplier_id from purchase_orders
         where tenant_id = $1 and (branch_id = $2 or branch_id is null) and status not in ('cancelled', 'closed', 'received', 'draft')
         order by order_date desc, id limit ${RECENT_ORDERS}`,
        [place.tenantId, place.branchId],
      ),
    }
  },
})
