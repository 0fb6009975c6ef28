import { isQueuedSale, isWaiting, type LocalHeldOrder, readQueue } from '@/device/queue/queueRecords'
import { isWithoutLine } from '@/device/queue/uploadErrors'
import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import { normaliseCartLines } from '@/sale/cart/cartLine'
import { newOrder, orderAsRead, type StoredOrder } from '@/sale/openOrder'
import type { SelectedTable } from '@/sale/saleSnapshot'
import { failureText } from '@/shared/failures/failures'
import { withTimeout } from '@/shared/withTimeout'
import { replaceRecall } from '@/terminal/queue/heldOrderRecalls'
import { listLocalHeldOrders, markLocalHeldRecalled, uploadOpenOrders } from '@/terminal/queue/heldOrders'
import { syncOfflineSales } from '@/terminal/queue/offlineQueue'
import { notify } from '@/ui/layers/toast'
import { recalledCart } from '../till/selling/autosave'
import { putCartAside } from '../till/selling/holdCart'
import type { Till } from '../till/till'
import { showOrder, waitsForTable } from './showOrder'

/** Guests stand before the waiter. After that the till shows what it knows by itself. */
const UPLOAD_LIMIT_MS = 6000

type Wanted = { orderId: string; tableId?: undefined } | { tableId: string; orderId?: undefined }

/** What this till has put aside of the order without a line. */
async function waitingHere(branchId: string, { orderId, tableId }: Wanted): Promise<LocalHeldOrder[]> {
  const waiting = await listLocalHeldOrders(branchId)
  return waiting.filter(
    ({ open_order: order, table_id }) => order && (orderId ? order.id === orderId : table_id === tableId),
  )
}

/** What this till was paid for would else be open on its table until the backend hears of it. */
async function isPaymentWaiting({ orderId, tableId }: Wanted): Promise<boolean> {
  const sales = (await readQueue()).filter(isQueuedSale).filter(isWaiting)
  return sales.some(({ sale, open_sale_id }) =>
    orderId ? open_sale_id === orderId : sale.table_id === tableId,
  )
}

async function readOrder(branchId: string, wanted: Wanted): Promise<ActionReply<'read_order'>> {
  if (!navigator.onLine) throw new TypeError('Failed to fetch')
  if (await isPaymentWaiting(wanted)) await withTimeout(syncOfflineSales(), UPLOAD_LIMIT_MS, 'payments')
  const waiting = await waitingHere(branchId, wanted)
  if (waiting.length > 0) await uploadOpenOrders(waiting)
  return askAtTill('read_order', branchId, wanted)
}

function show(till: Till, stored: StoredOrder, table: SelectedTable | null): number {
  const openOrder = orderAsRead(stored)
  showOrder(till, { lines: openOrder.lines, openOrder, table, patron: stored.patron ?? stored.member })
  return openOrder.lines.length
}

/** Brings back what this till has put aside without a line. False when there is nothing. */
async function showWaiting(till: Till, branchId: string, wanted: Wanted, table: SelectedTable | null) {
  const record = (await waitingHere(branchId, wanted)).at(-1)
  if (!record || !(await markLocalHeldRecalled(record.id))) return false
  const { open_order: openOrder, save, cart_data } = record
  showOrder(till, {
    lines: normaliseCartLines(cart_data),
    openOrder: openOrder!,
    table,
    header: headerOf(save),
  })
  await replaceRecall(record.id, recalledCart(till))
  return true
}

function headerOf(save: LocalHeldOrder['save']) {
  const { user_id: _, waiter_id: __, table_id: ___, table_number: ____, ...header } = save?.header ?? {}
  return header as NonNullable<Parameters<typeof showOrder>[1]['header']>
}

const switchReason = (till: Till) => {
  const number = till.read().sale.selectedTable?.table_number
  return number ? `Table ${number} switch` : 'Table switch'
}

const showEmptyTable = (till: Till, table: SelectedTable) =>
  showOrder(till, { lines: [], openOrder: newOrder(), table, header: { order_type: 'dine-in' } })

const makeRoomAtTable = async (till: Till): Promise<boolean> =>
  waitsForTable(till) || putCartAside(till, switchReason(till))

/** Makes a table the till's at which guests have just been seated: there is nothing to read yet. */
export async function openSeatedTable(till: Till, table: SelectedTable): Promise<boolean> {
  if (!(await makeRoomAtTable(till))) return false
  showEmptyTable(till, table)
  notify.success(`Table ${table.table_number} seated`)
  return true
}

/**
 * Makes a table the till's, with the order that is open on it. Everything that is rung up then belongs to that order.
 * False when cart and table stay as they were.
 */
export async function loadTable(till: Till, table: SelectedTable): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  const number = table.table_number ?? ''
  // Its own order is saved first, or what is read of it would lack what stands on the screen.
  const isSame = Boolean(table.id) && till.read().sale.selectedTable?.id === table.id
  if (isSame && !(await makeRoomAtTable(till))) return false

  const wanted = { tableId: table.id ?? '' }
  let order: StoredOrder | null = null
  let isUnread = false
  try {
    if (table.id) order = (await readOrder(branchId, wanted)).order
  } catch (error) {
    console.error('Error loading table order:', error)
    isUnread = isWithoutLine(error)
    if (!isUnread) {
      notify.error(`Table ${number} could not be opened: ${failureText(error)}`)
      return false
    }
  }
  if (!(await makeRoomAtTable(till))) return false
  if (order && order.lines.length > 0) {
    notify.success(`Table ${number} loaded (${show(till, order, table)} items)`)
    return true
  }
  if (isUnread && (await showWaiting(till, branchId, wanted, table))) {
    notify.warning(`Table ${number} as this till knows it`, {
      description: 'What other tills have added shows when the connection is back.',
    })
    return true
  }
  showEmptyTable(till, table)
  if (isUnread) {
    notify.warning(`Table ${number} selected`, {
      description:
        'There is no connection: an order that is open on it can’t be shown. New items are added to it.',
    })
  } else notify.success(`Table ${number} selected`)
  return true
}

/** Brings an open tab, or an accepted order from outside, to the screen. False when the cart stays as it was. */
export async function loadTab(till: Till, orderId: string, table?: SelectedTable | null): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  try {
    if (till.read().sale.openOrder?.id === orderId && !(await putCartAside(till, 'Tab recalled')))
      return false
    const { order } = await readOrder(branchId, { orderId })
    if (!order || order.lines.length === 0) {
      notify(order ? 'Tab has no items' : 'This tab was paid or voided on another till')
      return false
    }
    if (!(await putCartAside(till, 'Tab recalled'))) return false
    const { table_id: id, table_number } = order.sale
    const own = table_number ? { id, table_number, guest_count: order.sale.guest_count } : null
    notify.success(`Tab loaded (${show(till, order, table ?? own)} items)`)
    return true
  } catch (error) {
    console.error('Error loading tab:', error)
    if (isWithoutLine(error) && (await putCartAside(till, 'Tab recalled'))) {
      if (await showWaiting(till, branchId, { orderId }, table ?? null)) return true
    }
    notify.error('Failed to load tab', { description: failureText(error) })
    return false
  }
}
