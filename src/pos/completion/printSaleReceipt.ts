/*
 * Prints the receipt of a finished sale within a time limit and tells the cashier when that fails.
 * Success is logged, and for an offline sale also noted on its queued record. A failure goes
 * through `reportFailure`: offline it leads to the Activity Log, online to a "Print Now" button,
 * which can be offered again as often as printing fails. Errors end in this module, so the other
 * jobs that run beside the receipt go on.
 */
import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { viewLogAction } from '@/core/activityLog/viewLog'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { isAndroidTerminal } from '@/core/shell/platform'
import type { QueuedSale } from '@/device/queue/queueRecords'
import { printReceipt, printReceiptViaBrowser } from '@/printing/receipts/printReceipt'
import type { ReceiptData } from '@/sale/receiptData'
import { withTimeout } from '@/shared/withTimeout'
import { notify } from '@/ui/layers/toast'
import type { AcceptedSale, SaleResult } from './acceptedSale'

/** Without a network a printer that is slow is still the only one. */
const PRINT_LIMIT_MS = { online: 7000, offline: 9000 }

/** The change is counted out first, and the customer asks for the receipt then. */
const PRINT_NOW_MS = 20_000

export async function autoPrintReceipt(
  { snapshot, isDrawerOpen }: AcceptedSale,
  { offline, saleId }: SaleResult,
  receipt: ReceiptData,
): Promise<void> {
  const { receiptNumber, orderNumber } = receipt
  logTerminalActivity(
    'print',
    offline ? 'Offline receipt auto-print started' : 'Receipt auto-print started',
    {
      receiptNumber,
      orderNumber: orderNumber ?? null,
      itemCount: snapshot.cart.length,
      total: receipt.total,
      navigatorOnline: navigator.onLine,
    },
  )
  try {
    // The drawer's state is a promise that is waited for here, before the time limit starts to
    // run. Inside the `try`, its failure counts as a failed print.
    const data = { ...receipt, isDrawerOpen: await isDrawerOpen }
    // Offline the browser's print dialog is ruled out as a fallback, and a fast failure is asked
    // for.
    const printing = printReceipt(data, offline ? { skipBrowserFallback: true, fastFail: true } : {})
    const limit = offline ? PRINT_LIMIT_MS.offline : PRINT_LIMIT_MS.online
    await withTimeout(printing, limit, 'receipt auto-print')
  } catch (error) {
    reportFailure(receipt, { offline, saleId, error: (error as Error).message })
    return
  }
  const message = offline ? 'Offline receipt printed locally' : 'Receipt printed'
  logTerminalActivity('print', message, { receiptNumber, saleId }, 'success')
  // Only an offline sale has its printing noted in the queue, after the print has succeeded.
  if (offline) await notePrinted(saleId)
}

function reportFailure(
  receipt: ReceiptData,
  { offline, ...failure }: { offline: boolean; saleId: string; error: string },
): void {
  console.error('Print error:', failure.error)
  const { receiptNumber } = receipt
  const message = offline ? 'Offline receipt print failed' : 'Receipt print failed'
  logTerminalActivity('print', message, { receiptNumber, ...failure }, 'error')
  // Offline the cashier gets the reason and the way to the log, but no button to print again.
  if (offline) {
    notify.warning('Sale completed locally — printer unavailable. Open the Activity Log to see why.', {
      description: failure.error,
      action: viewLogAction(),
      duration: PRINT_NOW_MS,
      closeButton: true,
    })
    return
  }
  offerAnotherTry(receipt, failure.error)
}

function offerAnotherTry(receipt: ReceiptData, description?: string): void {
  // The closure keeps the whole receipt, so printing again needs neither the backend nor the
  // queue.
  notify.info('Receipt saved — use Reprint to print again', {
    description,
    duration: PRINT_NOW_MS,
    closeButton: true,
    action: { label: 'Print Now', onClick: () => void printAgain(receipt) },
  })
}

/** The web view of the Android app has no print dialog: there the printer gets another chance. */
async function printAgain(receipt: ReceiptData): Promise<void> {
  try {
    await (isAndroidTerminal()
      ? printReceipt({ ...receipt, isDrawerOpen: true })
      : printReceiptViaBrowser(receipt))
  } catch (error) {
    // Offers the button anew with the latest error, so a printer that needs paper can be tried
    // until it works.
    offerAnotherTry(receipt, (error as Error).message)
  }
}

async function notePrinted(id: string): Promise<void> {
  try {
    // A sale that is no longer in the queue gives `undefined` here, so no record is made up from
    // the receipt note alone.
    await offlineStorage.update<QueuedSale>(
      STORES.PENDING_SALES,
      [id],
      (queued) => queued && { ...queued, receipt: { printed: true, printed_at: new Date().toISOString() } },
    )
  } catch (error) {
    // The paper is out already: a note that could not be written must not be reported as a failed
    // print.
    console.warn('Could not mark offline sale as printed:', error)
  }
}
