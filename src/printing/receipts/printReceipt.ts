import type { ReceiptData } from '@/sale/receiptData'
import { downloadFile } from '@/shared/files'
import { getActivePrinter, type TerminalPrinterConfig } from '../activePrinter'
import { connectionOf } from '../connection'
import { printDebugLog } from '../printDebugLog'
import { usesQz } from '../printer'
import { NotPrintedError, type PrintKind, sendToPrinter } from '../transports/sendToPrinter'
import { generateReceiptCommands } from './receiptCommands'

export interface PrintReceiptOptions {
  /** Leaves out the logo where it costs time. For tills without a network. */
  fastFail?: boolean
  /** The same, and no print dialog for a terminal without a printer. */
  skipBrowserFallback?: boolean
}

const MAX_COPIES = 5

export const RECEIPT: PrintKind = {
  what: 'receipt',
  order: ['network', 'windows', 'qz'],
  android: {
    timeoutMs: 8000,
    noPrinter:
      'No Android receipt printer is assigned. Open Terminal Settings and select a Bluetooth, USB or network printer.',
  },
  network: { waitMs: 3500 },
  windows: { timeoutMs: 8000 },
  qz: {
    onlyFor: (printer) => !printer || usesQz(printer),
    connectMs: 1800,
    defaultPrinterMs: 2000,
    logoMs: 5000,
    printMs: 5000,
    notRunning: (status) => `QZ Tray is not running on this terminal (status=${status})`,
    noPrinter: 'No QZ Tray printer selected and no OS default printer set',
  },
}

/** Without a network there is no second way, so the one there is gets longer. */
const FAST_RECEIPT: PrintKind = {
  ...RECEIPT,
  android: { ...RECEIPT.android, timeoutMs: 12_000 },
  windows: { timeoutMs: 12_000 },
  qz: { ...RECEIPT.qz, connectMs: 5000, defaultPrinterMs: 1800, logoMs: undefined, printMs: 15_000 },
}

const copiesOf = (printer: TerminalPrinterConfig | null) =>
  Math.min(Math.max(Math.floor(Number(printer?.receiptCopies)) || 1, 1), MAX_COPIES)

/**
 * Prints a receipt in its copies on this terminal's own printer. Resolves when the last one has been handed over;
 * the error of a copy that no way takes ends it, and what was printed before stays printed.
 */
export async function printReceipt(data: ReceiptData, options: PrintReceiptOptions = {}): Promise<void> {
  const printer = getActivePrinter()
  const copies = copiesOf(printer)
  const { skipBrowserFallback = false } = options
  const fastFail = Boolean(options.fastFail || skipBrowserFallback)
  printDebugLog.append('printReceipt.start', 'printReceipt() invoked', {
    receiptNumber: data.receiptNumber,
    copies,
    fastFail,
    skipBrowserFallback,
    navigatorOnline: navigator.onLine,
    hasConfig: printer !== null,
    connectionType: printer?.connectionType ?? null,
    qzPrinterName: printer?.qzPrinterName ?? null,
    ipAddress: printer?.ipAddress ?? null,
    hasLogo: Boolean(data.logoUrl),
  })
  for (let copy = 1; copy <= copies; copy++) {
    const copyLabel = copy === 1 ? 'MERCHANT COPY' : 'CUSTOMER COPY'
    const labelled = copies === 1 ? data : { ...data, copyLabel: data.copyLabel ?? copyLabel }
    const job = {
      commands: generateReceiptCommands(labelled),
      jobName: `Tillora Receipt ${data.receiptNumber} (${copy}/${copies})`,
      label: `Copy ${copy}/${copies}`,
      logoUrl: data.logoUrl,
    }
    try {
      await sendToPrinter(printer, job, fastFail ? FAST_RECEIPT : RECEIPT)
    } catch (error) {
      if (!(error instanceof NotPrintedError)) throw error
      await printInDialog(labelled, job.label, printer, skipBrowserFallback, error)
    }
  }
  printDebugLog.append('printReceipt.done', 'printReceipt() complete')
}

/** The last way, and none for a thermal printer: its receipts would come out of whatever printer the dialog names. */
async function printInDialog(
  receipt: ReceiptData,
  label: string,
  printer: TerminalPrinterConfig | null,
  skipBrowserFallback: boolean,
  { failures }: NotPrintedError,
): Promise<void> {
  const qzError = failures.get('qz')?.message
  const isBrowserPrinter = printer !== null && connectionOf(printer) === 'browser'
  if (!isBrowserPrinter && (printer || skipBrowserFallback)) {
    const message = 'Browser fallback skipped for configured thermal printer'
    printDebugLog.append('fallback.skipped', message, { qzError, skipBrowserFallback }, 'warn')
    const way = qzError ? `QZ Tray print failed: ${qzError}` : 'No local printer available (offline)'
    // "Out of paper" first: that is what the cashier can mend.
    const reasons = [failures.get('network')?.message, failures.get('windows')?.message, way]
    throw new Error(reasons.filter(Boolean).join(' — '))
  }
  printDebugLog.append('browser.try', 'Falling back to browser print dialog')
  try {
    await printReceiptViaBrowser(receipt)
  } catch (error) {
    printDebugLog.append(
      'printReceipt.allFailed',
      'All print methods failed',
      { qzError, browserError: String(error) },
      'error',
    )
    throw new Error(
      qzError
        ? `Receipt could not be printed. QZ Tray error: ${qzError}. Browser fallback also failed.`
        : 'No printer available. Please configure a receipt printer in Terminal Settings.',
    )
  }
  if (qzError) {
    const message = 'Browser fallback succeeded after QZ failure'
    printDebugLog.append('browser.okAfterQzFail', message, { qzError }, 'warn')
  } else printDebugLog.append('browser.ok', `${label} sent via browser print`)
}

export async function printReceiptViaBrowser(data: ReceiptData): Promise<void> {
  const { printReceiptHtml } = await import('./receiptPage')
  await printReceiptHtml(data)
}

/** For a receipt that no printer takes: its commands as a file. */
export function downloadReceiptAsText(data: ReceiptData): void {
  downloadFile(`receipt-${data.receiptNumber}.txt`, generateReceiptCommands(data))
}
