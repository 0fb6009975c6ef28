import { multiplyMoney, roundCents } from '@/shared/money'
import { type CartLine, isRefundLine, packSize } from './cartLine'

/** The price list in force for the sale, such as staff or wholesale. */
export interface ActivePriceLevel {
  id: string
  name: string
  /** In per cent, for products without a price of their own in the level; 0 for none. */
  default_discount_percent: number
  /** The level's price of one item, with VAT, by product id. 0 is a price. */
  prices: Record<string, number>
}

type PricedLine = Pick<
  CartLine,
  'productId' | 'basePrice' | 'stockMultiplier' | 'variantAdjustment' | 'modifiers' | 'comboSelections'
>

/**
 * The level knows one price a product: that of a single item, as it comes. A pack costs as many of them, and
 * what a variant and the modifiers add is added to it as to the ordinary price. Combos have no price in a level; one that
 * is a single product takes that product's.
 */
function levelPrice(level: ActivePriceLevel | null, line: PricedLine): number {
  if (!level || !line.productId) return line.basePrice
  const productId = line.comboSelections?.find(({ isWhole }) => isWhole)?.productId ?? line.productId
  const itemPrice = Object.hasOwn(level.prices, productId) ? level.prices[productId] : undefined
  if (itemPrice !== undefined) {
    const extras = (line.modifiers ?? []).reduce(
      (sum, modifier) => sum + Number(modifier.priceAdjustment ?? modifier.price ?? 0),
      0,
    )
    return roundCents((itemPrice + (line.variantAdjustment ?? 0)) * packSize(line) + extras)
  }
  if (level.default_discount_percent > 0) {
    return multiplyMoney(line.basePrice, 1 - level.default_discount_percent / 100)
  }
  return line.basePrice
}

/**
 * What was paid before, or promised in a quote, stays as it is. Nothing else costs less than nothing, whatever somebody has
 * entered for a pack or a choice: the till would pay cash out for it without a refund.
 */
export function priceUnder(level: ActivePriceLevel | null, line: CartLine): number {
  return isRefundLine(line) || line.fixedPrice ? line.price : Math.max(0, levelPrice(level, line))
}
