import { type CartLine, isRefundLine, packSize } from './cartLine'
import { addQuantities } from './typedQuantity'

/**
 * Takes one unit off the product's last line when the cart holds more than the branch has. Of weighed goods it takes as
 * much as has just been added: a part of what lies on the scale would go unpaid.
 */
export function withinStock(
  lines: CartLine[],
  productId: string,
  available: number,
  justAdded?: number,
): CartLine[] {
  const takesStock = (line: CartLine) => line.productId === productId && !isRefundLine(line)
  const inCart = addQuantities(...lines.filter(takesStock).map((line) => line.quantity * packSize(line)))
  const at = lines.findLastIndex(takesStock)
  const last = lines[at]
  if (!last || inCart <= available) return lines
  const quantity = addQuantities(last.quantity, -((last.typedUnit && justAdded) || 1))
  return quantity > 0 ? lines.with(at, { ...last, quantity }) : lines.toSpliced(at, 1)
}
