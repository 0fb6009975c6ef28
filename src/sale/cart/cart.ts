import { randomText } from '@/shared/ids'
import { type CartLine, isRefundLine, type NewCartLine, packSize } from './cartLine'
import { type ActivePriceLevel, priceUnder } from './priceLevel'
import { discountKept, type SaleAdjustments } from './totals'
import { addQuantities } from './typedQuantity'

/** The sale being built, until it is paid, held or cleared. */
export interface CartState extends SaleAdjustments {
  lines: CartLine[]
  /** Why the cashier gave the discount. */
  discountReason: string | null
  /**
   * The id under which this very cart is brought to payment. It stays until the cart changes: paid again after a
   * failure, a charge and a sale that did arrive are recognised by it. All ids of one cart end alike.
   */
  clientSaleId: string | null
  /**
   * Has been charged for this cart, or has not answered; "bill" once one of several people has paid his part. What was
   * charged is then all that can be sold under it.
   */
  chargedTender: ChargedTender | 'bill' | null
  /** Has paid for a part of it. */
  voucher: AppliedVoucher | null
}

/** Their money moves before there is a sale. */
export type ChargedTender = 'account' | 'wallet' | 'voucher'

/** Money that was taken off a refund voucher, or may have been. */
export interface AppliedVoucher {
  /** Made before the first attempt: asked again under it, the voucher pays once. */
  redemptionId: string
  voucherId: string
  code: string
  amount: number
  /** On the voucher, once that is taken off it. */
  left: number
  /** Until it is, the voucher may have paid or not. */
  isAnswered: boolean
  /** What was left over went on to a new voucher, whose slip is the customer's money. */
  remainder: { code: string; amount: number; expiresAt: string | null } | null
}

/** What the cashier is told of a charge, under one id: the latest is what counts, and it goes with the sale. */
export const CHARGE_MESSAGE = 'charge'

export const EMPTY_CART: CartState = {
  lines: [],
  tipAmount: 0,
  loyaltyDiscount: 0,
  discountAmount: 0,
  discountReason: null,
  clientSaleId: null,
  chargedTender: null,
  voucher: null,
}

/** Another id for a cart that has changed, or the first one of a new cart. */
export function newClientSaleId(before: string | null = null): string {
  const [, time, cart] = before?.split('_') ?? []
  // Two changes may fall into one moment, and a clock may be set back.
  return `pos_${Math.max(Date.now(), (Number(time) || 0) + 1)}_${cart ?? randomText(8)}`
}

/** Whether the ids are those of one cart, paid after more was rung up or less. */
export const isOfSameCart = (one: string, other: string): boolean =>
  one.startsWith('pos_') && other.startsWith('pos_') && one.split('_')[2] === other.split('_')[2]

type SaleContents = Pick<CartState, 'lines' | 'discountReason' | keyof SaleAdjustments>

/** The cart with other contents, which makes it another sale; itself when it is charged or nothing changes. */
export function changeCart(state: CartState, changes: Partial<SaleContents>): CartState {
  const isSame = Object.entries(changes).every(([field, value]) => state[field as keyof CartState] === value)
  if (isSame || state.chargedTender) return state
  const discountAmount = discountKept(state.discountAmount, state.lines, changes.lines ?? state.lines)
  return { ...state, discountAmount, ...changes, clientSaleId: newClientSaleId(state.clientSaleId) }
}

/** What the kitchen and the customer tell apart; two lines that differ in it are two dishes. */
function sameDish(one: Omit<CartLine, 'key' | 'basePrice'>, other: Omit<CartLine, 'key' | 'basePrice'>) {
  const texts = (list?: string[]) => JSON.stringify([...(list ?? [])].sort())
  const picks = (line: typeof one) =>
    texts(line.comboSelections?.map(({ groupName, productId }) => `${groupName ?? ''}\n${productId}`))
  return (
    !one.modifiers?.length &&
    !other.modifiers?.length &&
    (one.specialNote ?? '') === (other.specialNote ?? '') &&
    texts(one.removedIngredients) === texts(other.removedIngredients) &&
    picks(one) === picks(other)
  )
}

function merges(present: CartLine, added: CartLine): boolean {
  return (
    present.productId === added.productId &&
    (present.variantId ?? '') === (added.variantId ?? '') &&
    (present.unitId ?? '') === (added.unitId ?? '') &&
    (present.barcode ?? '') === (added.barcode ?? '') &&
    packSize(present) === packSize(added) &&
    !isRefundLine(present) &&
    !isRefundLine(added) &&
    // What a web shop sent stays as it was paid there, line by line.
    !present.wooOrderId &&
    !added.wooOrderId &&
    Boolean(present.fixedPrice) === Boolean(added.fixedPrice) &&
    // Between two presses the shop may have changed its price: each item costs what it cost when it was rung up.
    (added.fixedPrice ? present.price === added.price : present.basePrice === added.basePrice) &&
    sameDish(present, added)
  )
}

/** The key is made by the caller, so that the same addition always gives the same cart. */
export function addLine(
  lines: CartLine[],
  line: NewCartLine & { key: string },
  level: ActivePriceLevel | null = null,
): CartLine[] {
  const added: CartLine = {
    ...line,
    quantity: line.quantity || 1,
    basePrice: line.basePrice ?? line.price,
  }
  const at = lines.findIndex((present) => merges(present, added))
  if (at < 0) return [...lines, { ...added, price: priceUnder(level, added) }]
  const present = lines[at]!
  return lines.with(at, { ...present, quantity: addQuantities(present.quantity, added.quantity) })
}

/** 0 takes the line out. */
export function setQuantity(lines: CartLine[], index: number, quantity: number): CartLine[] {
  const line = lines[index]
  if (!line || isRefundLine(line)) return lines
  if (quantity <= 0) return lines.toSpliced(index, 1)
  return quantity === line.quantity ? lines : lines.with(index, { ...line, quantity })
}

export function repriceLines(lines: CartLine[], level: ActivePriceLevel | null): CartLine[] {
  const repriced = lines.map((line) => {
    const price = priceUnder(level, line)
    return price === line.price ? line : { ...line, price }
  })
  return repriced.some((line, at) => line !== lines[at]) ? repriced : lines
}

/**
 * What the kitchen has not been told of yet, each line with only the quantity that is new. Goods that come back
 * are nothing to cook.
 */
export function unsentLines(lines: readonly CartLine[]): CartLine[] {
  return lines.flatMap((line) => {
    const quantity = addQuantities(line.quantity, -(line.sentQuantity ?? 0))
    return quantity > 0 && !isRefundLine(line) ? [{ ...line, quantity }] : []
  })
}
