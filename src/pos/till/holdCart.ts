import { queryClient } from '@/core/routes/queryClient'
import { clockTime } from '@/shared/clockTime'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { holdOrderLocal } from '@/terminal/queue/heldOrders'
import { isNoConnection } from '@/terminal/queue/uploadErrors'
import { getTerminalAuth } from '@/terminal/terminalAuth'
import { askForBranch } from '@/terminal/terminalProxy'
import { notify } from '@/ui/toast'
import type { CartLine } from '../cart/cartLine'
import { addQuantities } from '../cart/typedQuantity'
import { ANSWER_LIMIT_MS } from '../held/heldOrders'
import { orderOnScreen, storeOrder } from '../open-orders/storeOrder'
import type { OpenOrder, OrderHeader } from '../sale/openOrder'
import type { SelectedTable } from '../sale/saleSnapshot'
import type { Till } from './till'

export interface CartToHold {
  /** What the list of held orders calls it. */
  label: string | null
  lines: CartLine[]
  orderType: string
  tableId?: string | null
  terminalId?: string | null
  /** For one that may be held already: it then stays the only one. */
  id?: string
  /** Set for lines of a stored order. They are saved to it: a held copy would be billed a second time. */
  openOrder?: OpenOrder | null
  /** What else was changed of that order. */
  header?: OrderHeader
  table?: SelectedTable | null
}

/**
 * Puts a cart into the branch's held orders, for every till to take back. Throws when it stands nowhere. With
 * `keepOnDevice` the device holds it until the backend can be reached. Says where it stands.
 */
export async function holdCart(
  till: Till,
  order: CartToHold,
  { keepOnDevice = false } = {},
): Promise<'branch' | 'device'> {
  const { session, userId } = till.read().place
  if (!session?.branch_id) throw new Error('This terminal has no branch')
  if (order.openOrder) {
    const { lines, openOrder, label, header = {}, table = null } = order
    return storeOrder(till, { lines, openOrder, header, table }, { label, keepOnDevice })
  }
  const branchId = session.branch_id
  const terminalId = order.terminalId || session.terminal_id || null
  const id = order.id ?? newId()
  const held = {
    customer_name: order.label,
    order_type: order.orderType,
    table_id: order.tableId ?? null,
    cart_data: order.lines,
    held_by: userId ?? till.read().staff.activeWaiter?.id ?? session.user_id ?? null,
  }
  try {
    if (!navigator.onLine) throw new Error('No connection to the network')
    await askForBranch(
      'sync_held_order',
      branchId,
      getTerminalAuth({ branchId }),
      { order: { ...held, id, held_at: new Date().toISOString() }, recalled: false },
      { timeoutMs: ANSWER_LIMIT_MS },
    )
    return 'branch'
  } catch (error) {
    const onDevice = { ...held, branch_id: branchId, terminal_id: terminalId, server_id: id }
    if (!keepOnDevice) {
      // The branch may hold it all the same, for another till to bill. The next upload takes it away there.
      if (isNoConnection(error)) await holdOrderLocal({ ...onDevice, status: 'recalled' }).catch(() => {})
      throw error
    }
    console.warn('[POS] Held on this device until the backend can be reached:', error)
    await holdOrderLocal(onDevice)
    return 'device'
  } finally {
    void queryClient.invalidateQueries({ queryKey: ['held-orders'] })
  }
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

/** Takes the goods off the screen. Patron, table, order type and waiter stay. */
export function emptyCart(till: Till): void {
  till.cart.clearCart()
  till.change('sale', { openOrder: null })
}

/** What was rung up while the rest was on its way. */
export function addedSince(till: Till, taken: readonly CartLine[]): CartLine[] {
  const { lines } = till.cart.readCart()
  if (lines === taken) return []
  const quantities = new Map(taken.map(({ key, quantity }) => [key, quantity]))
  return lines.flatMap((line) => {
    const gone = quantities.get(line.key)
    if (!gone) return [line]
    // What was picked, and what the kitchen was told of, went with the others.
    const { selectedUnitIds: _, selectedUnitLabels: __, sentQuantity: ___, ...more } = line
    return line.quantity > gone ? [{ ...more, quantity: addQuantities(line.quantity, -gone) }] : []
  })
}

/** Takes what is held now off the screen. */
export function takeOff(till: Till, held: CartLine[]): void {
  const rest = addedSince(till, held)
  emptyCart(till)
  if (rest.length > 0) till.cart.setCart(rest)
}

/**
 * Puts the sale on the screen aside and empties the cart. False when it could not: the cart then stays as it is.
 * A silent one, which nobody asked for by name, falls back to the device.
 */
export async function suspendCart(till: Till, reason: string, { silent = false } = {}): Promise<boolean> {
  const { lines } = till.cart.readCart()
  if (!till.read().place.session?.branch_id || lines.length === 0 || till.cart.refusesChange()) return false
  const isStored = till.read().sale.openOrder !== null
  try {
    await holdCart(till, abandonedCart(till, reason), { keepOnDevice: silent })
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
  if (till.cart.readCart().lines.length === 0) return true
  if (await suspendCart(till, reason, { silent: true })) return till.cart.readCart().lines.length === 0
  notify.error('The present sale could not be put aside. Pay or clear it first.')
  return false
}
