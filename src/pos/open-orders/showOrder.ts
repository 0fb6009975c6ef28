import { type CartLine, isRefundLine } from '@/sale/cart/cartLine'
import type { OpenOrder, OrderHeader } from '@/sale/openOrder'
import type { SelectedPatron, SelectedTable } from '@/sale/saleSnapshot'
import { selectPatronWithPriceLevel } from '../patrons/selectPatron'
import type { SaleSlice, Till } from '../till/till'

interface OrderToShow {
  lines: CartLine[]
  openOrder: OpenOrder
  table: SelectedTable | null
  /** What was changed of the order's own since it was read. */
  header?: OrderHeader
  patron?: SelectedPatron | null
}

/**
 * Rung up for guests whose table has yet to be chosen, as "Send" asks. It goes along to that table; put aside, it would be
 * looked for there in vain.
 */
export function waitsForTable(till: Till): boolean {
  const { orderType, selectedTable, openOrder, selectedPatron } = till.read().sale
  const { lines, discountAmount, chargedTender } = till.cart.readCart()
  const isPlain = !selectedPatron && !discountAmount && !chargedTender
  const isOrdered = lines.length > 0 && !lines.some((line) => isRefundLine(line) || line.wooOrderId)
  return orderType === 'dine-in' && !selectedTable && !openOrder && isPlain && isOrdered
}

/** Puts an order on the screen. What stood there has been put aside, or waits for the order's table. */
export function showOrder(
  till: Till,
  { lines, openOrder, table, header: changed, patron }: OrderToShow,
): void {
  const header = { ...openOrder.header, ...changed }
  const { patron_id: patronId, customer_name: name = null } = header
  const added = table && waitsForTable(till) ? till.cart.readCart().lines : []
  // What goes along is still the same cart, which a power cut may bring back.
  if (added.length === 0) till.cart.clearCart()
  // Before its goods: they keep the prices at which they were ordered.
  till.change('sale', {
    openOrder,
    selectedTable: table,
    orderType: (header.order_type as SaleSlice['orderType'] | undefined) ?? (table ? 'dine-in' : 'takeaway'),
    selectedPatron: patron ?? (patronId ? { id: patronId, name } : null),
    patronAccount: null,
    priceLevel: null,
  })
  till.cart.setCart([...lines, ...added])
  if (header.discount_amount) {
    till.cart.setDiscountAmount(header.discount_amount, header.discount_reason ?? undefined)
  }
  if (patron) void selectPatronWithPriceLevel(till, patron)
}
