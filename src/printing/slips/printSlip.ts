import { isAndroidTerminal } from '@/core/shell/platform'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { getActivePrinter } from '../activePrinter'
import { printDebugLog } from '../printDebugLog'
import { type PrinterRecord, reachOf } from '../printer'
import { type PrintKind, sendToPrinter } from '../transports/sendToPrinter'

const SLIP: PrintKind = {
  what: 'slip',
  order: ['network', 'windows', 'qz'],
  android: {
    timeoutMs: 8000,
    noPrinter:
      'No Android receipt printer is assigned. Open Terminal Settings and select a Bluetooth, USB or network printer.',
  },
  network: {},
  windows: { timeoutMs: 8000 },
  qz: {
    onlyFor: usesQz,
    checkPrinter: true,
    notRunning: 'QZ Tray is not running on this terminal',
    noPrinter: 'No QZ Tray printer selected',
  },
}

function usesQz(printer: PrinterRecord | null): boolean {
  if (!printer) return true
  const { connection, systemName } = reachOf(printer)
  return systemName !== null || connection === 'qz_tray'
}

export interface Slip {
  commands: string
  /** The same slip as a page, or what draws it where that takes more than the printer needs. */
  html: string | (() => Promise<string>)
  jobName: string
}

/** Prints on this terminal's receipt printer, or through the print dialog where there is one. */
export async function printSlip({ commands, html, jobName }: Slip): Promise<void> {
  try {
    await sendToPrinter(getActivePrinter(), { commands, jobName }, SLIP)
  } catch (error) {
    // The web view of the app has no dialog: the slip would be lost, and nobody told.
    if (isAndroidTerminal()) throw error
    printDebugLog.append('slip.browser', `${jobName}: falling back to browser print dialog`, error, 'warn')
    printHtmlInHiddenFrame(typeof html === 'string' ? html : await html())
  }
}
