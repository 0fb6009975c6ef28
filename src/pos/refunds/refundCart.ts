import type { FunctionReply } from '@/core/serverFunctions'
import type { NewCartLine } from '@/sale/cart/cartLine'
import type { Till } from '../till/till'

/** As the backend has written it down. */
export type Refund = Pick<
  FunctionReply<'process-pos-refund'>,
  'refundId' | 'refundNumber' | 'orderNumber' | 'reason' | 'credits' | 'voucher' | 'lines'
>

/** What came back, below zero: the customer spends it on other goods, or gets it when the cart is paid. */
export const refundLines = ({ orderNumber, refundNumber, reason, ...refund }: Refund): NewCartLine[] =>
  refund.lines.map(({ id, productId, comboId, name, quantity, amount, vatType, barcode }) => ({
    productId: productId ?? comboId ?? `refund-${id}`,
    comboId: comboId ?? undefined,
    // So it is called on the screen, before the customer and on the receipt.
    name: `REFUND: ${name}`,
    refundedName: name,
    // With all its decimals: three for R20.00 must not come to R20.01.
    price: -amount / quantity,
    quantity,
    vatType,
    barcode: barcode ?? undefined,
    refundRef: `${orderNumber ?? '—'} → ${refundNumber}`,
    refundReason: reason,
    refund: {
      id: refund.refundId,
      credits: refund.credits,
      voucherCode: refund.voucher?.code ?? null,
    },
  }))

/** False when the cart takes nothing now, or holds this refund already. The refund then waits on its sale. */
export function takeIntoCart(till: Till, refund: Refund): boolean {
  if (till.cart.readCart().lines.some((line) => line.refund?.id === refund.refundId)) return false
  if (till.cart.refusesChange()) return false
  for (const line of refundLines(refund)) till.cart.addToCart(line)
  return true
}
