import { backendClient } from '@/core/backendClient'
import type { Approver } from '@/device/staff/managerOverride'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { repriceLines } from '@/sale/cart/cart'
import { normaliseCartLines } from '@/sale/cart/cartLine'
import { DISCOUNT_CAP, goodsBeforeDiscount } from '@/sale/cart/totals'
import { keptUnder, type OpenOrder } from '@/sale/openOrder'
import type { SelectedTable } from '@/sale/saleSnapshot'
import { multiplyMoney, roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { allowedBy } from '@/terminal/session/posAudit'
import { notify } from '@/ui/layers/toast'
import { makeRoom, releaseWebOrders } from '../../external-orders/webOrders'
import { showOrder } from '../../open-orders/showOrder'
import { takeVoucherOff } from '../../vouchers/applyVoucher'
import { NOBODY, type SaleSlice, type Till } from '../till'
import { auditAtTill } from '../tillAudit'
import { allowAtTill } from '../tillRights'
import { emptyCart, suspendCart } from './holdCart'

/** An order that is taken back, from wherever it was held. */
export interface RecalledOrder {
  order_type?: string | null
  table_id?: string | null
  customer_name?: string | null
  open_order?: OpenOrder
}

/** The order panel's "Clear". Goods on the screen may be work of minutes: it asks first. */
export function requestClearSale(till: Till): void {
  if (till.cart.readCart().lines.length === 0) till.cart.clearCart()
  else void till.ask('clearSale')
}

export async function suspendForLater(till: Till): Promise<void> {
  await suspendCart(till, 'Cleared by cashier')
  till.close('clearSale')
}

export async function discardSale(till: Till): Promise<void> {
  till.close('clearSale')
  if (till.cart.readCart().chargedTender === 'voucher') {
    const answer = await takeVoucherOff(till)
    if (!answer.ok) {
      notify.error(`The voucher is still on this sale: ${answer.error}`)
      return
    }
  }
  if (till.cart.refusesDiscard()) return
  const place = keptUnder(till.read().sale.openOrder)
  const { lines } = till.cart.readCart()
  emptyCart(till)
  // What stands on a stored order stays there, and with it the web orders.
  if (!place) releaseWebOrders(till, lines)
  notify(place ? `Changes discarded — the order stays open under ${place}` : 'Sale discarded')
}

const ORDER_TYPES: Record<string, SaleSlice['orderType']> = {
  takeaway: 'takeaway',
  delivery: 'delivery',
  'dine-in': 'dine-in',
  // A kiosk's word for it.
  dinein: 'dine-in',
}

/**
 * Brings a held order back to the screen, and puts aside what stands there. False when there is no place for that: the
 * order then has to go back to the list.
 */
export async function recallHeldOrder(till: Till, stored: unknown, order: RecalledOrder): Promise<boolean> {
  if (!(await makeRoom(till, 'Order recalled'))) return false
  const { open_order: openOrder } = order
  if (openOrder) {
    const table = order.table_id ? { id: order.table_id, table_number: openOrder.tableNumber } : null
    showOrder(till, { lines: normaliseCartLines(stored), openOrder, table })
    return true
  }
  till.cart.clearCart()
  // Its patron stays behind, and with him the prices that only he pays.
  till.cart.setCart(repriceLines(normaliseCartLines(stored), null))
  till.change('sale', {
    ...NOBODY,
    openOrder: null,
    orderType: ORDER_TYPES[order.order_type ?? ''] ?? till.read().sale.orderType,
    selectedTable: order.table_id ? { id: order.table_id, table_number: order.customer_name } : null,
  })
  if (order.table_id) void nameTable(till, order.table_id)
  return true
}

async function nameTable(till: Till, tableId: string): Promise<void> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return
  try {
    const tables = await selectWithProxyFallback('pos_tables', branchId, () =>
      backendClient.from('pos_tables').select('*').eq('id', tableId),
    )
    const table: SelectedTable | undefined = tables.find(({ id }) => id === tableId)
    if (table && till.read().sale.selectedTable?.id === tableId) till.change('sale', { selectedTable: table })
  } catch (error) {
    console.warn('[POS] Table of the recalled order not read:', error)
  }
}

/** Replaces the discount given before. Above the cap somebody must be allowed to give it. */
export async function applyCartDiscount(till: Till, amount: number, reason?: string): Promise<void> {
  if (till.cart.refusesChange()) return
  const before = till.cart.readCart()
  const cap = multiplyMoney(goodsBeforeDiscount(before.lines), DISCOUNT_CAP)
  const discount = roundCents(amount)
  if (discount > cap) {
    const allowed = await allowAtTill(till, 'override_max_discount', {
      title: 'Discount above the cap',
      description: `${money(discount)} is more than 20% of the sale (${money(cap)}). Enter a manager PIN to allow it.`,
    })
    // Whoever leaves the PIN be knows why there is no discount: the question said so.
    if (!allowed) return
    // It was allowed for the goods that stood there.
    if (till.cart.readCart().lines !== before.lines) return
    auditAtTill(till, {
      actionType: 'discount_above_cap',
      context: 'pos_discount',
      override: allowed,
      extra: { total_amount: discount, cap, reason: reason ?? null },
    })
  }
  till.cart.setDiscountAmount(discount, reason)
  notify.success(`Discount of ${money(discount)} applied`)
}

export function removeCartDiscount(till: Till): void {
  if (till.cart.refusesChange()) return
  till.cart.setDiscountAmount(0)
  notify.success('Discount removed')
}

/** Lets a line of a paid online order be changed, which a manager has allowed. */
export function unlockLine(till: Till, index: number, manager: Approver): void {
  const line = till.cart.readCart().lines[index]
  if (!line) return
  auditAtTill(till, {
    actionType: 'online_line_unlocked',
    context: 'pos_order',
    override: allowedBy(manager, 'edit_online_order'),
    extra: { online_order_id: line.wooOrderId ?? null, product_name: line.name },
  })
  till.cart.setCart((lines) =>
    lines.map((each, at) =>
      // The sale still settles the order that it came with.
      at === index ? { ...each, sourceLock: undefined } : each,
    ),
  )
}

/** What is taken away is none of the guests' at the table that was chosen before, unless it is on their order already. */
export function chooseOrderType(till: Till, orderType: SaleSlice['orderType']): void {
  const { openOrder } = till.read().sale
  const isStored = openOrder && (openOrder.id || openOrder.request.revision > 0)
  const leavesTable = orderType !== 'dine-in' && !isStored
  till.change('sale', { orderType, ...(leavesTable && { selectedTable: null, openOrder: null }) })
}

/** Takes the patron off the sale, with all that came with him. */
export function clearPatron(till: Till): void {
  if (till.cart.refusesChange()) return
  till.change('sale', NOBODY)
}
