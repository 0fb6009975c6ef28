import { z } from 'zod'
import type { Row } from '../../../../src/core/writes'
import { Refusal } from '../../runtime/define'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { OPEN_QUOTES } from './listQuotes'

export interface QuotedLine
  extends Pick<
    Row<'quote_items'>,
    'id' | 'product_id' | 'description' | 'quantity' | 'unit_price' | 'vat_rate'
  > {
  /** Of the whole line, without VAT, after its discount. Missing in quotes that were imported. */
  line_total_excl: number | null
  name: string | null
  barcode: string | null
  image_url: string | null
  tracking_mode: string | null
  vat_type: string | null
  kitchen_station_id: string | null
  /** What the goods are sold at here without a quote, with VAT. */
  shelf_price: number | null
  /** Somebody who may give a large discount has promised this price. */
  is_approved: boolean
}

/**
 * What was quoted, to be sold. The customer has accepted it by coming for it; a till that may still have to ask a manager
 * about its prices looks first.
 */
export default terminalAction({
  fields: z.object({ quoteId: z.uuid(), isLook: z.boolean().optional() }),
  async run({ sql, fields, place }) {
    const { rows } = await sql.query<{ id: string }>(
      fields.isLook
        ? `select id from quotes where ${OPEN_QUOTES} and id = $3`
        : `update quotes set status = 'accepted' where ${OPEN_QUOTES} and id = $3 returning id`,
      [place.tenantId, place.branchId, fields.quoteId],
    )
    if (!rows[0]) throw new Refusal('This quote was sold or withdrawn.', { code: 'INVALID' })
    const lines = await jsonRows<QuotedLine>(
      sql,
      `select line.id, line.product_id, line.description, quantity, unit_price, vat_rate, line_total_excl,
         name, barcode, image_url, tracking_mode, vat_type,
         internal.station_at($3, kitchen_station_id) as kitchen_station_id,
         internal.till_price(products.retail_incl, products.base_price, vat_type, listing.price) as shelf_price,
         exists (
           select from unnest(array[coalesce(priced_by, quotes.created_by), quotes.accepted_by]) as person
           where internal.may_allow(person, 'override_max_discount', $2, $3, null)) as is_approved
       from quote_items as line
       join quotes on quotes.id = quote_id
       left join products on products.id = line.product_id and products.customer_id = $2
       left join lateral (
         select price from branch_products where product_id = products.id and branch_id = $3
       ) as listing on true
       where quote_id = $1 order by line_no, line.created_at`,
      [fields.quoteId, place.tenantId, place.branchId],
    )
    if (lines.length === 0) throw new Refusal('This quote has no line items', { code: 'INVALID' })
    return { lines }
  },
})
