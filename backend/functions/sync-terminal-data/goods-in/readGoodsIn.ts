/*
 * Gives a terminal the two lists from which a delivery is started: the tenant's active suppliers,
 * and purchase orders that can still be answered. Both are read one after the other, once
 * receiverOf has passed.
 */
import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import type { Supplier } from '../../../../src/suppliers/suppliers'
import { RECENT_ORDERS, RECENT_SUPPLIERS } from '../../../../src/suppliers/usual'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { receiverOf } from './goodsIn'

const OFFERED_ORDERS = 100

/** From whom a delivery may come, and which orders it may answer. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({ staffId: z.uuid().nullish() }),
  async run(call) {
    const { sql, place, fields } = call
    await receiverOf(call, fields.staffId)
    // Recent suppliers come from the tenant's newest orders across its branches, ranked by each
    // supplier's latest one; is_recent only flags them, and the list stays sorted by name. Orders
    // are narrower: those of this branch or of none, newest first, cut at OFFERED_ORDERS.
    return {
      suppliers: await jsonRows<Supplier>(
        sql,
        `with last_order as (
           select supplier_id, created_at from purchase_orders
           where tenant_id = $1 and supplier_id is not null order by created_at desc limit ${RECENT_ORDERS}
         )
         select supplier.*, id in (
           select supplier_id from last_order
           group by supplier_id order by max(created_at) desc limit ${RECENT_SUPPLIERS}
         ) as is_recent
         from fin_suppliers as supplier where tenant_id = $1 and is_active order by name, id`,
        [place.tenantId],
      ),
      orders: await jsonRows<Pick<Row<'purchase_orders'>, 'id' | 'po_number' | 'supplier_id'>>(
        sql,
        `select id, po_number, supplier_id from purchase_orders
         where tenant_id = $1 and (branch_id = $2 or branch_id is null) and status not in ('cancelled', 'closed', 'received', 'draft')
         order by order_date desc, id limit ${OFFERED_ORDERS}`,
        [place.tenantId, place.branchId],
      ),
    }
  },
})
