/*
 * Finds the goods that somebody scans or types while capturing a delivery. The text is first tried
 * as a barcode, and only if no product has that code is it searched for in names and SKUs. A reply
 * thus has either `scanned` with its pack quantity or a list in `goods`, which may be empty.
 */
import { z } from 'zod'
import { normalizeBarcode } from '../../../../src/shared/barcodes'
import type { Sql } from '../../../db/database'
import { terminalAction } from '../action'
import { jsonRows } from '../rows'
import { containing } from '../searchText'
import { receiverOf } from './goodsIn'

/** What may come in with a delivery. */
export interface Goods {
  id: string
  name: string
  sku: string | null
  tracking_mode: string | null
  /** What one of them cost last, without VAT. */
  cost_excl: number | null
  sold_unit: string | null
}

/**
 * Both queries use this list, so both must call the products table `product`. A field added to
 * `Goods` has to be added here as well.
 */
export const GOODS =
  'product.id, product.name, product.sku, product.tracking_mode, product.cost_excl, product.sold_unit'

const SHOWN = 20

/** The product behind a code with how many the code stands for, as at the till, or all whose name or number holds the text. */
export default terminalAction({
  openToStaff: true,
  fields: z.object({ text: z.string().trim().min(1).max(200), staffId: z.uuid().nullish() }),
  async run(call) {
    const { sql, place, fields } = call
    await receiverOf(call, fields.staffId)
    const scanned = await scannedGoods(sql, place.tenantId, normalizeBarcode(fields.text))
    // An exact SKU comes first, then names that begin with the text, then the rest by name: for
    // "co", "Cola" stands before "Brown cola". `is not distinct from` makes a missing SKU count as
    // false. A plain `=` would give null, which descending order puts first.
    const goods = scanned
      ? []
      : await jsonRows<Goods>(
          sql,
          `select ${GOODS} from products as product
           where customer_id = $1 and is_active and (name ilike $2 or sku ilike $2)
           order by lower(sku) is not distinct from lower($3) desc, position(lower($3) in lower(name)) = 1 desc, name, id
           limit ${SHOWN}`,
          [place.tenantId, containing(fields.text), fields.text],
        )
    return { scanned, goods }
  },
})

async function scannedGoods(
  sql: Sql,
  tenantId: string,
  barcode: string,
): Promise<(Goods & { packQty: number }) | null> {
  // The quantity comes from the barcode's own pack, else from a unit with this barcode, else it is
  // 1. A code with a pack quantity of 24 gives 24. When a unit repeats the product's own barcode,
  // the unit is passed over and the code counts as a single piece.
  const [found] = await jsonRows<Goods & { packQty: number }>(
    sql,
    `select ${GOODS}, code.pack_qty as "packQty"
     from product_codes
     join products as product on product.id = product_id
     cross join lateral (
       select coalesce(
         (select pack_qty from product_barcodes where id = barcode_id),
         (select quantity_per_unit from product_units as unit
          where unit.product_id = product.id and unit.barcode = product_codes.barcode and product.barcode is distinct from unit.barcode),
         1) as pack_qty
     ) as code
     where product_codes.customer_id = $1 and product_codes.barcode = $2
     limit 1`,
    [tenantId, barcode],
  )
  return found ?? null
}
