import { type DocumentLine, newDocumentLine } from './documentLines'

interface StoredLine {
  product_id: string | null
  description: string | null
  quantity: number
  unit_price_excl: number
  discount_percent?: number | null
  vat_rate: number | null
  product: { tracking_mode: string | null; sku: string | null } | null
}

/** For another document. Serial units and batches stay with the first: nothing leaves the shelf twice. */
export const copyOfLine = ({
  product,
  description,
  discount_percent,
  vat_rate,
  ...line
}: StoredLine): DocumentLine =>
  newDocumentLine({
    product_id: line.product_id,
    description: description ?? '',
    quantity: line.quantity,
    unit_price_excl: line.unit_price_excl,
    discount_percent: discount_percent ?? 0,
    vat_rate: vat_rate ?? 15,
    tracking_mode: product?.tracking_mode,
    sku: product?.sku,
  })
