import { answerInTime, isLineHanging } from '@/core/connectivity/patience'
import type { LocalHeldOrder } from '@/device/queue/queueRecords'
import { repriceLines } from '@/sale/cart/cart'
import type { CartLine } from '@/sale/cart/cartLine'
import { addQuantities } from '@/sale/cart/typedQuantity'
import { newOrder, type OpenOrder, type OrderHeader } from '@/sale/openOrder'
import type { SelectedTable } from '@/sale/saleSnapshot'
import { clockTime } from '@/shared/clockTime'
import { failureText } from '@/shared/failures/failures'
import {
  newLocalHeldOrder,
  sendHeldOrder,
  storeHeldOrder,
  uploadHeldOrder,
} from '@/terminal/queue/heldOrders'
import { notify } from '@/ui/layers/toast'
import { sendWaitingSoon } from '../../completion/sendWaiting'
import { refreshHeldOrders } from '../../held/heldOrders'
import { orderOnScreen, storeOrder } from '../../open-orders/storeOrder'
import { NOBODY, type Till } from '../till'
import { noteGoneCart } from './goneCarts'

export interface CartToHold {
  /** What the list of held orders calls it. */
  label: string | null
  lines: CartLine[]
  orderType: string
  tableId?: string | null
  terminalId?: string | null
  /** For one that may be held already: it then stays the only one. */
  id?: string
  /** Of the cart that it was: a power cut may bring that back. */
  clientSaleId?: string | null
  /** Set for lines of a stored order. They are saved to it: a held copy would be billed a second time. */
  openOrder?: OpenOrder | null
  /** What else was changed of that order. */
  header?: OrderHeader
  table?: SelectedTable | null
}

/** Where a held order stands when nobody wants to wait any longer. */
type Arrival = () => Promise<'branch' | 'device'>

/**
 * Puts a cart into the held orders. It then stands on the device, and is on its way to the branch for every till to take
 * back: nobody has to wait for that. Throws when it stands nowhere.
 */
export async function holdCart(till: Till, order: CartToHold): Promise<Arrival> {
  const { session, userId } = till.read().place
  if (!session?.branch_id) throw new Error('This terminal has no branch')
  if (order.openOrder) {
    const { lines, openOrder, label, header = {}, table = null, clientSaleId } = order
    const stored = { lines, openOrder, header, table, clientSaleId }
    const place = await storeOrder(till, stored, { label, keepOnDevice: true })
    return async () => place
  }
  const held = newLocalHeldOrder({
    server_id: order.id,
    branch_id: session.branch_id,
    terminal_id: order.terminalId || session.terminal_id || null,
    customer_name: order.label ?? voucherLabel(order.lines),
    order_type: order.orderType,
    table_id: order.tableId ?? null,
    cart_data: order.lines,
    held_by: userId ?? till.read().staff.activeWaiter?.id ?? session.user_id ?? null,
    client_sale_id: order.clientSaleId,
  })
  try {
    await storeHeldOrder(held)
  } catch (error) {
    console.error('[POS] Held order not kept on this device:', error)
    if (!navigator.onLine) throw error
    await answerInTime(sendHeldOrder(held))
    refreshHeldOrders()
    return async () => 'branch'
  }
  await noteGoneCart(order.clientSaleId)
  refreshHeldOrders()
  const arrival = sendToBranch(held)
  underWay.add(arrival)
  void arrival.finally(() => underWay.delete(arrival))
  return () => arrival
}

function voucherLabel(lines: readonly CartLine[]): string | null {
  const code = lines.find(({ voucherCode }) => voucherCode)?.voucherCode
  return code ? `Kiosk voucher ${code}` : null
}

const underWay = new Set<Promise<unknown>>()

/** Before the page goes: the other tills would else find the order only when this one is started again. */
export const heldOrdersSent = async (): Promise<void> => void (await Promise.all(underWay))

/** Never fails: what doesn't arrive now is sent with all else that waits. */
async function sendToBranch(order: LocalHeldOrder): Promise<'branch' | 'device'> {
  if (!navigator.onLine) return 'device'
  const sending = uploadHeldOrder(order)
  void sending.then(refreshHeldOrders, sendWaitingSoon)
  if (isLineHanging()) return 'device'
  return answerInTime(sending).then(
    () => 'branch',
    () => 'device',
  )
}

/** The sale on the screen, as it is put aside. */
export function cartToHold(till: Till, label: string | null): CartToHold {
  const { orderType } = till.read().sale
  const order = orderOnScreen(till)
  return { ...order, label, orderType, tableId: order.table?.id }
}

/** The same under a reason of the till's own. */
export const abandonedCart = (till: Till, reason: string): CartToHold =>
  cartToHold(till, `Abandoned · ${reason} · ${clockTime()}`)

/**
 * Takes the goods off the screen, and their patron with them: the next customer would get his prices, and buy on his
 * account. Table, order type and waiter stay, so what is rung up next belongs to the table's order.
 */
export function emptyCart(till: Till): void {
  const { selectedTable } = till.read().sale
  void noteGoneCart(till.cart.readCart().clientSaleId)
  till.cart.clearCart()
  till.change('sale', { ...NOBODY, openOrder: selectedTable?.id ? newOrder() : null, split: null })
}

/** The same for a waiter who is done with the table. */
export function leaveTable(till: Till): void {
  emptyCart(till)
  till.change('sale', { selectedTable: null, openOrder: null })
}

/** Goods stand on the screen, or all of them were taken off an order that the backend has, or may have. */
export function isCartInUse(till: Till): boolean {
  const { openOrder } = till.read().sale
  const isStored = openOrder !== null && (openOrder.lines.length > 0 || openOrder.request.revision > 0)
  return isStored || till.cart.readCart().lines.length > 0
}

/** What was rung up while the rest was on its way. */
export function addedSince(till: Till, taken: readonly CartLine[]): CartLine[] {
  const { lines } = till.cart.readCart()
  if (lines === taken) return []
  const quantities = new Map(taken.map(({ key, quantity }) => [key, quantity]))
  return lines.flatMap((line) => {
    const gone = quantities.get(line.key)
    if (!gone) return [line]
    // What was picked, where it came from, and what the kitchen was told of, went with the others.
    const { selectedUnitIds, selectedUnitLabels, heldOrderId, voucherCode, sentQuantity, ...more } = line
    return line.quantity > gone ? [{ ...more, quantity: addQuantities(line.quantity, -gone) }] : []
  })
}

/** Takes what is held now off the screen. */
export function takeOff(till: Till, held: CartLine[]): void {
  const rest = addedSince(till, held)
  emptyCart(till)
  if (rest.length > 0) till.cart.setCart(repriceLines(rest, null))
}

/** Puts the sale on the screen aside and empties the cart. False when it could not: the cart then stays as it is. */
export async function suspendCart(till: Till, reason: string, { silent = false } = {}): Promise<boolean> {
  const { lines } = till.cart.readCart()
  if (!till.read().place.session?.branch_id || !isCartInUse(till) || till.cart.refusesChange()) return false
  const isStored = till.read().sale.openOrder !== null
  try {
    await holdCart(till, abandonedCart(till, reason))
  } catch (error) {
    console.error('Suspend cart failed:', error)
    if (!silent) notify.error(`Could not suspend sale: ${failureText(error)}`)
    return false
  }
  takeOff(till, lines)
  if (!silent) notify.success(isStored ? 'Order saved' : 'Sale suspended — recover from Held Orders')
  return true
}

/** Makes the screen free for another order. False when there is no place for the present one: nothing may change. */
export async function putCartAside(till: Till, reason: string): Promise<boolean> {
  if (!isCartInUse(till)) return true
  if (await suspendCart(till, reason, { silent: true })) return till.cart.readCart().lines.length === 0
  notify.error('The present sale could not be put aside. Pay or clear it first.')
  return false
}
