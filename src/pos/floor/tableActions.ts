import { isPassing, isWithoutLine } from '@/device/queue/uploadErrors'
import { type ActionFields, askAtTill } from '@/device/terminalProxy'
import { failureText } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { notify } from '@/ui/layers/toast'
import { loadTable, openSeatedTable } from '../open-orders/loadOrder'
import { refreshOrders, saveOrder } from '../open-orders/saveOrder'
import { leaveTable } from '../till/selling/holdCart'
import type { Till } from '../till/till'
import { allowAtTill, wordOf } from '../till/tillRights'
import { type FloorTable, readFloor } from './floor'

type TableAction = 'seat_table' | 'move_table' | 'close_table'

/** Asks a second time where the first answer was lost: under one id nothing happens twice. */
async function changeTable<Action extends TableAction>(
  till: Till,
  action: Action,
  change: Omit<ActionFields<Action>, 'requestId'>,
): Promise<void> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) throw new Error('This terminal has no branch')
  // The compiler can't add up the fields of an action that it doesn't know yet.
  const fields = { ...change, requestId: newId() } as never
  const ask = () => askAtTill(action, branchId, fields)
  try {
    await ask().catch((error) => {
      if (!navigator.onLine || !isPassing(error)) throw error
      return ask()
    })
  } finally {
    refreshOrders()
  }
}

/**
 * Seats guests at a free table, which becomes the till's. False when another till was faster. Without a line the till
 * takes their order all the same.
 */
export async function seatTable(till: Till, table: FloorTable, guests: number): Promise<boolean> {
  const waiterId = till.read().staff.activeWaiter?.id
  const seated = { ...table, status: 'seated', guest_count: guests }
  try {
    await changeTable(till, 'seat_table', { tableId: table.id, status: table.status, guests, waiterId })
  } catch (error) {
    if (isWithoutLine(error)) return loadTable(till, seated)
    notify.error(`Table ${table.table_number} was not seated`, { description: failureText(error) })
    return false
  }
  return openSeatedTable(till, seated)
}

/** Guests take another table, with all that they have ordered. */
export async function moveTable(till: Till, from: FloorTable, to: FloorTable): Promise<boolean> {
  try {
    await changeTable(till, 'move_table', { tableId: from.id, status: from.status, toTableId: to.id })
  } catch (error) {
    notify.error(`Transfer failed: ${failureText(error)}`)
    return false
  }
  const { selectedTable } = till.read().sale
  if (selectedTable?.id === from.id) takeTable(till, to, selectedTable.guest_count)
  notify.success(`Transferred Table ${from.table_number} → Table ${to.table_number}`)
  return true
}

/** The order on the screen goes on at another table. */
function takeTable(till: Till, { id, table_number }: FloorTable, guests: number | null | undefined): void {
  const { openOrder } = till.read().sale
  till.change('sale', {
    selectedTable: { id, table_number, guest_count: guests },
    openOrder: openOrder && { ...openOrder, tableNumber: table_number },
  })
}

/** What stands on the screen for a table counts as ordered there, saved or not. */
export const isOnScreen = (till: Till, { id }: Pick<FloorTable, 'id'>): boolean =>
  till.read().sale.selectedTable?.id === id && till.cart.readCart().lines.length > 0

/** Frees a table. With orders that nobody has paid, it takes somebody who may void them. */
export async function closeTable(till: Till, table: FloorTable, hasOrders: boolean): Promise<boolean> {
  const { id: tableId, status, table_number: number } = table
  const allowance =
    hasOrders &&
    (await allowAtTill(till, 'void_transactions', {
      title: 'Force Close Table',
      description: `Authorize force-closing Table ${number} with pending orders.`,
      onlineOnly: true,
    }))
  if (hasOrders && !allowance) return false
  try {
    await changeTable(till, 'close_table', { tableId, status, allowed: allowance ? wordOf(allowance) : null })
  } catch (error) {
    notify.error(`Failed to close table: ${failureText(error)}`)
    return false
  }
  if (till.read().sale.selectedTable?.id === tableId && !till.cart.refusesChange()) leaveTable(till)
  notify.success('Table closed — bill cleared')
  return true
}

/**
 * The order panel's "Transfer": the order on the screen goes to a free table, and to another waiter where one is named.
 * It is saved first, or he would find only a part of it.
 */
export async function transferOrder(till: Till, target: FloorTable, waiterId?: string): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId || till.cart.refusesChange()) return false
  try {
    const { order } = await saveOrder(till)
    if (!order) throw new Error('it was paid or voided on another till.')
    const { tables } = await readFloor(branchId)
    const { selectedTable } = till.read().sale
    const source = tables.find(({ id }) => id === selectedTable?.id)
    await changeTable(till, 'move_table', {
      ...(source ? { tableId: source.id } : { orderId: order.sale.id }),
      status: source?.status ?? '',
      toTableId: target.id,
      waiterId,
      newStatus: 'occupied',
    })
    takeTable(till, target, source?.guest_count ?? selectedTable?.guest_count)
    notify.success(`Order transferred to Table ${target.table_number}`)
    return true
  } catch (error) {
    console.error('Transfer table error:', error)
    notify.error(`Failed to transfer table: ${failureText(error)}`)
    return false
  }
}
