import { callServerFunction, type FunctionReply, ServerFunctionError } from '@/core/serverFunctions'
import { isNoConnection } from '@/device/queue/uploadErrors'
import { getTerminalAuth } from '@/device/terminalAuth'
import type { CartLine } from '@/sale/cart/cartLine'
import { keptUnder } from '@/sale/openOrder'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { takeQueuedWebOrder } from '@/terminal/waitingWebOrder'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { emptyCart, putCartAside } from '../till/selling/holdCart'
import type { Till } from '../till/till'
import { keepWebOrder, returnWebOrder, sendWebReturns } from './webReturns'

/*
 * How an order of the branch's web shop comes to a till and leaves it again. The backend knows which till has it, so it is
 * asked first: two tills that take the same order would each ring it up.
 */

type LoadedOrder = NonNullable<FunctionReply<'woocommerce-update-order-status'>['order']>

const ask = (branchId: string, orderId: string, more: { takeOver?: boolean; heldAt?: string | null } = {}) =>
  callServerFunction(
    'woocommerce-update-order-status',
    {
      orderId,
      action: 'load',
      branchId,
      terminalAuth: getTerminalAuth({ branchId, evenIfRefused: true }),
      ...more,
    },
    { fallback: 'Could not load the online order', mustConfirm: true },
  )

/** Null when another till keeps the order. */
async function takeOrder(branchId: string, orderId: string): Promise<LoadedOrder | null> {
  try {
    return (await ask(branchId, orderId)).order ?? null
  } catch (error) {
    if (!(error instanceof ServerFunctionError) || error.reply.code !== 'TAKEN') throw error
    const isAgreed = await confirm({
      title: 'Take this order over?',
      consequence: `${error.message}. Take it over when nobody works on it there: it can be paid once.`,
      action: 'Take over',
    })
    return isAgreed ? ((await ask(branchId, orderId, { takeOver: true })).order ?? null) : null
  }
}

const isGoods = ({ isCharge }: LoadedOrder['lines'][number]) => !isCharge

/** What was paid stays what it costs, whatever the till asks for the same goods. */
const cartLines = (order: LoadedOrder): CartLine[] =>
  order.lines.map((line) => {
    const price = line.amount / line.quantity
    return {
      key: newId(),
      productId: line.productId ?? `quote-${line.id}`,
      name: line.name,
      // Not rounded: three for R100 are R100.
      price,
      basePrice: price,
      fixedPrice: true,
      quantity: line.quantity,
      vatType: line.vatType,
      imageUrl: line.imageUrl ?? undefined,
      trackingMode: line.trackingMode ?? 'none',
      kitchenStationId: line.kitchenStationId,
      sourceLock: 'woocommerce',
      wooOrderId: order.id,
      ...(order.paidOnline && { paidOnline: line.amount }),
      ...((order.isWithKitchen || line.isCharge) && { sentQuantity: line.quantity }),
      ...(line.choices.length > 0 && { modifiers: line.choices.map((name) => ({ name, price: 0 })) }),
      ...(order.customerNote && isGoods(line) && { specialNote: order.customerNote }),
    }
  })

/** Puts an order of the web shop in the place of what is on the screen. False when the cart stays as it was. */
export async function loadWebOrder(till: Till, orderId: string): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  let order: LoadedOrder | null
  try {
    // One that lands afterwards would take the order off this screen.
    await sendWebReturns()
    order = await takeOrder(branchId, orderId)
  } catch (error) {
    // It may be at this till all the same.
    if (isNoConnection(error) && !isOnScreen(till, orderId)) returnWebOrder(branchId, orderId, false)
    notify.error(error)
    return false
  }
  if (!order) return false
  keepWebOrder(orderId)
  if (isOnScreen(till, orderId)) {
    if (order.isWithKitchen) noteWithKitchen(till, orderId)
    notify.success(`Online order ${order.number} is on the screen`)
    return true
  }
  if (!(await makeRoom(till, 'Online order loaded'))) {
    returnWebOrder(branchId, orderId, order.isWithKitchen)
    return false
  }
  till.cart.setCart(cartLines(order))
  till.change('sale', { orderType: order.fulfilmentType === 'delivery' ? 'delivery' : 'takeaway' })
  const unlinked = order.lines.filter((line) => isGoods(line) && !line.productId)
  if (unlinked.length > 0) {
    const names = unlinked.map(({ name }) => name).join(', ')
    notify.warning(`${unlinked.length} unlinked line(s): ${names}. Link them in WooCommerce setup.`, {
      description: 'They are on the order at what was paid. No stock moves for them.',
    })
  } else {
    notify.success(`Online order ${order.number} loaded${order.paidOnline ? ' (PAID ONLINE)' : ''}`)
  }
  if (order.customerNote) notify.info(`Customer note: ${order.customerNote}`)
  return true
}

const isOnScreen = (till: Till, orderId: string) =>
  till.cart.readCart().lines.some((line) => line.wooOrderId === orderId)

/** Another till has had the order meanwhile, and has told the kitchen. */
const noteWithKitchen = (till: Till, orderId: string) =>
  till.cart.setCart((lines) =>
    lines.map((line) => (line.wooOrderId === orderId ? { ...line, sentQuantity: line.quantity } : line)),
  )

/**
 * Makes the screen free for another order. A web order that stands there as it came goes back to the others: a held copy of it
 * could be rung up beside the one in the queue. False when there is no place for the present cart.
 */
export async function makeRoom(till: Till, reason: string): Promise<boolean> {
  const { lines } = till.cart.readCart()
  const isWebOrder = lines.length > 0 && lines.every(({ sourceLock }) => sourceLock === 'woocommerce')
  if (!isWebOrder || keptUnder(till.read().sale.openOrder)) return putCartAside(till, reason)
  if (till.cart.refusesDiscard()) return false
  emptyCart(till)
  releaseWebOrders(till, lines)
  return true
}

/** For a cart that comes back from the held orders: its web orders are at this till now, unless somebody was quicker. */
export async function claimWebOrders(till: Till, heldAt: string | null | undefined): Promise<void> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return
  for (const orderId of new Set(till.cart.readCart().lines.flatMap((line) => line.wooOrderId ?? []))) {
    try {
      const { order } = await ask(branchId, orderId, { heldAt })
      keepWebOrder(orderId)
      if (order?.isWithKitchen) noteWithKitchen(till, orderId)
    } catch (error) {
      // A sale goes on without a line, and the backend knows it again.
      if (isNoConnection(error)) continue
      notify.warning(failureText(error), { description: 'Ask there before anybody pays for it here.' })
    }
  }
}

/** For a cart that is thrown away: its web orders wait for a till again. */
export function releaseWebOrders(till: Till, lines: readonly CartLine[]): void {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return
  const ofOrders = lines.filter((line) => line.wooOrderId)
  for (const orderId of new Set(ofOrders.map((line) => line.wooOrderId!))) {
    const goods = ofOrders.filter((line) => line.wooOrderId === orderId)
    const isWithKitchen = goods.every(({ quantity, sentQuantity = 0 }) => sentQuantity >= quantity)
    returnWebOrder(branchId, orderId, isWithKitchen)
  }
}

/** Takes the order that a page of this tab has left for the till, once. */
export function loadWaitingWebOrder(till: Till): void {
  const orderId = takeQueuedWebOrder()
  if (orderId) void loadWebOrder(till, orderId)
  else if (orderId === undefined) notify.error('Could not load online order (bad payload).')
}
