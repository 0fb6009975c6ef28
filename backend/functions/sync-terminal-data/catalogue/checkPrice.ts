import { z } from 'zod'
import { roundCents } from '../../../../src/shared/money'
import { resolveRetailPrice } from '../../../../src/shared/prices'
import { terminalAction } from '../action'

interface PricedGoods {
  name: string
  sku: string | null
  imageUrl: string | null
  /** With VAT, of a single item. Null for what the branch doesn't sell. */
  price: number | null
  /** Null where nobody counts it. */
  stock: number | null
  /** What the price and the stock are counted in, such as "kg". */
  soldUnit: string | null
  packQty: number
  /** Of the code. */
  label: string | null
}

/** What a scanned code stands for and costs, for a screen on which customers look that up. */
export default terminalAction({
  openToKiosks: true,
  fields: z.object({
    /** As it was scanned. Without one the screen only learns whether the branch has such screens. */
    barcode: z.string().max(200),
  }),
  async run({ sql, fields, place }): Promise<{ isEnabled: boolean; product: PricedGoods | null }> {
    const { rows: options } = await sql.query<{ enabled: boolean }>(
      `select enabled from company_options
       where tenant_id = $1 and option_key = 'scan.lookup_terminals' and (branch_id is null or branch_id = $2)
       order by branch_id nulls last limit 1`,
      [place.tenantId, place.branchId],
    )
    const isEnabled = options[0]?.enabled ?? false
    const barcode = fields.barcode.replace(/\s/g, '')
    if (!isEnabled || !barcode) return { isEnabled, product: null }

    // A product's own code comes first, as at the till.
    const { rows } = await sql.query<Found>(
      `with codes as (
         select id as product_id, 1 as pack_qty, null as label, null as variant, 0 as adjustment, 1 as place
         from products where customer_id = $1 and barcode = $3
         union all
         select product_id, 1, null, variant_name, price_adjustment, 2
         from product_variants where barcode = $3 and is_active
         union all
         select product_id, coalesce(pack_qty, 1), label, null, 0, 3 from product_barcodes where barcode = $3
       )
       select p.name, p.sku, p.image_url as "imageUrl", p.retail_incl, p.base_price, p.vat_type,
         p.sold_unit as "soldUnit", listed.price as branch_price, listed.id is not null as "isListed", stock.quantity::float8 as stock,
         codes.pack_qty::float8 as "packQty", codes.label, codes.variant, codes.adjustment::float8 as adjustment
       from codes join products p on p.id = codes.product_id
       left join branch_products listed on listed.product_id = p.id and listed.branch_id = $2 and listed.is_available
       left join branch_stock stock on stock.product_id = p.id and stock.branch_id = $2
       where p.customer_id = $1 and p.is_active
       order by codes.place, p.id limit 1`,
      [place.tenantId, place.branchId, barcode],
    )
    return { isEnabled, product: rows[0] ? pricedGoods(rows[0]) : null }
  },
})

interface Found extends Omit<PricedGoods, 'price'> {
  isListed: boolean
  retail_incl: string | null
  base_price: string | null
  vat_type: string | null
  branch_price: string | null
  variant: string | null
  adjustment: number | null
}

function pricedGoods({ isListed, branch_price, variant, adjustment, ...found }: Found): PricedGoods {
  const { name, sku, imageUrl, stock, soldUnit, packQty, label } = found
  return {
    name: variant ? `${name} (${variant})` : name,
    sku,
    imageUrl,
    price: isListed ? roundCents(resolveRetailPrice(found, branch_price) + (adjustment ?? 0)) : null,
    stock,
    soldUnit,
    packQty,
    label,
  }
}
