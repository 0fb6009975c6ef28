import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { normalizeBarcode } from '@/shared/barcodes'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { z } from '@/shared/zod'

export type ProductVariant = Row<'product_variants'>

export const variantsQuery = (productId: string) => ({
  queryKey: ['product_variants', productId],
  async queryFn(): Promise<ProductVariant[]> {
    const { data } = await backendClient
      .from('product_variants')
      .select('*')
      .eq('product_id', productId)
      .order('created_at', { ascending: false })
      .order('id')
      .throwOnError()
    return data
  },
})

const longest = (length: number) => z.maxLength(length, `At most ${length} characters`)
const code = z.string().check(longest(50))

/** Tills and price checkers add the adjustment up, so that nothing typed is a zero. */
const orZero = z.transform((value: number | null) => value ?? 0)

/** A variant's price follows the product's, so what may be taken off it does too. */
export const productVariantSchema = (price: number) =>
  z.object({
    variant_name: z.string().check(z.trim(), z.minLength(1, 'Variant name is required'), longest(100)),
    sku: z.string().check(z.trim(), z.minLength(1, 'SKU is required'), longest(50)),
    barcode: code,
    size: code,
    color: code,
    price_adjustment: z.pipe(
      z.nullable(z.number().check(z.minimum(-price, 'The price would be below zero'))),
      orZero,
    ),
    stock_quantity: z.pipe(z.nullable(z.number().check(z.minimum(0, 'Enter 0 or more'))), orZero),
    is_active: z.boolean(),
  })

export const NEW_VARIANT = { price_adjustment: 0, stock_quantity: 0, is_active: true }

export const variantPrice = (price: number, adjustment: number | null) =>
  roundCents(price + (adjustment ?? 0))

/** R25.00 (+5.00) */
export function variantPriceText(price: number, adjustment: number | null): string {
  const asked = money(variantPrice(price, adjustment))
  return adjustment ? `${asked} (${adjustment > 0 ? '+' : ''}${adjustment.toFixed(2)})` : asked
}

/** The variant of a product that has this barcode, or null. */
export async function findVariantName(productId: string, code: string): Promise<string | null> {
  const { data } = await backendClient
    .from('product_variants')
    .select('variant_name')
    .eq('product_id', productId)
    .eq('barcode', normalizeBarcode(code))
    .limit(1)
    .throwOnError()
  return data[0]?.variant_name ?? null
}
