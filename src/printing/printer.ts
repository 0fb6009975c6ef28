import { connectionOf, type WithConnection } from './connection'

/** What the records of a printer say about how to reach it: the branch's rows and the terminal's own choice. */
export interface PrinterRecord extends WithConnection {
  name?: string | null
  /** What Windows and QZ Tray call it, or a target of the Android app. */
  qz_printer_name?: string | null
  qzPrinterName?: string | null
  ip_address?: string | null
  ipAddress?: string | null
  port?: number | null
}

const trimmed = (text: string | null | undefined) => text?.trim() || null

export function reachOf(printer: PrinterRecord) {
  return {
    connection: connectionOf(printer),
    name: trimmed(printer.name),
    systemName: trimmed(printer.qz_printer_name ?? printer.qzPrinterName),
    ipAddress: trimmed(printer.ip_address ?? printer.ipAddress),
    port: Number(printer.port) || null,
  }
}

/** Nobody stands there to answer it when a slip comes out of the queue. */
export function needsDialog(printer: PrinterRecord): boolean {
  const { connection, systemName } = reachOf(printer)
  return connection === 'browser' && !systemName
}

/** On a desktop QZ Tray reaches every printer that the system knows by a name. */
export function usesQz(printer: PrinterRecord): boolean {
  const { connection, systemName } = reachOf(printer)
  return systemName !== null || ['qz_tray', 'usb', 'bluetooth'].includes(connection ?? '')
}
