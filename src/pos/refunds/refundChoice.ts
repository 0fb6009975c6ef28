import type { ActionReply } from '@/device/terminalProxy'
import { addQuantities, type TypedUnit, typedUnitOf } from '@/sale/cart/typedQuantity'
import { roundCents } from '@/shared/money'

/*
 * What a cashier takes back of a sale. The backend decides what that is worth and how much is left; the same figures
 * stand here so that he can say them before he asks.
 */

export type RefundableSale = ActionReply<'read_sale'>
export type SaleLine = RefundableSale['lines'][number]
type Unit = RefundableSale['units'][number]

/** How much of each line comes back, by the line's id. */
export type Picks = Readonly<Record<string, number>>

export const REFUND_REASONS = [
  'Wrong item served',
  'Customer complaint',
  'Quality issue',
  'Duplicate order',
  'Customer changed mind',
  'Incorrect price',
  'Out of stock',
] as const

/** What came back in this very sale can't come back again, and a combo's goods come with the combo. */
export const linesToRefund = ({ lines }: Pick<RefundableSale, 'lines'>): SaleLine[] =>
  lines.filter((line) => line.part_of === null && line.subtotal >= 0)

export const leftOf = ({ quantity, returned }: SaleLine): number => addQuantities(quantity, -returned)

/** Set where a part of one can come back. */
export function partsOf({ unit, quantity }: SaleLine): TypedUnit | undefined {
  return typedUnitOf({ sold_unit: unit, allow_decimal_qty: !Number.isInteger(quantity) })
}

/** Each unit ends where the worth of all up to it does, so that together they come to what was paid. */
export const worthOf = ({ paid, quantity, returned, refunded }: SaleLine, picked: number): number =>
  roundCents(roundCents((paid * (returned + picked)) / quantity) - refunded)

/** All that is left of every line. */
export const pickAll = (lines: readonly SaleLine[]): Picks =>
  Object.fromEntries(lines.flatMap((line) => (leftOf(line) > 0 ? [[line.id, leftOf(line)]] : [])))

/** A single line that is left needs no tap. */
export function firstPicks(sale: RefundableSale): Picks {
  const all = pickAll(linesToRefund(sale))
  return Object.keys(all).length === 1 ? all : {}
}

/** Less than nothing takes the line out, more than is left stops there. */
export function pick(picks: Picks, line: SaleLine, quantity: number): Picks {
  const { [line.id]: _, ...others } = picks
  return quantity > 0 ? { ...others, [line.id]: Math.min(quantity, leftOf(line)) } : others
}

/** A sale that has lost its lines comes back whole. */
export const isWithoutLines = ({ lines }: RefundableSale): boolean => lines.length === 0

export function refundAmount(sale: RefundableSale, picks: Picks): number {
  if (isWithoutLines(sale)) {
    const refunded = sale.refunds.reduce((sum, { totalAmount }) => sum + totalAmount, 0)
    return roundCents((sale.sale.total_amount ?? 0) - refunded)
  }
  return roundCents(
    linesToRefund(sale).reduce((sum, line) => sum + (picks[line.id] ? worthOf(line, picks[line.id]!) : 0), 0),
  )
}

export interface ReturnedUnits {
  productId: string
  name: string
  needed: number
  units: Unit[]
}

/** The products of which the cashier has to say which of the numbered units lie before him. */
export function unitsToChoose(sale: RefundableSale, picks: Picks): ReturnedUnits[] {
  return unitsBack(sale, picks).filter(({ needed, units }) => needed < units.length)
}

function unitsBack({ units, ...sale }: RefundableSale, picks: Picks): ReturnedUnits[] {
  const products = new Map<string, ReturnedUnits>()
  for (const line of linesToRefund(sale)) {
    const productId = line.product_id
    const ofProduct = units.filter((unit) => unit.product_id === productId)
    if (!productId || !picks[line.id] || ofProduct.length === 0) continue
    const needed = (products.get(productId)?.needed ?? 0) + picks[line.id]!
    products.set(productId, {
      productId,
      name: line.name,
      units: ofProduct,
      needed: Math.min(needed, ofProduct.length),
    })
  }
  return [...products.values()]
}

/** The units that come back; null while the cashier has to choose some. Where all come back, nobody is asked. */
export function unitsReturned(
  sale: RefundableSale,
  picks: Picks,
  chosen: ReadonlySet<string>,
): string[] | null {
  const back = unitsBack(sale, picks).map(({ needed, units }) => {
    const ids = units.map(({ id }) => id)
    const named = needed === ids.length ? ids : ids.filter((id) => chosen.has(id))
    return named.length === needed ? named : null
  })
  return back.includes(null) ? null : back.flatMap((ids) => ids ?? [])
}
