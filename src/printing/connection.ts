export type PrinterConnection = 'browser' | 'usb' | 'network_ip' | 'bluetooth' | 'qz_tray'

/** The pages that save printers have two names for the same connection. Every way of printing asks here. */
const CONNECTION_NAMES: Record<string, PrinterConnection> = { network: 'network_ip', qz: 'qz_tray' }

export interface WithConnection {
  connection_type?: string | null
  connectionType?: string | null
}

export function connectionOf(printer: WithConnection): PrinterConnection | null {
  const name = (printer.connection_type ?? printer.connectionType)?.toLowerCase()
  return name ? (CONNECTION_NAMES[name] ?? (name as PrinterConnection)) : null
}
