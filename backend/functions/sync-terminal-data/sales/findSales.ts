import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import type { Sql } from '../../../db/database'
import type { Place } from '../../runtime/terminals'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { containing, endingWith } from '../searchText'

/** Enough to pick from; whoever looks for an older one types its number. */
const SHOWN = 50
const MOST_SHOWN = 200
/** A shorter text ends the numbers of thousands of sales. */
const SHORTEST_ENDING = 3
/** Where a text may stand anywhere in a number or a name, every sale is looked at: a month is 18,000 of them. */
const DAYS_LOOKED_THROUGH = 31

const COLUMNS = `id, client_sale_id, order_number, invoice_number, total_amount, subtotal, tax_amount, discount_amount,
  tip_amount, payment_method, payment_status, created_at, table_number, customer_name, is_historical_capture`

export interface FoundSale
  extends Pick<
    Row<'sales'>,
    | 'id'
    | 'client_sale_id'
    | 'order_number'
    | 'invoice_number'
    | 'total_amount'
    | 'subtotal'
    | 'tax_amount'
    | 'discount_amount'
    | 'tip_amount'
    | 'payment_method'
    | 'payment_status'
    | 'created_at'
    | 'table_number'
    | 'customer_name'
    | 'is_historical_capture'
  > {
  /** What was refunded of it, paid out or not. */
  refunded: number
  /** A refund of it was never paid out. */
  is_refund_waiting: boolean
  /** What goods came to that came back within it, by which its total is lower than what was sold. */
  credited: number
  /** The numbers of the refunds that it paid out. One that sold nothing else is their credit note. */
  credit_note: string | null
}

/**
 * The branch's sales, the newest first: by the end of an order, invoice, receipt or credit note number, by a part of it
 * or of the customer's name among those of a month, by amount and by time. All that is given has to fit.
 */
export default terminalAction({
  fields: z.object({
    text: z.string().trim().max(200).nullish(),
    amount: z.number().nullish(),
    from: z.iso.datetime({ offset: true }).nullish(),
    to: z.iso.datetime({ offset: true }).nullish(),
    /** Voided sales too. Open orders are none. */
    withVoided: z.boolean().nullish(),
    /** Also the refunds of that time, and what all of them come to. */
    withRefunds: z.boolean().nullish(),
    limit: z.int().min(1).max(MOST_SHOWN).nullish(),
  }),
  async run({ sql, fields, place }) {
    const { text, amount = null, from = null, to = null, withVoided, withRefunds, limit } = fields
    const params: unknown[] = [place.branchId, from, to, amount, Boolean(withVoided)]
    const fits = `branch_id = $1 and payment_status = any (case when $5 then '{completed,voided}' else '{completed}' end::text[])
      and ($2::timestamptz is null or created_at >= $2) and ($3::timestamptz is null or created_at <= $3)
      and ($4::numeric is null or total_amount = $4)`
    const latest = `order by created_at desc limit ${limit ?? SHOWN}`
    const lately = `created_at >= coalesce($2, now() - interval '${DAYS_LOOKED_THROUGH} days')`
    const roads = text ? [...roadsTo(text, params)] : [amount === null ? 'true' : lately]
    // Each by itself, for its own index.
    const found = roads.map((road) => `(select ${COLUMNS} from sales where ${fits} and ${road} ${latest})`)
    const sales = await jsonRows<FoundSale>(
      sql,
      `select sale.*, internal.refunded(id) as refunded, exists (
         select from refunds where original_sale_id = sale.id and paid_sale_id is null and status = 'processed'
       ) as is_refund_waiting, paid.*
       from (select distinct on (created_at, id) * from (${found.join(' union all ')}) as any_road
             order by created_at desc, id limit ${limit ?? SHOWN}) as sale
       cross join lateral (
         select coalesce(sum(refunds.total_amount), 0) as credited,
           string_agg(refund_number, ', ' order by refunds.created_at) as credit_note
         from refunds where paid_sale_id = sale.id
       ) as paid
       order by sale.created_at desc, id`,
      params,
    )
    return { sales, ...(withRefunds ? await refundsOf(sql, place, from, to) : null) }

    function* roadsTo(wanted: string, given: unknown[]) {
      const parameter = (value: unknown) => `$${given.push(value)}`
      const anywhere = parameter(containing(wanted))
      yield `${lately} and (order_number ilike ${anywhere} or invoice_number ilike ${anywhere} or customer_name ilike ${anywhere})`
      if (wanted.length >= SHORTEST_ENDING) {
        const ending = parameter(endingWith(wanted))
        yield `reverse(upper(order_number)) like ${ending}`
        yield `reverse(upper(invoice_number)) like ${ending}`
        yield `id = any (array(
          select paid_sale_id from refunds where branch_id = $1 and reverse(upper(refund_number)) like ${ending}))`
      }
      // The receipt of a sale without an invoice number shows how its id begins.
      const [, start] = /^([0-9a-f]{8})(-[0-9a-f]{4}){0,3}/i.exec(wanted) ?? []
      if (start) {
        const [first, last] = ['0', 'f'].map((digit) =>
          parameter(`${start}-${[4, 4, 4, 12].map((length) => digit.repeat(length)).join('-')}`),
        )
        yield `id between ${first}::uuid and ${last}::uuid`
      }
    }
  },
})

interface FoundRefund
  extends Pick<
    Row<'refunds'>,
    | 'id'
    | 'refund_number'
    | 'original_sale_id'
    | 'total_amount'
    | 'reason'
    | 'created_at'
    | 'payment_method'
    | 'status'
    | 'paid_sale_id'
  > {
  /** That of the refunded sale. */
  order_number: string | null
  /** The sale that paid it out. Null while the customer waits for his money. */
  paid_sale: PaidSale | null
}

type PaidSale = Pick<
  Row<'sales'>,
  'id' | 'order_number' | 'invoice_number' | 'payment_method' | 'payment_status' | 'total_amount'
>

interface Totals {
  count: number
  total: number
}

/**
 * Goods that come back within a sale lower it, so they are added again where refunds stand beside the sales; one that sold
 * nothing else is no sale then. A refund belongs to the time at which it was paid out.
 */
async function refundsOf(sql: Sql, { branchId }: Place, from: string | null, to: string | null) {
  const params = [branchId, from, to]
  const during = (time: string) =>
    `($2::timestamptz is null or ${time} >= $2) and ($3::timestamptz is null or ${time} <= $3)`
  const sold = `sales.branch_id = $1 and ${during('sales.created_at')}`
  const credited = `credited as (
    select refunds.*, sales.created_at as at, sales.total_amount as paid_total, payment_status as paid_status,
      jsonb_build_object(
        'id', sales.id, 'order_number', order_number, 'invoice_number', invoice_number, 'total_amount', sales.total_amount,
        'payment_method', sales.payment_method, 'payment_status', payment_status) as paid_sale
    from refunds join sales on sales.id = paid_sale_id where ${sold}
    union all
    select refunds.*, created_at, null, null, null
    from refunds where branch_id = $1 and paid_sale_id is null and ${during('created_at')}
  )`
  const refunds = await jsonRows<FoundRefund>(
    sql,
    `with ${credited}
     select id, refund_number, original_sale_id, total_amount, reason, at as created_at, payment_method, status,
       paid_sale_id, (select order_number from sales where id = original_sale_id) as order_number, paid_sale
     from credited order by at desc limit ${MOST_SHOWN}`,
    params,
  )
  const { rows } = await sql.query<{ invoices: Totals; credits: Totals }>(
    `with ${credited}, paying as (
       select paid_total as total, sum(total_amount) as credited
       from credited where paid_status = 'completed' group by paid_sale_id, paid_total
     )
     select
       (select jsonb_build_object(
          'count', count(*) - (select count(*) from paying where total + credited = 0),
          'total', coalesce(sum(total_amount), 0) + (select coalesce(sum(credited), 0) from paying))
        from sales where ${sold} and payment_status = 'completed') as invoices,
       (select jsonb_build_object('count', count(*), 'total', coalesce(sum(total_amount), 0))
        from credited where status in ('processed', 'approved') and paid_status is distinct from 'voided') as credits`,
    params,
  )
  return { refunds, totals: rows[0]! }
}
