import type { KitchenBoardItem } from '../../../src/customer-screens/kitchen/kitchenLines'
import { serverFunction } from '../runtime/define'
import { requireStation, stationLink, stationsOf } from './stationLink'

/** What is to be made at a station, or at none in particular, for a screen that nobody signs in on. */
export default serverFunction({
  access: 'anyone',
  input: stationLink,
  async run(call) {
    const station = await requireStation(call)
    const { rows: items } = await call.sql.query<KitchenBoardItem>(
      `select i.id, i.sale_id, i.product_id, i.quantity::float8 as quantity, i.status, i.notes, i.created_at,
         i.kitchen_station_id, i.is_taken_off,
         case when p.id is not null then json_build_object('name', p.name) end as products,
         json_build_object('order_number', s.order_number, 'table_number', s.table_number,
           'order_type', s.order_type, 'client_sale_id', s.client_sale_id, 'is_sandbox', s.is_sandbox) as sales
       from order_items i join sales s on s.id = i.sale_id left join products p on p.id = i.product_id
       where i.status in ('pending', 'preparing') and i.created_at > now() - interval '1 day'
         and s.branch_id = $1 and (s.payment_status in ('pending', 'paid', 'completed') or s.payment_status = 'voided' and i.is_taken_off)
         and (i.kitchen_station_id = $2 or i.kitchen_station_id is null)
       order by i.created_at, i.id`,
      [call.input.branchId, station.id],
    )
    return {
      items,
      stations: await stationsOf(call.sql, call.input.branchId),
      /** By this an order's age is told: many a kitchen's tablet has a clock of its own. */
      now: new Date().toISOString(),
    }
  },
})
