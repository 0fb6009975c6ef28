import type { CartLine } from '../cart/cartLine'
import { selectPatronWithPriceLevel } from '../patrons/selectPatron'
import type { OpenOrder, OrderHeader } from '../sale/openOrder'
import type { SelectedPatron, SelectedTable } from '../sale/saleSnapshot'
import type { SaleSlice, Till } from '../till/till'

interface OrderToShow {
  lines: CartLine[]
  openOrder: OpenOrder
  table: SelectedTable | null
  /** What was changed of the order's own since it was read. */
  header?: OrderHeader
  patron?: SelectedPatron | null
}

/** Puts an order on the screen. What stood there has been put aside. */
export function showOrder(
  till: Till,
  { lines, openOrder, table, header: changed, patron }: OrderToShow,
): void {
  const header = { ...openOrder.header, ...changed }
  const { patron_id: patronId, customer_name: name = null } = header
  till.cart.clearCart()
  // Before its goods: they keep the prices at which they were ordered.
  till.change('sale', {
    openOrder,
    selectedTable: table,
    orderType: (header.order_type as SaleSlice['orderType'] | undefined) ?? (table ? 'dine-in' : 'takeaway'),
    selectedPatron: patron ?? (patronId ? { id: patronId, name } : null),
    patronAccount: null,
    priceLevel: null,
  })
  till.cart.setCart(lines)
  if (header.discount_amount) {
    till.cart.setDiscountAmount(header.discount_amount, header.discount_reason ?? undefined)
  }
  if (patron) void selectPatronWithPriceLevel(till, patron)
}
