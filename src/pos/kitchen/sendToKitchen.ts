import { TriangleAlert } from 'lucide-react'
import { unsentLines } from '@/sale/cart/cart'
import { type CartLine, isRefundLine } from '@/sale/cart/cartLine'
import { changesSinceRead } from '@/sale/openOrder'
import { counted } from '@/shared/counted'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import { hasKitchen } from '../completion/printKitchen'
import { keepOrder, orderOnScreen } from '../open-orders/storeOrder'
import { resetBrowsing } from '../till/selling/afterSale'
import { leaveTable } from '../till/selling/holdCart'
import { NEW_SALE, type Till } from '../till/till'
import { auditAtTill } from '../till/tillAudit'
import { allowAtTill } from '../till/tillRights'
import { type Round, tellKitchen } from './tellKitchen'

/** One at a time: a second press would find the goods of the first still on the screen. */
const underWay = new WeakSet<Till>()

/** Whether there is an order for the kitchen. Tells the waiter what it lacks. */
function isReady(till: Till, hasTables: boolean): boolean {
  const { orderType, selectedTable } = till.read().sale
  if (till.cart.readCart().lines.every(isRefundLine)) {
    notify.warning('Add items to the cart before sending to kitchen')
    return false
  }
  if (hasTables && orderType === 'dine-in' && !selectedTable) {
    notify.warning('Select a table first — dine-in orders need a table before sending to the kitchen')
    return false
  }
  return !till.cart.refusesChange()
}

async function alone(till: Till, act: () => Promise<void>): Promise<void> {
  if (underWay.has(till)) return
  underWay.add(till)
  try {
    await act()
  } catch (error) {
    console.error('Send to kitchen error:', error)
    notify.error(`Failed to send to kitchen: ${failureText(error)}`)
  } finally {
    underWay.delete(till)
  }
}

/**
 * The order panel's "Send": brings to the kitchen what is new, and makes the till free for the next waiter. An order
 * that the kitchen has already goes there once more, if somebody allows it.
 */
export async function requestKitchenSend(till: Till, { hasTables }: { hasTables: boolean }): Promise<void> {
  if (!isReady(till, hasTables)) return
  await alone(till, async () => {
    const { lines } = till.cart.readCart()
    const isRepeat = unsentLines(lines).length === 0
    if (isRepeat && !(await isResendAllowed(till))) return
    const round = await tellKitchen(
      till,
      lines.map(({ key }) => key),
      { isRepeat },
    )
    if (round) await leave(till, round, lines)
  })
}

async function isResendAllowed(till: Till): Promise<boolean> {
  const context = 'pos_send_button'
  const extra = {
    item_count: till.cart.readCart().lines.length,
    sale_id: till.read().sale.openOrder?.id ?? null,
  }
  const override = await allowAtTill(till, 'resend_order', {
    title: 'Resend Order to Kitchen?',
    icon: TriangleAlert,
    onAsked: () => notify.warning('Manager PIN required to resend this kitchen order'),
    description:
      'These items have already been sent to the kitchen. A manager PIN is required to reprint the ticket. This will create a duplicate kitchen order — only proceed if the original was lost.',
    onDenied: (reason) =>
      auditAtTill(till, { actionType: 'kitchen_resend_denied', context, extra: { ...extra, reason } }),
  })
  if (!override) return false
  auditAtTill(till, { actionType: 'kitchen_resend', context, override, extra })
  return true
}

function toldText(till: Till, lines: readonly CartLine[]): string {
  const branchId = till.read().place.session?.branch_id
  // A shop without a screen or a printer for it uses the button all the same: the order waits for its guests.
  if (branchId && !hasKitchen(branchId)) return 'Order saved'
  // Another till may have sent it since this one has read it.
  if (lines.length === 0) return 'The kitchen has this order already'
  return `${counted(lines.length, 'item')} sent to kitchen`
}

/** What was rung up while the rest was on its way belongs to the same guests, and keeps the order on the screen. */
async function leave(till: Till, { lines, isOffline }: Round, before: readonly CartLine[]): Promise<void> {
  const what = toldText(till, lines)
  const text = isOffline ? `${what} offline` : what
  if (hasMore(till, isOffline, before)) {
    notify.success(text, { description: 'What was added meanwhile still has to be sent.' })
    return
  }
  if (isOffline && !(await keepHere(till))) return
  leaveTable(till)
  // As after a sale: the next waiter may serve somebody who takes it away.
  till.change('sale', { orderType: NEW_SALE.orderType })
  resetBrowsing(till)
  till.change('staff', { launcherOverlayOpen: true })
  notify.success(isOffline ? text : `${text} — ready for next order`)
}

/** False when the device can't store it: it then stands on the screen alone. */
async function keepHere(till: Till): Promise<boolean> {
  const order = orderOnScreen(till)
  const number = order.table?.table_number
  try {
    await keepOrder(till, order, number ? `Table ${number}` : null)
    return true
  } catch (error) {
    console.error('[POS] Order not kept on this device:', error)
    notify.error('The kitchen has its slip, but this till could not store the order', {
      description: 'It stays on the screen until the connection is back.',
    })
    return false
  }
}

function hasMore(till: Till, isOffline: boolean, before: readonly CartLine[]): boolean {
  const { lines } = till.cart.readCart()
  const { openOrder } = till.read().sale
  if (!isOffline) return openOrder !== null && changesSinceRead(lines, openOrder).length > 0
  const quantities = new Map(before.map(({ key, quantity }) => [key, quantity]))
  return lines.some(({ key, quantity }) => quantity > (quantities.get(key) ?? 0))
}

/** Sends lines of one course or of several, and leaves the order on the screen. */
export async function fireLines(
  till: Till,
  keys: readonly string[],
  { hasTables }: { hasTables: boolean },
): Promise<void> {
  if (!isReady(till, hasTables)) return
  await alone(till, async () => {
    const round = await tellKitchen(till, keys)
    if (round) notify.success(`Course fired to kitchen (${counted(round.lines.length, 'item')})`)
  })
}
