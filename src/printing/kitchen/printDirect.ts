import { isAndroidTerminal } from '@/core/shell/platform'
import { type PrinterRecord, reachOf } from '../printer'
import { sendToPrinter } from '../transports/sendToPrinter'
import { finishKitchenPayload, systemNameOf } from './slipPrinter'

/** False for those that no device has a way to. */
function hasLocalRoute(printer: PrinterRecord): boolean {
  const { connection, ipAddress } = reachOf(printer)
  return systemNameOf(printer) !== null || (connection === 'network_ip' && ipAddress !== null)
}

/** Tries each way to the printer once, within limits that a waiter can wait for. */
export async function printKitchenSlipDirect(
  printer: PrinterRecord & { name: string },
  payload: string,
  { checkPrinter = false } = {},
): Promise<void> {
  if (!isAndroidTerminal() && !hasLocalRoute(printer)) {
    throw new Error(`No local route for printer ${printer.name}`)
  }
  const systemName = systemNameOf(printer)
  const job = { commands: finishKitchenPayload(payload), jobName: 'Tillora Kitchen Slip' }
  // The Android app reads names of its own out of the record, so it gets it as it is.
  const record = isAndroidTerminal() ? printer : { ...printer, qz_printer_name: systemName }
  await sendToPrinter(record, job, {
    what: 'kitchen',
    order: systemName ? ['windows', 'qz'] : ['network'],
    android: { timeoutMs: 8000, noPrinter: `No Android target is assigned to printer ${printer.name}` },
    network: { timeoutMs: 3000, waitMs: 3500 },
    windows: { timeoutMs: 6000 },
    qz: {
      checkPrinter,
      connectMs: 1500,
      printMs: 3500,
      notRunning: 'QZ Tray is not connected',
      noPrinter: `No local route for printer ${printer.name}`,
    },
  })
}
