import { z } from 'zod'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'

export interface SalesTotals {
  count: number
  /** Receipts that sell something, by which averages go. `count` has also those that only give money back. */
  orders: number
  /** With VAT, without tips. */
  total: number
  subtotal: number
  vat: number
  discount: number
  tips: number
}

export interface MethodTotals {
  method: string
  count: number
  total: number
}

export interface ProductTotals {
  /** Null for goods without a product, such as a combo. Their name tells them apart. */
  id: string | null
  name: string | null
  sku: string | null
  category: string | null
  quantity: number
  revenue: number
}

export interface StaffTotals {
  id: string | null
  name: string | null
  count: number
  orders: number
  total: number
  discount: number
}

/** The sales that `internal.sales_by_day` counts, one by one. */
const SOLD = `sold as (
  select id, created_at, total_amount, discount_amount, payment_method, coalesce(waiter_id, user_id) as staff_id
  from sales
  where branch_id = $1 and trading_date between $2::date and $3::date
    and payment_status = 'completed' and order_status = 'completed' and not is_historical)`

/** What the branch has sold from one day to another, added up here: a month is 18,000 sales. */
export default terminalAction({
  fields: z.object({
    from: z.iso.date(),
    to: z.iso.date(),
    /** Sales that wait on the device. Those that have arrived all the same are in these sums. */
    waiting: z.array(z.string()).nullish(),
  }),
  async run({ sql, place, fields: { from, to, waiting } }) {
    const period = [place.branchId, from, to]
    const [totals] = await jsonRows<SalesTotals>(
      sql,
      `select coalesce(sum(sales_count), 0) as count, coalesce(sum(orders), 0) as orders, coalesce(sum(total), 0) as total,
         coalesce(sum(total + loyalty_discount - vat), 0) as subtotal, coalesce(sum(vat), 0) as vat,
         coalesce(sum(discount), 0) as discount, coalesce(sum(tips), 0) as tips
       from internal.sales_by_day(array[$1::uuid], $2, $3)`,
      period,
    )
    const methods = await jsonRows<MethodTotals>(
      sql,
      `with ${SOLD}
       select coalesce(lower(payment_method), 'unknown') as method, count(*) as count, sum(total_amount) as total
       from sold group by 1 order by max(created_at) desc`,
      period,
    )
    const staff = await jsonRows<StaffTotals>(
      sql,
      `with ${SOLD}, credits as (
         select id as credit_id from internal.credits(array[$1::uuid], $2, $3)
       ), staff as (
         select staff_id, count(*) as count, count(*) - count(credit_id) as orders, sum(total_amount) as total,
           sum(discount_amount) as discount
         from sold left join credits on credit_id = id
         group by 1
       )
       select staff_id as id, coalesce(full_name, email) as name, count, orders, total, discount
       from staff left join profiles on profiles.id = staff_id`,
      period,
    )
    const products = await jsonRows<ProductTotals>(
      sql,
      `with ${SOLD}, lines as (
         select product_id, case when product_id is null then product_name end as own_name,
           sum(internal.quantity_sold(sale_items)) as quantity,
           sum(sale_items.subtotal) as revenue
         from sold join sale_items on sale_id = sold.id
         group by 1, 2
       )
       select product_id as id, coalesce(name, own_name) as name, sku, category, quantity, revenue
       from lines left join products on products.id = product_id`,
      period,
    )
    const arrived = waiting?.length
      ? await jsonRows<{ id: string }>(
          sql,
          'select client_sale_id as id from sales where branch_id = $1 and client_sale_id = any ($2)',
          [place.branchId, waiting],
        )
      : []
    return { totals: totals!, methods, staff, products, arrived: arrived.map(({ id }) => id) }
  },
})
