import { ESC_POS } from '../escpos/commands'
import { type PrinterRecord, reachOf } from '../printer'

/*
 * What kitchen routing and the print queue know alike about the branch's printers.
 */

const NAMED_BY_SYSTEM = ['qz_tray', 'usb', 'bluetooth']

/** What Windows and QZ Tray call the printer. Where nobody has said, a local one goes by its name in the branch. */
export function systemNameOf(printer: PrinterRecord): string | null {
  const { connection, name, systemName } = reachOf(printer)
  return systemName ?? (connection && NAMED_BY_SYSTEM.includes(connection) ? name : null)
}

/** Adds the feed and the cut that slips come without. A second cut would leave an empty strip behind. */
export function finishKitchenPayload(payload: string): string {
  if (payload.includes(ESC_POS.CUT_PAPER_FEED)) return payload
  return `${payload}${payload.endsWith('\n') ? '' : '\n'}\n\n${ESC_POS.CUT_PAPER_FEED}`
}

export const messageOf = (error: unknown): string =>
  (error instanceof Error ? error.message : String(error ?? '')) || 'Unknown error'
