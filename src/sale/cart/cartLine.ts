import { newId } from '@/shared/ids'
import type { TypedUnit } from './typedQuantity'

export interface CartLineModifier {
  modifierItemId?: string | null
  name: string
  /** Both hold the modifier's price adjustment; older records have one of them. */
  price?: number
  priceAdjustment?: number
  groupName?: string
  /** 1 when absent. */
  quantity?: number
}

/** A product that was chosen for one group of a combo. */
export interface ComboSelection {
  groupName?: string
  productId: string
  productName?: string
  priceAdjustment?: number
  /** The combo has nothing else: it is this product under a name and a price of its own. */
  isWhole?: true
}

/** What a line that came back knows of its refund. Each line of one refund holds the same. */
export interface LineRefund {
  id: string
  /** How much of it goes back to where the refunded sale was paid from, before anybody gets cash. */
  credits: { account: number; wallet: number; voucher: number; paid_online?: number }
  /** For what goes back on a voucher. */
  voucherCode: string | null
}

/**
 * One line of the sale being built; all prices with VAT. Carts are stored (autosaved, held, in open orders) and
 * read again by later versions, so fields are only ever added, and a stored line passes `normaliseCartLine`.
 */
export interface CartLine {
  /** The line's own name on this screen, whatever its place in the cart. */
  key: string
  /** Of a combo the combo's id; of a quoted line without a product "quote-" and the id of the quote's line. */
  productId: string
  variantId?: string
  variantName?: string
  /** What one item of the variant costs more than the product. */
  variantAdjustment?: number
  unitId?: string
  unitName?: string
  name: string
  /** What one unit of the line costs, with its modifiers and combo choices; negative where goods come back. */
  price: number
  /** The price before a price level. */
  basePrice: number
  /** A quoted price: no price level changes it. */
  fixedPrice?: boolean
  /** As the product has it. Without one the line counts as standard-rated. */
  vatType?: string | null
  quantity: number
  /** Where the quantity is typed: what the price is for. Absent on goods that are counted, and on packs. */
  typedUnit?: TypedUnit
  barcode?: string
  category?: string
  imageUrl?: string
  kitchenStationId?: string | null
  /** As much of the quantity as the kitchen has been told of. */
  sentQuantity?: number
  /** When it is served; 1 when absent. */
  course?: number
  /** What the modifier dialog offers, kept so that it opens without looking it up. */
  modifierGroups?: unknown[]
  removableIngredients?: string[]
  modifiers?: CartLineModifier[]
  removedIngredients?: string[]
  specialNote?: string
  comboId?: string
  comboSelections?: ComboSelection[]
  /** Single items in one unit of the line, when it is a pack; of weighed goods it may be a part of one. */
  stockMultiplier?: number
  trackingMode?: string | null
  /** The serialised units that leave the shop with this line, and what the receipt calls them. */
  selectedUnitIds?: string[]
  selectedUnitLabels?: string[]
  /** "woocommerce" keeps a line as the online shop sent it until someone unlocks it. */
  sourceLock?: string
  wooOrderId?: string
  /** What the web shop has been paid for the line, whatever becomes of it here. */
  paidOnline?: number
  quoteId?: string
  /** The held order that it was taken back from. Another till may have it too, and bill it. */
  heldOrderId?: string
  /** The kiosk's, with which its guest comes back if the order was put aside. */
  voucherCode?: string
  /** "<original order number> → <refund number>" on goods that come back. */
  refundRef?: string
  refundReason?: string
  /** What came back, by the name under which it was sold: reports add it up by that. */
  refundedName?: string
  /** Missing in carts of an earlier release. */
  refund?: LineRefund
}

/** A line as the product grid, a scan, a dialog or a loaded document hands it to the cart. */
export type NewCartLine = Omit<CartLine, 'key' | 'basePrice' | 'quantity'> &
  Partial<Pick<CartLine, 'basePrice' | 'quantity'>>

/** Its refund stands on the backend, so the line can't be changed or taken out: the customer would get less than he is due. */
export const isRefundLine = (line: Pick<CartLine, 'refundRef'>) => Boolean(line.refundRef)

export const packSize = (line: Pick<CartLine, 'stockMultiplier'>) =>
  line.stockMultiplier && line.stockMultiplier > 0 ? line.stockMultiplier : 1

/** For a scanned pack, whose name is that of the single item; a unit chosen in the picker stands in the name. */
export const packNote = (line: Pick<CartLine, 'stockMultiplier' | 'unitName'>) =>
  line.unitName || packSize(line) === 1 ? undefined : `Pack of ${packSize(line)}`

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/** A quoted text has an id of its own making, which the backend's tables refuse. */
export const productIdOf = (id: string | null | undefined) => (id && UUID.test(id) ? id : null)

/** A combo is no product either. */
export const productOf = (line: Pick<CartLine, 'productId' | 'comboId'>) =>
  line.comboId ? null : productIdOf(line.productId)

type StoredRecord = Record<string, unknown>

const asRecord = (value: unknown): StoredRecord =>
  value && typeof value === 'object' ? (value as StoredRecord) : {}

/** The first that is there; an empty text counts as nothing. */
function firstText(...values: unknown[]): string | undefined {
  for (const value of values) {
    if ((typeof value === 'string' || typeof value === 'number') && value !== '') return String(value)
  }
  return undefined
}

function firstNumber(...values: unknown[]): number | undefined {
  for (const value of values) {
    if (value === null || value === undefined || value === '') continue
    const number = Number(value)
    if (Number.isFinite(number)) return number
  }
  return undefined
}

/** Reads a line back from wherever it was stored, also under the names that the backend's tables use. */
export function normaliseCartLine(stored: unknown): CartLine {
  const raw = asRecord(stored)
  const product = asRecord(raw.products)
  const price = firstNumber(raw.price, raw.unit_price) ?? 0
  const selections = raw.comboSelections
  return {
    ...raw,
    key: firstText(raw.key) ?? newId(),
    productId: firstText(raw.productId, raw.product_id, raw.id) ?? '',
    variantId: firstText(raw.variantId, raw.variant_id),
    name: firstText(raw.name, raw.product_name, product.name) ?? 'Item',
    price,
    basePrice: firstNumber(raw.basePrice) ?? price,
    quantity: firstNumber(raw.quantity) ?? 1,
    barcode: firstText(raw.barcode, product.barcode),
    category: firstText(raw.category, product.category),
    imageUrl: firstText(raw.imageUrl, raw.image_url, product.image_url),
    kitchenStationId:
      firstText(raw.kitchenStationId, raw.kitchen_station_id, product.kitchen_station_id) ?? null,
    vatType: firstText(raw.vatType, product.vat_type),
    ...(Array.isArray(selections) && {
      comboSelections: selections.map((selection) => ({
        ...asRecord(selection),
        productId: firstText(asRecord(selection).productId, asRecord(selection).product_id) ?? '',
      })),
    }),
  }
}

/** A line without a product can't be sold, so it is dropped. */
export function normaliseCartLines(stored: unknown): CartLine[] {
  return Array.isArray(stored) ? stored.map(normaliseCartLine).filter((line) => line.productId) : []
}
