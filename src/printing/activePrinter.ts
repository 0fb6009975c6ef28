import { isAndroidTerminal } from '@/core/shell/platform'
import { findInstalledPrinters } from './installedPrinters'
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
  if (printer && usesQz(printer) && !isAndroidTerminal()) void prepareQz()
}

async function prepareQz(): Promise<void> {
  try {
    // It fetches the key that signs its prints without a network, which must be there before the network fails.
    await import('./qz/qzTrayService')
    // No receipt has the time to ask whether its printer is still installed.
    await findInstalledPrinters()
  } catch (error) {
    console.warn('[print] QZ Tray could not be prepared', error)
  }
}

export const getActivePrinter = (): TerminalPrinterConfig | null => activePrinter
