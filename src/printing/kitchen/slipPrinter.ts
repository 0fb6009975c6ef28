import { TimeoutError } from '@/shared/withTimeout'
import { type BranchPrinter, isKitchenPrinter, isSlipPrinter } from '../branchPrinters'
import { ESC_POS } from '../escpos/commands'
import { type PrinterRecord, reachOf } from '../printer'
import { EposError } from '../transports/networkPrinter'
import { NotPrintedError } from '../transports/sendToPrinter'

/*
 * What kitchen routing and the print queue know alike about the branch's printers.
 */

const NAMED_BY_SYSTEM = ['qz_tray', 'usb', 'bluetooth']

/** What Windows and QZ Tray call the printer. Where nobody has said, a local one goes by its name in the branch. */
export function systemNameOf(printer: PrinterRecord): string | null {
  const { connection, name, systemName } = reachOf(printer)
  return systemName ?? (connection && NAMED_BY_SYSTEM.includes(connection) ? name : null)
}

export type SlipPrinter = Pick<BranchPrinter, 'printer_type' | 'is_active'> & PrinterRecord

/** Where slips may be moved to. Nobody looks for an order among labels and reports, or answers a print dialog for it. */
export const takesSlips = (printer: SlipPrinter): boolean =>
  printer.is_active !== false &&
  (isKitchenPrinter(printer) || isSlipPrinter(printer)) &&
  (systemNameOf(printer) !== null || reachOf(printer).connection === 'network_ip')

/** Adds the feed and the cut that slips come without. A second cut would leave an empty strip behind. */
export function finishKitchenPayload(payload: string): string {
  if (payload.includes(ESC_POS.CUT_PAPER_FEED)) return payload
  return `${payload}${payload.endsWith('\n') ? '' : '\n'}\n\n${ESC_POS.CUT_PAPER_FEED}`
}

/** Stands above an order that prints again, or a dish could be cooked twice. */
export const POSSIBLE_COPY = `${ESC_POS.INIT}${ESC_POS.ALIGN_CENTER}${ESC_POS.BOLD_ON}** POSSIBLE COPY **\nCHECK BEFORE YOU MAKE IT${ESC_POS.BOLD_OFF}\n\n`

/** A printer or QZ Tray that had the slip already when it fell silent. */
export function mayHavePrinted(error: unknown): boolean {
  if (error instanceof NotPrintedError) return [...error.failures.values()].some(mayHavePrinted)
  return error instanceof EposError ? error.mayHavePrinted : error instanceof TimeoutError
}

export const messageOf = (error: unknown): string =>
  (error instanceof Error ? error.message : String(error ?? '')) || 'Unknown error'
