import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow } from '@/device/backendClock'
import { readBranchUsesKds, setBranchUsesKds } from '@/device/kitchen/kdsUsage'
import { noteKitchenTold, type QueuedSale } from '@/device/queue/queueRecords'
import { reportPrintIssue } from '@/printing/kitchen/reportPrintIssue'
import type { KitchenTicket } from '@/sale/kitchenTicket'
import { clockTime } from '@/shared/clockTime'
import { withTimeout } from '@/shared/withTimeout'
import { syncSaleViaProxy } from '@/terminal/proxy/tillRequests'
import { keepOfflineSale } from '@/terminal/queue/offlineQueue'
import { forgetArrived } from '@/terminal/queue/uploadSales'
import type { Till } from '../till/till'
import { nextOfflineNumber } from './offlineNumber'
import { hasKitchen, printKitchenAfterPayment } from './printKitchen'

/*
 * A page may end between Pay and the slips of the sale, by a reload or a power cut. The sale is in the books then, and
 * the kitchen has never heard of it: the till's next start tells it.
 */

/** As long as the print queue still prints a slip. */
const LATEST_MS = 30 * 60_000

/** The slip says which order it is: a number is worth some seconds. */
const NUMBER_LIMIT_MS = 7000

/** Resolves to what gives the sale free, once no other page is at it. A page that ends lets go by itself. */
export function claimSale(clientSaleId: string): Promise<() => void> {
  return new Promise((claimed) => {
    const hold = () => new Promise<void>((release) => claimed(release))
    const free = () => claimed(() => {})
    if (navigator.locks) navigator.locks.request(`tillora.sale.${clientSaleId}`, hold).catch(free)
    else free()
  })
}

export async function printOwedSlips(till: Till): Promise<void> {
  const branchId = till.read().place.session?.branch_id
  const sales = await offlineStorage.getAll<QueuedSale>(STORES.PENDING_SALES)
  const owed = sales.filter((sale) => sale.kitchen_owed && sale.sale.branch_id === branchId)
  if (!branchId || owed.length === 0) return
  // The till that has just started doesn't know it yet, and a butchery would get slips from its receipt printer.
  setBranchUsesKds(branchId, await readBranchUsesKds(branchId).catch(() => true))
  for (const { id } of owed) {
    const release = await claimSale(id)
    try {
      await printOwed(till, id)
    } finally {
      release()
    }
  }
}

async function printOwed(till: Till, id: string): Promise<void> {
  const sale = await offlineStorage.get<QueuedSale>(STORES.PENDING_SALES, id)
  // Another page was at it, and has finished.
  if (!sale?.kitchen_owed) return
  if (sale.kitchen_ticket && hasKitchen(sale.sale.branch_id)) await tellLate(till, sale, sale.kitchen_ticket)
  await noteKitchenTold(id)
}

async function tellLate(till: Till, sale: QueuedSale, ticket: KitchenTicket): Promise<void> {
  const { orderNumber, offline } = await numberOf(till, sale, ticket)
  if (backendNow().getTime() - Date.parse(ticket.sentAt) < LATEST_MS) {
    await printKitchenAfterPayment({ ...ticket, orderNumber }, { offline, mayBeCopy: true })
    return
  }
  const problem = `Kitchen: paid at ${clockTime(ticket.sentAt)}, and the till went off before the slip was printed`
  reportPrintIssue([problem], orderNumber)
}

/** The number that the customer's receipt shows, if he has got one. */
async function numberOf(till: Till, sale: QueuedSale, ticket: KitchenTicket) {
  const { order_number: known, branch_id } = sale.sale
  if (known) return { orderNumber: known, offline: !sale.synced }
  try {
    const sending = syncSaleViaProxy(branch_id, sale)
    const { order_number } = await withTimeout(sending, NUMBER_LIMIT_MS, 'number of an earlier sale')
    await forgetArrived([{ ...sale, sale: { ...sale.sale, order_number } }])
    return { orderNumber: order_number ?? ticket.orderNumber, offline: false }
  } catch (error) {
    console.warn('[POS] earlier sale not sent:', error)
  }
  if (sale.synced) return { orderNumber: ticket.orderNumber, offline: true }
  const orderNumber = await nextOfflineNumber(till.read().place, null)
  const numbered = { ...sale.sale, order_number: orderNumber }
  const record = { ...sale, sale: numbered, kitchen_ticket: { ...ticket, orderNumber } }
  await keepOfflineSale(record, { isKitchenOwed: true })
  return { orderNumber, offline: true }
}
