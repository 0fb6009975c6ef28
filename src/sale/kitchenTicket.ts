import { type CartLine, type CartLineModifier, isRefundLine, productOf } from './cart/cartLine'

export interface KitchenTicketItem {
  id: string
  productId: string
  productName: string
  quantity: number
  status: 'pending'
  notes?: string
  /** Null shows the line on every station. */
  kitchenStationId: string | null
  modifiers?: { name: string; quantity?: number }[]
  removedIngredients?: string[]
  specialNote?: string
}

/**
 * Tells the kitchen's screens on this device what to make, before the backend knows of the sale. A screen that
 * gets the same ticket again knows it by `saleId` and `sentAt`.
 */
export interface KitchenTicket {
  type: 'new_order'
  branchId: string
  saleId: string
  orderNumber: string
  tableNumber?: string
  orderType: string
  waiterName?: string
  items: KitchenTicketItem[]
  sentAt: string
  /** These three only on the ticket of a queued sale. */
  client_ticket_id?: string
  client_sale_id?: string
  status?: 'queued'
}

/** What was chosen for a combo is as much a part of the dish as a modifier. */
function kitchenModifiers(line: CartLine): Pick<CartLineModifier, 'name' | 'quantity'>[] {
  const picks = (line.comboSelections ?? []).flatMap(({ productName }) =>
    productName ? [{ name: productName }] : [],
  )
  return [...picks, ...(line.modifiers ?? []).map(({ name, quantity }) => ({ name, quantity }))]
}

/** How a line is to be made, one text line for each wish; null for a dish as it comes. */
export function kitchenNote(line: CartLine): string | null {
  const wishes = [
    ...kitchenModifiers(line).map(
      ({ name, quantity = 1 }) => `+ ${quantity > 1 ? `${quantity}x ` : ''}${name}`,
    ),
    ...(line.removedIngredients ?? []).map((ingredient) => `NO ${ingredient}`),
    ...(line.specialNote ? [line.specialNote] : []),
  ]
  return wishes.length > 0 ? wishes.join('\n') : null
}

/** What the kitchen's screens say of a line. They name it by its product, which not every line has. */
export const kitchenText = (line: CartLine): string | null =>
  [productOf(line) ? null : line.name, kitchenNote(line)].filter(Boolean).join('\n') || null

export interface KitchenOrder {
  branchId: string | null
  saleId: string
  /** Without one the kitchen calls the order by the beginning of its id. */
  orderNumber?: string | null
  tableNumber?: string | null
  orderType: string
  waiterName?: string | null
  sentAt: Date
}

export function kitchenTicket(order: KitchenOrder, lines: readonly CartLine[]): KitchenTicket {
  return {
    type: 'new_order',
    branchId: order.branchId ?? '',
    saleId: order.saleId,
    orderNumber: order.orderNumber || `#${order.saleId.slice(0, 8).toUpperCase()}`,
    tableNumber: order.tableNumber ?? undefined,
    orderType: order.orderType,
    waiterName: order.waiterName ?? undefined,
    sentAt: order.sentAt.toISOString(),
    items: lines
      .filter((line) => !isRefundLine(line))
      .map((line, position) => {
        const modifiers = kitchenModifiers(line)
        return {
          id: `${order.saleId}-${position}`,
          productId: line.productId,
          productName: line.name,
          quantity: line.quantity,
          kitchenStationId: line.kitchenStationId ?? null,
          status: 'pending',
          modifiers: modifiers.length > 0 ? modifiers : undefined,
          removedIngredients: line.removedIngredients,
          specialNote: line.specialNote || undefined,
        }
      }),
  }
}
