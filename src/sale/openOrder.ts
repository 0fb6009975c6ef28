import type { Row } from '@/core/writes'
import { newId } from '@/shared/ids'
import { type CartLine, normaliseCartLines } from './cart/cartLine'
import { kitchenText } from './kitchenTicket'

/*
 * An open order belongs to the branch: several tills add to it, take from it and pay it. So a till remembers what it has
 * read, and says by how much it has changed each line since. The backend joins what all of them say.
 */

/** A line as the backend keeps it, with what the kitchen's screens say of it. */
export type OrderLine = CartLine & { kitchenNote?: string | null }

/** An unpaid order as the backend has it. */
export interface StoredOrder {
  sale: Row<'sales'>
  /** Null without a member, and for a debtor of the books. */
  patron: Row<'patrons'> | null
  /** Who has ordered it by the members' app. A backend of the release before this doesn't tell. */
  member?: Row<'patrons'> | null
  /** It came from the app or the web shop, and from which of them. A till never voids or deletes such an order. */
  isExternal: boolean
  source: string | null
  lines: CartLine[]
}

/** What tills change of an order besides its lines. */
export type OrderHeader = Partial<
  Pick<
    Row<'sales'>,
    'order_type' | 'guest_count' | 'patron_id' | 'customer_name' | 'discount_amount' | 'discount_reason'
  >
>

/** The stored order that the cart on the screen belongs to, as this till has read it. */
export interface OpenOrder {
  /** Null until the till has heard that the backend has it. */
  id: string | null
  orderNumber: string | null
  tableNumber: string | null
  /** As they were read, and so the header. */
  lines: CartLine[]
  header: OrderHeader
  /** Under which all is saved that was changed since. Raised above 0 it has been sent, and nobody has answered yet. */
  request: { id: string; revision: number }
}

/** Where the order stays, whatever becomes of the cart. Null while the backend isn't known to have it. */
export const keptUnder = (order: OpenOrder | null): string | null =>
  order?.id ? (order.tableNumber ? `Table ${order.tableNumber}` : 'Open Tabs') : null

export interface LineChange {
  key: string
  by: number
  told?: number
  line: OrderLine | null
}

/** What the backend needs of an open order to tell what was paid from what came in since it was read. */
export interface PaidOrder {
  /** The id under which the till would have saved its changes. One that is still on its way then comes too late. */
  request: string
  lines: { key: string; read: number; billed: number }[]
}

/** For a cart that the backend knows nothing of. */
export const newOrder = (): OpenOrder => ({
  id: null,
  orderNumber: null,
  tableNumber: null,
  lines: [],
  header: {},
  request: { id: newId(), revision: 0 },
})

export function orderAsRead({ sale, lines }: StoredOrder): OpenOrder {
  const { order_type, guest_count, patron_id, customer_name, discount_amount, discount_reason } = sale
  return {
    id: sale.id,
    orderNumber: sale.order_number,
    tableNumber: sale.table_number,
    lines: normaliseCartLines(lines),
    header: { order_type, guest_count, patron_id, customer_name, discount_amount, discount_reason },
    request: { id: newId(), revision: 0 },
  }
}

/** The guest of an order from outside may be no member: the screen then has nobody to show for him. */
export const customerName = (
  patron: { name: string | null } | null,
  openOrder: OpenOrder | null | undefined,
): string | null => {
  const { patron_id, customer_name } = openOrder?.header ?? {}
  return patron ? patron.name : (!patron_id && customer_name) || null
}

/** Sums of binary fractions would show 0.30000000000000004 kg. */
const difference = (now = 0, before = 0) => Number((now - before).toFixed(6))

const byKey = (lines: readonly CartLine[]) => new Map(lines.map((line) => [line.key, line]))

const contents = ({ quantity: _, sentQuantity: __, ...line }: CartLine) => JSON.stringify(line)

/** What the dialogs offer is looked up again where the order is opened. */
function orderLine({ modifierGroups: _, ...line }: CartLine): OrderLine {
  return { ...line, kitchenNote: kitchenText(line) }
}

/**
 * All that was done to the order since it was read. Nobody knows whether a request without an answer has landed, so the
 * next one names every line.
 */
export function changesSinceRead(cart: readonly CartLine[], { lines, request }: OpenOrder): LineChange[] {
  const read = byKey(lines)
  const present = byKey(cart)
  const changed = cart.flatMap((line) => {
    const before = read.get(line.key)
    const by = difference(line.quantity, before?.quantity)
    const told = Math.max(0, difference(line.sentQuantity, before?.sentQuantity))
    const isSame = before && by === 0 && told === 0 && contents(before) === contents(line)
    return isSame && request.revision === 0 ? [] : [{ key: line.key, by, told, line: orderLine(line) }]
  })
  const gone = lines.filter(({ key }) => !present.has(key))
  return [...changed, ...gone.map(({ key, quantity }) => ({ key, by: -quantity, line: null }))]
}

/** The order as it stands now, with what was done to the cart since `known`, which the backend knows of. */
export function joinCart(
  cart: readonly CartLine[],
  known: readonly CartLine[],
  stored: readonly CartLine[],
): CartLine[] {
  const [before, present, there] = [byKey(known), byKey(cart), byKey(stored)]
  const joined = stored.flatMap((line) => {
    const [was, is] = [before.get(line.key), present.get(line.key)]
    if (!was && !is) return [line]
    const quantity = difference(line.quantity + (is?.quantity ?? 0), was?.quantity)
    const isChanged = is && was && contents(is) !== contents(was)
    return quantity > 0
      ? [
          {
            ...(isChanged ? is : line),
            quantity,
            sentQuantity: difference((line.sentQuantity ?? 0) + (is?.sentQuantity ?? 0), was?.sentQuantity),
          },
        ]
      : []
  })
  // Taken off on another till, a line comes back only as far as more of it was rung up here.
  const own = cart.flatMap((line) => {
    const was = before.get(line.key)
    const quantity = difference(line.quantity, was?.quantity)
    return there.has(line.key) || quantity <= 0
      ? []
      : [{ ...line, quantity, sentQuantity: Math.max(0, difference(line.sentQuantity, was?.sentQuantity)) }]
  })
  return [...joined, ...own]
}

export function paidOrder(cart: readonly CartLine[], { lines, request }: OpenOrder): PaidOrder {
  const [read, present] = [byKey(lines), byKey(cart)]
  return {
    request: request.id,
    lines: [...new Set([...read.keys(), ...present.keys()])].map((key) => ({
      key,
      read: read.get(key)?.quantity ?? 0,
      billed: present.get(key)?.quantity ?? 0,
    })),
  }
}
