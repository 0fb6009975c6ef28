import { answerInTime } from '@/core/connectivity/patience'
import { isWithoutLine } from '@/device/queue/uploadErrors'
import { type ActionFields, type ActionReply, askAtTill } from '@/device/terminalProxy'
import type { CartLine } from '@/sale/cart/cartLine'
import { changesSinceRead, customerName, newOrder, type OpenOrder, type OrderHeader } from '@/sale/openOrder'
import type { SelectedTable } from '@/sale/saleSnapshot'
import { holdOrderLocal } from '@/terminal/queue/heldOrders'
import { sendWaitingSoon } from '../completion/sendWaiting'
import { printLate } from '../kitchen/lateSlips'
import { noteGoneCart } from '../till/selling/goneCarts'
import type { Till } from '../till/till'

/** What is brought to the backend: the cart on the screen, or one that a power cut has left. */
export interface OrderToStore {
  lines: CartLine[]
  openOrder: OpenOrder | null
  header: OrderHeader
  table: SelectedTable | null
  clientSaleId?: string | null
}

export type SaveRequest = ActionFields<'save_order'>
export type SavedOrder = ActionReply<'save_order'>

/** The waiter waits, with guests before him. */
const ANSWER_LIMIT_MS = 8000

export function orderOnScreen(till: Till): OrderToStore {
  const { orderType, selectedPatron, selectedTable, openOrder } = till.read().sale
  const { lines, discountAmount, discountReason, clientSaleId } = till.cart.readCart()
  return {
    lines,
    openOrder,
    table: selectedTable,
    clientSaleId,
    header: {
      order_type: orderType,
      patron_id: selectedPatron?.id.startsWith('local-') ? null : (selectedPatron?.id ?? null),
      customer_name: customerName(selectedPatron, openOrder),
      discount_amount: discountAmount,
      discount_reason: discountReason,
      ...(selectedTable?.guest_count && { guest_count: selectedTable.guest_count }),
    },
  }
}

/** Only what was changed here: another till may have changed the rest. */
function changedHeader(till: Till, { header, table }: OrderToStore, read: OpenOrder): SaveRequest['header'] {
  const { place, staff } = till.read()
  const changed = Object.entries(header).filter(
    ([column, value]) => value !== read.header[column as keyof OrderHeader],
  )
  return {
    ...(Object.fromEntries(changed) as SaveRequest['header']),
    user_id: place.userId ?? staff.activeWaiter?.id ?? place.session?.user_id ?? null,
    waiter_id: staff.activeWaiter?.id ?? null,
    // A known order stands where the backend has it.
    ...(!read.id && table && { table_id: table.id, table_number: table.table_number }),
  }
}

const hasChanges = ({ revision, lines, header, send }: SaveRequest) => {
  const { user_id: _, waiter_id: __, ...changed } = header
  // What an unanswered attempt has brought may have been taken off again.
  return revision > 1 || lines.length > 0 || (send?.length ?? 0) > 0 || Object.keys(changed).length > 0
}

/**
 * The next attempt to save the order. The till remembers that it was made: without an answer nobody knows whether it
 * has landed.
 */
export function nextAttempt(till: Till, order: OrderToStore, send: string[] = []): SaveRequest {
  const read = order.openOrder ?? newOrder()
  const request = { id: read.request.id, revision: read.request.revision + 1 }
  const { sale } = till.read()
  if (sale.openOrder === order.openOrder && (order.openOrder || till.cart.readCart().lines.length > 0)) {
    till.change('sale', { openOrder: { ...read, request } })
  }
  return {
    ...request,
    orderId: read.id,
    header: changedHeader(till, order, read),
    lines: changesSinceRead(order.lines, read),
    send,
  }
}

export async function sendOrder(till: Till, request: SaveRequest): Promise<SavedOrder> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) throw new Error('This terminal has no branch')
  if (!navigator.onLine) throw new Error('No connection to the network')
  const saved = await askAtTill('save_order', branchId, request, { timeoutMs: ANSWER_LIMIT_MS })
  if (!request.send?.length) printLate(saved, till.read().staff.activeWaiter?.full_name)
  return saved
}

/**
 * Saves an order that leaves the screen to its own sale. With `keepOnDevice` it waits here until the backend can be
 * reached, and this till finds it on its table meanwhile. Says where it stands; throws when it stands nowhere.
 */
export async function storeOrder(
  till: Till,
  order: OrderToStore,
  { label, keepOnDevice }: { label: string | null; keepOnDevice: boolean },
): Promise<'branch' | 'device'> {
  const request = nextAttempt(till, order)
  if (!hasChanges(request)) return 'branch'
  try {
    const sending = sendOrder(till, request)
    await (keepOnDevice ? answerInTime(sending) : sending)
    await noteGoneCart(order.clientSaleId)
    return 'branch'
  } catch (error) {
    if (!keepOnDevice) throw error
    if (!isWithoutLine(error)) throw error
    console.warn('[POS] The order waits on this device:', error)
    await keepOrder(till, order, label, request)
    return 'device'
  }
}

/** Leaves an order to the device's queue. */
export async function keepOrder(
  till: Till,
  order: OrderToStore,
  label: string | null,
  request: SaveRequest = nextAttempt(till, order),
): Promise<void> {
  const { session } = till.read().place
  const read = order.openOrder ?? newOrder()
  await holdOrderLocal({
    branch_id: session!.branch_id!,
    terminal_id: session!.terminal_id ?? null,
    customer_name: label,
    order_type: order.header.order_type ?? null,
    table_id: order.table?.id ?? null,
    cart_data: order.lines,
    held_by: request.header.user_id ?? null,
    client_sale_id: order.clientSaleId,
    save: request,
    open_order: { ...read, request: { id: request.id, revision: request.revision } },
  })
  await noteGoneCart(order.clientSaleId)
  sendWaitingSoon()
}
