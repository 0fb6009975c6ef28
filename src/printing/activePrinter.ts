import { isAndroidTerminal } from '@/core/shell/platform'
import { usesQz } from './printer'

/** The receipt printer of this terminal. */
export interface TerminalPrinterConfig {
  connectionType: string
  qzPrinterName?: string | null
  ipAddress?: string | null
  port?: number | null
  model?: string | null
  receiptCopies?: number | null
  cacheVersion?: 2
  branchId?: string
  terminalId?: string
}

let activePrinter: TerminalPrinterConfig | null = null

/** The till's start and the terminal's printer settings set it. They also keep it on the device. */
export function setActivePrinter(printer: TerminalPrinterConfig | null): void {
  activePrinter = printer
  // It fetches the key that signs its prints without a network, which must be there before the network fails.
  if (printer && usesQz(printer) && !isAndroidTerminal()) import('./qz/qzTrayService').catch(() => {})
}

export const getActivePrinter = (): TerminalPrinterConfig | null => activePrinter
