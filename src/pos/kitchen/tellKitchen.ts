import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { probeConnectivity } from '@/core/connectivity/connectivity'
import { backendNow } from '@/device/backendClock'
import { broadcastKdsTicket } from '@/device/kitchen/kdsRelay'
import { isWithoutLine } from '@/device/queue/uploadErrors'
import { unsentLines } from '@/sale/cart/cart'
import type { CartLine } from '@/sale/cart/cartLine'
import { addQuantities } from '@/sale/cart/typedQuantity'
import { type KitchenOrder, kitchenTicket } from '@/sale/kitchenTicket'
import { newOrder, type StoredOrder } from '@/sale/openOrder'
import { notify } from '@/ui/layers/toast'
import { nextOfflineNumber } from '../completion/offlineNumber'
import { saveOrder } from '../open-orders/saveOrder'
import type { Till } from '../till/till'
import { printRound } from './kitchenSlips'

/** The waiter stands there with his tray. */
const PROBE = { timeoutMs: 4000, recentSuccessMs: 180_000 }

/** What has reached the kitchen, each line with the quantity that it was told of now. */
export interface Round {
  lines: CartLine[]
  /** On paper only: the backend has still to hear of it. */
  isOffline: boolean
}

/**
 * Stores the order on the screen, which stays there, and brings to the kitchen what it doesn't know of the lines named.
 * With `isRepeat` it gets all of them once more on paper. Null when it has heard nothing, and the waiter has been told;
 * throws when the backend refuses the order.
 */
export async function tellKitchen(
  till: Till,
  keys: readonly string[],
  { isRepeat = false } = {},
): Promise<Round | null> {
  // A request without an answer may have brought it to the kitchen's screens: there it mustn't show a second time.
  let mayBeShown = (till.read().sale.openOrder?.request.revision ?? 0) > 0
  if (await hasLine(till)) {
    try {
      const { order, sent } = await showWaiting(saveOrder(till, { send: [...keys] }))
      const lines = isRepeat ? toldLines(order, keys) : sent
      if (order && lines.length > 0) showRound(till, order, lines, isRepeat)
      return { lines, isOffline: false }
    } catch (error) {
      if (!isWithoutLine(error)) throw error
      console.warn('[POS] The kitchen is told on paper:', error)
      mayBeShown = true
    }
  }
  return tellOnPaper(till, keys, { isRepeat, mayBeShown })
}

/** Most answers come sooner, and a message that flashes up only disturbs. */
const SHOWN_AFTER_MS = 600
const WAITING_MESSAGE = 'kitchen-send'

async function showWaiting<Answer>(asking: Promise<Answer>): Promise<Answer> {
  const showing = setTimeout(
    () => notify.loading('Sending to the kitchen …', { id: WAITING_MESSAGE }),
    SHOWN_AFTER_MS,
  )
  try {
    return await asking
  } finally {
    clearTimeout(showing)
    notify.dismiss(WAITING_MESSAGE)
  }
}

async function hasLine(till: Till): Promise<boolean> {
  if (!navigator.onLine) return false
  return till.read().place.isOnline || probeConnectivity(PROBE)
}

/** As much of each line as is being cooked: another till may have taken some off since. */
const toldLines = (order: Pick<StoredOrder, 'lines'> | null, keys: readonly string[]): CartLine[] =>
  (order?.lines ?? []).flatMap((line) => {
    const quantity = Math.min(line.quantity, line.sentQuantity ?? 0)
    return keys.includes(line.key) && quantity > 0 ? [{ ...line, quantity }] : []
  })

function roundOf(
  till: Till,
  order: Pick<KitchenOrder, 'saleId' | 'orderNumber'>,
  lines: readonly CartLine[],
) {
  const { place, sale, staff } = till.read()
  return kitchenTicket(
    {
      ...order,
      branchId: place.session?.branch_id ?? null,
      tableNumber: sale.selectedTable?.table_number,
      orderType: sale.orderType,
      waiterName: staff.activeWaiter?.full_name,
      sentAt: backendNow(),
    },
    lines,
  )
}

/** The waiter doesn't wait for the printers. */
function showRound(till: Till, { sale }: StoredOrder, lines: readonly CartLine[], mayBeCopy: boolean): void {
  const ticket = roundOf(till, { saleId: sale.id, orderNumber: sale.order_number }, lines)
  broadcastKdsTicket(ticket)
  void printRound(ticket, { isOffline: false, mayBeCopy })
}

async function tellOnPaper(
  till: Till,
  keys: readonly string[],
  { isRepeat, mayBeShown }: { isRepeat: boolean; mayBeShown: boolean },
): Promise<Round | null> {
  const { place, sale } = till.read()
  const cart = till.cart.readCart().lines
  const lines = isRepeat
    ? toldLines({ lines: cart }, keys)
    : unsentLines(cart.filter(({ key }) => keys.includes(key)))
  // Slips call out its end, and so do the notices of this till: the next round of the table gets the same.
  const orderNumber = sale.openOrder?.orderNumber ?? (await nextOfflineNumber(place, null))
  const ticket = roundOf(
    till,
    {
      // Boards drop what is shown under the id of a sale that they know.
      saleId: `offline-kitchen-${Date.now()}`,
      orderNumber,
    },
    lines,
  )
  const printed = await printRound(ticket, { isOffline: true, mayBeCopy: isRepeat })
  logTerminalActivity(
    'print',
    `Offline kitchen slip printed locally — ${ticket.orderNumber}`,
    { printed, itemCount: lines.length },
    printed > 0 ? 'success' : 'warn',
  )
  if (printed === 0) {
    notify.error('The kitchen doesn’t know of this order', {
      description:
        'There is no connection, and no slip was printed. The order stays on the screen: send it again, or tell them.',
    })
    return null
  }
  if (!mayBeShown) broadcastKdsTicket(ticket)
  if (!isRepeat) noteTold(till, lines, orderNumber)
  return { lines, isOffline: true }
}

/** From now on the cart is one that the backend will get. */
function noteTold(till: Till, told: readonly CartLine[], orderNumber: string): void {
  const quantities = new Map(told.map(({ key, quantity }) => [key, quantity]))
  till.cart.setCart((cart) =>
    cart.map((line) => {
      const quantity = quantities.get(line.key)
      return quantity ? { ...line, sentQuantity: addQuantities(line.sentQuantity ?? 0, quantity) } : line
    }),
  )
  till.change('sale', { openOrder: { ...(till.read().sale.openOrder ?? newOrder()), orderNumber } })
}
