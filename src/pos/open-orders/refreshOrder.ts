import { askAtTill } from '@/device/terminalProxy'
import type { CartLine } from '@/sale/cart/cartLine'
import { joinCart, orderAsRead } from '@/sale/openOrder'
import { withTimeout } from '@/shared/withTimeout'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'
import { nextAttempt, orderOnScreen, sendOrder } from './storeOrder'

/** The customer has his card in his hand. */
const WAITED_AT_PAYMENT_MS = 1000

const underWay = new WeakMap<Till, Promise<void>>()

/**
 * Reads the order on the screen again while the payment dialog opens: another till may have added to it. A new sale has
 * nothing to ask.
 */
export function refreshOrder(till: Till): void {
  // What was refused before may have been another order.
  underWay.delete(till)
  const { openOrder } = till.read().sale
  if (!openOrder || (!openOrder.id && openOrder.request.revision === 0) || !navigator.onLine) return
  const reading = refresh(till).catch((error) => {
    if (error instanceof SettledError) throw error
    console.warn('[POS] The order was not read again:', error)
  })
  reading.catch(() => {})
  underWay.set(till, reading)
}

class SettledError extends Error {
  override readonly name = 'SettledError'
}

async function refresh(till: Till): Promise<void> {
  const branchId = till.read().place.session!.branch_id!
  const order = orderOnScreen(till)
  const { id, lines: linesRead, request } = order.openOrder!
  // Without an answer to the last save, what was read may hold what is on the screen.
  const isUnsure = request.revision > 0
  const { order: stored, status } = isUnsure
    ? { ...(await sendOrder(till, nextAttempt(till, order))), status: null }
    : await askAtTill('read_order', branchId, { orderId: id })
  const isStill = till.read().sale.openOrder?.request.id === request.id
  if (!isStill || till.cart.readCart().chargedTender) return
  if (!stored) {
    if (status && status !== 'voided') throw new SettledError('This order was paid on another till.')
    return
  }
  const read = orderAsRead(stored)
  // An older cart that a power cut brings back must be known by the id under which the same goods are saved or paid.
  const openOrder = isUnsure ? read : { ...read, request }
  const known = isUnsure ? order.lines : linesRead
  if (JSON.stringify(openOrder.lines) !== JSON.stringify(known)) {
    till.cart.setCart((cart) => joinCart(cart, known, openOrder.lines))
    tellNews(known, openOrder.lines)
  }
  till.change('sale', { openOrder })
}

function tellNews(known: readonly CartLine[], now: readonly CartLine[]): void {
  const quantities = new Map(known.map(({ key, quantity }) => [key, quantity]))
  const changes = [...now, ...known.filter(({ key }) => !now.some((line) => line.key === key))].flatMap(
    (line) => {
      const is = now.includes(line) ? line.quantity : 0
      const by = Number((is - (quantities.get(line.key) ?? 0)).toFixed(6))
      return by === 0 ? [] : [`${by > 0 ? '+' : '−'}${Math.abs(by)} × ${line.name}`]
    },
  )
  if (changes.length === 0) return
  notify.warning('Another till has changed this order', { description: changes.join(', ') })
}

/**
 * For "Complete Sale": waits a moment for what is being read. Throws when the order has another total since, or was paid
 * elsewhere: the cashier has to look at it first. Null for a sale that asks nothing.
 */
export function orderToPay(till: Till): Promise<void> | null {
  const reading = underWay.get(till)
  underWay.delete(till)
  if (!reading || !till.read().sale.openOrder) return null
  const { total } = till.readTotals()
  return withTimeout(reading, WAITED_AT_PAYMENT_MS, 'open order')
    .catch((error) => {
      if (!(error instanceof SettledError)) return
      // Pressed again, it would take the money a second time.
      underWay.set(till, reading)
      throw error
    })
    .then(() => {
      if (till.readTotals().total !== total)
        throw new Error('The order has changed. Please look at the new total.')
    })
}
