/*
 * Turns a kiosk order paid by card into sale rows and sends them. `cardSale` settles the client's
 * id, the time and the order number, so it comes first and its result is kept; `recordCardSale`
 * can then send that same result again until an answer arrives. The kitchen's ticket goes out
 * after the answer.
 */
import { backendNow } from '@/device/backendClock'
import { broadcastKdsTicket } from '@/device/kitchen/kdsRelay'
import type { Cart } from '@/sale/cart/useCart'
import { kitchenTicket } from '@/sale/kitchenTicket'
import { buildSaleRows } from '@/sale/saleRows'
import type { SaleSnapshot, SaleTerminal } from '@/sale/saleSnapshot'
import { tenderOf } from '@/sale/tender'
import { syncSaleViaProxy } from '@/terminal/proxy/tillRequests'
import { calledName, type KioskGuest } from './kioskOrder'

/** Tills number their sales otherwise. */
const kioskOrderNumber = (now: Date) => `K-${String(now.getTime()).slice(-8)}`

interface CardOrder {
  session: SaleTerminal
  guest: KioskGuest
  cart: Pick<Cart, 'cart' | 'totals' | 'startPayment'>
  isSandbox: boolean
}

/** Made once for an order: sent again after a lost answer, it is one sale. */
export function cardSale({ session, guest, cart, isSandbox }: CardOrder) {
  const { totals, cart: lines } = cart
  const { member } = guest
  // Sales spell it with a hyphen, unlike the guest's own order type.
  const orderType = guest.orderType === 'dinein' ? 'dine-in' : 'takeaway'
  const snapshot: SaleSnapshot = {
    clientSaleId: cart.startPayment(),
    cart: lines,
    totals,
    discountReason: null,
    selectedTable: null,
    orderType,
    selectedPatron: member && { id: member.id, name: member.firstName },
    patronAccount: null,
    priceLevel: null,
    activeWaiter: null,
    loyaltySettings: null,
    session,
  }
  // One reading serves the number and `created_at`. A time of 1700000012345 ms gives K-00012345;
  // such numbers come round again after 100,000,000 ms, nearly 28 hours.
  const soldAt = backendNow()
  const rows = buildSaleRows({
    snapshot,
    tender: tenderOf(totals, { paymentMethod: 'card' }),
    userId: null,
    orderNumber: kioskOrderNumber(soldAt),
    isSandbox,
  })
  return {
    ...rows,
    sale: { ...rows.sale, customer_name: calledName(guest), created_at: soldAt.toISOString() },
  }
}

/** Writes the sale whole or not at all, and gives the number by which the guest is called. */
export async function recordCardSale(sale: ReturnType<typeof cardSale>, cart: Cart['cart']): Promise<string> {
  const { branch_id: branchId, order_type: orderType } = sale.sale
  const reply = await syncSaleViaProxy(branchId, sale)
  // The reply's number goes before the kiosk's own. Ticket and guest get the same one.
  const orderNumber = reply.order_number ?? sale.sale.order_number!
  broadcastKdsTicket(
    kitchenTicket(
      { branchId, saleId: reply.saleId, orderNumber, orderType: orderType!, sentAt: backendNow() },
      cart,
    ),
  )
  return orderNumber
}
