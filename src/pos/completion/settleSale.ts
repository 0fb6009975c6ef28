import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { probeConnectivity } from '@/core/connectivity/connectivity'
import { ServerFunctionError } from '@/core/serverFunctions'
import { mirrorSaleToCache } from '@/device/history/mirrorSale'
import { offlineSaleRecord } from '@/sale/offlineSale'
import { failureText } from '@/shared/failures/failures'
import { withTimeout } from '@/shared/withTimeout'
import { syncSaleViaProxy } from '@/terminal/proxy/tillRequests'
import { tellOfArrival } from '@/terminal/queue/arrivalNews'
import { keepOfflineSale } from '@/terminal/queue/offlineQueue'
import { forgetArrived, forgetQueued } from '@/terminal/queue/uploadSales'
import { notify } from '@/ui/layers/toast'
import { refreshSyncSummary } from '../till/background'
import type { Till } from '../till/till'
import type { AcceptedSale, SaleReply, SaleResult } from './acceptedSale'
import { finishSale } from './finishSale'
import { nextOfflineNumber } from './offlineNumber'
import { claimSale } from './owedSlips'
import { sendWaitingSoon } from './sendWaiting'

/**
 * The customer waits for the receipt. A sale that takes longer gets a number of the till's own; it may land all the
 * same, and is known by its id when the queue sends it again.
 */
const ANSWER_LIMIT_MS = 7000

const PROBE = { timeoutMs: 5000, recentSuccessMs: 180_000 }

/** Brings an accepted sale to the backend, or leaves it to the queue, and does all that follows. Never fails. */
export async function settleSale(till: Till, sale: AcceptedSale): Promise<void> {
  const claim = claimSale(sale.snapshot.clientSaleId)
  try {
    const reply = sale.reply ?? (await send(till, sale))
    if (reply === SOLD_BEFORE) return await forgetSale(sale)
    const result = reply ? await noteArrival(sale, reply) : await leaveToQueue(till, sale)
    await finishSale(till, sale, result)
  } finally {
    void claim.then((release) => release())
  }
}

/** What a web shop has paid for was rung up on another till meanwhile. No goods and no money have changed hands here. */
const SOLD_BEFORE = 'sold before'

const wasSoldBefore = (error: unknown, { woo_order_ids, pos_payments }: AcceptedSale['rows']): boolean =>
  error instanceof ServerFunctionError &&
  error.reply.code === 'ORDER_SETTLED' &&
  (woo_order_ids ?? []).length > 0 &&
  pos_payments.every(({ payment_method }) => payment_method === 'paid_online')

/** Neither the kitchen nor the customer gets a slip of it. */
async function forgetSale({ queued, snapshot }: AcceptedSale): Promise<void> {
  logTerminalActivity('sale', 'Web order was rung up before', { clientSaleId: snapshot.clientSaleId }, 'warn')
  if (queued) await forgetQueued([{ ...queued, kitchen_owed: undefined, stock_unit_ids: [] }])
}

async function mayBeOnline(till: Till): Promise<boolean> {
  const offlineStatusOnline = till.read().place.isOnline
  if (offlineStatusOnline && navigator.onLine) return true
  if (!(await probeConnectivity(PROBE))) return false
  logTerminalActivity('connectivity', 'Sale path kept ONLINE after live probe', {
    offlineStatusOnline,
    navigatorOnline: navigator.onLine,
  })
  return true
}

/** Null when the backend doesn't hold the sale, or nobody knows whether it does. */
async function send(
  till: Till,
  { record, rows }: AcceptedSale,
): Promise<SaleReply | typeof SOLD_BEFORE | null> {
  if (!(await mayBeOnline(till))) return null
  try {
    const sending = syncSaleViaProxy(record.sale.branch_id, record)
    return await withTimeout(sending, ANSWER_LIMIT_MS, 'sales.insert')
  } catch (error) {
    if (wasSoldBefore(error, rows)) {
      notify.error('Nothing was sold', { description: failureText(error) })
      return SOLD_BEFORE
    }
    console.warn('[POS] Online sale insert failed — queued offline with same client id:', error)
    const isRefused = error instanceof ServerFunctionError && error.kind !== 'connection'
    notify.warning(
      isRefused
        ? 'Sale details queued for sync — continuing receipt print'
        : 'Connection dropped — sale queued and receipt will print locally',
    )
    sendWaitingSoon()
    return null
  }
}

async function noteArrival({ rows, queued, queuedAt }: AcceptedSale, reply: SaleReply): Promise<SaleResult> {
  const { saleId, order_number, invoice_number, loyalty, warning, unsent } = reply
  const soldAt = new Date(reply.sale.created_at ?? queuedAt)
  if (warning) {
    logTerminalActivity('sale', warning, { saleId, orderNumber: order_number }, 'warn')
    if (rows.stock_unit_ids.length > 0) {
      notify.warning('Sale saved, but serial units could not be marked sold — check Serial Lookup.')
    }
  }
  tellOfArrival(rows, reply)
  const known = { id: saleId, order_number, invoice_number, created_at: soldAt.toISOString() }
  await mirrorSaleToCache({ ...rows.sale, ...known }, rows.sale_items, rows.pos_payments)
  // Not before: the device must know of the sale at every moment, or a crash brings its cart back.
  if (queued) await forgetArrived([{ ...queued, sale: { ...queued.sale, order_number } }])
  const numbers = { orderNumber: order_number, invoiceNumber: invoice_number }
  return { offline: false, saleId, ...numbers, soldAt, loyalty, unsent }
}

async function leaveToQueue(till: Till, sale: AcceptedSale): Promise<SaleResult> {
  const { rows, snapshot, queuedAt, capture, tender } = sale
  const orderNumber = await nextOfflineNumber(till.read().place, capture)
  const record = offlineSaleRecord(rows, snapshot, { orderNumber, queuedAt })
  try {
    await keepOfflineSale(record, { isKitchenOwed: true })
  } catch (error) {
    // It stands there since Pay. Only the number on the slip is not written with it.
    console.error('[POS] offline number not kept:', error)
  }
  const { clientSaleId, totals } = snapshot
  const waiting = { ...record.sale, id: clientSaleId, payment_status: 'queued' }
  await mirrorSaleToCache(waiting, rows.sale_items, rows.pos_payments)
  void refreshSyncSummary(till)
  logTerminalActivity(
    'sale',
    `Sale queued OFFLINE — order ${orderNumber}`,
    { clientSaleId, orderNumber, total: totals.total, method: tender.method },
    'warn',
  )
  return { offline: true, saleId: clientSaleId, orderNumber, invoiceNumber: null }
}
