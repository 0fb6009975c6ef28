import { callServerFunction, type FunctionReply, ServerFunctionError } from '@/core/serverFunctions'
import { newId } from '@/shared/ids'
import { getTerminalAuth } from '@/terminal/terminalAuth'
import { takeQueuedWebOrder } from '@/terminal/waitingWebOrder'
import { confirm } from '@/ui/confirm'
import { notify } from '@/ui/toast'
import type { CartLine } from '../cart/cartLine'
import { putCartAside } from '../till/holdCart'
import type { Till } from '../till/till'

/*
 * How an order of the branch's web shop comes to a till and leaves it again. The backend knows which till has it, so it is
 * asked first: two tills that take the same order would each ring it up.
 */

type LoadedOrder = NonNullable<FunctionReply<'woocommerce-update-order-status'>['order']>

const ask = (
  branchId: string,
  orderId: string,
  action: 'load' | 'release',
  more: { takeOver?: boolean; isWithKitchen?: boolean } = {},
) =>
  callServerFunction(
    'woocommerce-update-order-status',
    { orderId, action, branchId, terminalAuth: getTerminalAuth({ branchId, evenIfRefused: true }), ...more },
    { fallback: 'Could not load the online order', mustConfirm: true },
  )

/** Null when another till keeps the order. */
async function takeOrder(branchId: string, orderId: string): Promise<LoadedOrder | null> {
  try {
    return (await ask(branchId, orderId, 'load')).order ?? null
  } catch (error) {
    if (!(error instanceof ServerFunctionError) || error.reply.code !== 'TAKEN') throw error
    const isAgreed = await confirm({
      title: 'Take this order over?',
      consequence: `${error.message}. Take it over when nobody works on it there: it can be paid once.`,
      action: 'Take over',
    })
    return isAgreed ? ((await ask(branchId, orderId, 'load', { takeOver: true })).order ?? null) : null
  }
}

const isGoods = ({ isCharge }: LoadedOrder['lines'][number]) => !isCharge

/** What was paid stays what it costs, whatever the till asks for the same goods. */
export const cartLines = (order: LoadedOrder): CartLine[] =>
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
    order = await takeOrder(branchId, orderId)
  } catch (error) {
    notify.error(error)
    return false
  }
  if (!order) return false
  if (!(await putCartAside(till, 'Online order loaded'))) {
    giveBack(branchId, orderId, order.isWithKitchen)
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

/** Without an answer the order stays with this till, from which any other can take it over. */
function giveBack(branchId: string, orderId: string, isWithKitchen: boolean): void {
  ask(branchId, orderId, 'release', { isWithKitchen }).catch((error) =>
    console.warn('[POS] online order not given back:', error),
  )
}

/** For a cart that is thrown away: its web orders wait for a till again. */
export function releaseWebOrders(till: Till, lines: readonly CartLine[]): void {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return
  const ofOrders = lines.filter((line) => line.wooOrderId)
  for (const orderId of new Set(ofOrders.map((line) => line.wooOrderId!))) {
    const goods = ofOrders.filter((line) => line.wooOrderId === orderId)
    const isWithKitchen = goods.every(({ quantity, sentQuantity = 0 }) => sentQuantity >= quantity)
    giveBack(branchId, orderId, isWithKitchen)
  }
}

/** Takes the order that a page of this tab has left for the till, once. */
export function loadWaitingWebOrder(till: Till): void {
  const orderId = takeQueuedWebOrder()
  if (orderId) void loadWebOrder(till, orderId)
  else if (orderId === undefined) notify.error('Could not load online order (bad payload).')
}
