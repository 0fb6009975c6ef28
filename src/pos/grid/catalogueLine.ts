import type { NewCartLine } from '@/sale/cart/cartLine'
import { typedUnitOf } from '@/sale/cart/typedQuantity'
import { multiplyMoney } from '@/shared/money'
import type { CatalogueRow } from '@/terminal/catalogue/catalogueRows'
import { inUnit } from '../lines/chosenLine'
import { unitsOf } from '../lines/sellUnits'
import type { BarcodeMatch } from './findByBarcode'

/**
 * One item of a product at the branch's price, with all that the cart must know of it: its VAT, its kitchen station,
 * whether its units are numbered. Without `modifierGroups` nobody could say which modifiers it has.
 */
export function lineOf({ price, product }: CatalogueRow): NewCartLine {
  return {
    productId: product.id,
    name: product.name,
    price,
    typedUnit: typedUnitOf(product),
    vatType: product.vat_type,
    trackingMode: product.tracking_mode,
    kitchenStationId: product.kitchen_station_id,
    barcode: product.barcode || undefined,
    category: product.category || undefined,
    imageUrl: product.image_url || undefined,
    ...(product.modifier_groups && {
      modifierGroups: product.modifier_groups,
      removableIngredients: product.removable_ingredients ?? [],
    }),
  }
}

/** What a scanned code stands for: the product, one of its variants or units, or a whole pack. */
export function scannedLine({ row, variant, unit, packQuantity, code }: BarcodeMatch): NewCartLine {
  const line = lineOf(row)
  const [chosen] = unit ? unitsOf([unit], row.product_id, row.price) : []
  if (chosen) return { ...inUnit(line, chosen), barcode: code }
  const variantAdjustment = Number(variant?.price_adjustment ?? 0)
  return {
    ...line,
    barcode: code,
    price: multiplyMoney(row.price + variantAdjustment, packQuantity),
    ...(packQuantity !== 1 && { stockMultiplier: packQuantity, typedUnit: undefined }),
    ...(variant && {
      variantId: variant.id,
      variantName: variant.variant_name,
      variantAdjustment,
      name: variant.variant_name ? `${line.name} (${variant.variant_name})` : line.name,
    }),
  }
}
