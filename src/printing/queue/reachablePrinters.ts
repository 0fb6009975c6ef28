import { isAndroidTerminal } from '@/core/shell/platform'
import { canNativePrint, listSystemPrinters } from '@/core/shell/printBridge'
import { readTerminalSession } from '@/terminal/terminalSession'
import { type BranchPrinter, loadCachedBranchPrinters } from '../branchPrinters'
import { systemNameOf } from '../kitchen/slipPrinter'
import { reachOf } from '../printer'
import { resolveAndroidPrinterTarget } from '../transports/android'

/**
 * The branch's printers that this terminal has a way to. It takes over jobs of other tills only for these: it would
 * use up their attempts on a printer that hangs on another till's cable.
 */
export async function reachablePrinters(branchId: string): Promise<BranchPrinter[]> {
  const me = readTerminalSession()?.terminal_id
  const printers = loadCachedBranchPrinters(branchId).filter(
    ({ assigned_terminal_id }) => !assigned_terminal_id || assigned_terminal_id === me,
  )
  if (isAndroidTerminal()) return printers.filter((printer) => androidTarget(printer) !== null)
  const installed = printers.some(systemNameOf) ? await installedPrinters() : []
  return printers.filter((printer) => {
    const systemName = systemNameOf(printer)
    if (systemName) return installed.includes(systemName.toLowerCase())
    const { connection, ipAddress } = reachOf(printer)
    // Browsers let no page that came encrypted open the plain connections that printers speak.
    return connection === 'network_ip' && ipAddress && globalThis.location?.protocol !== 'https:'
  })
}

function androidTarget(printer: BranchPrinter): string | null {
  try {
    // What has no address of its own is paired with one device, and nobody knows with which.
    return reachOf(printer).connection === 'network_ip' || printer.assigned_terminal_id
      ? resolveAndroidPrinterTarget(printer)
      : null
  } catch {
    return null
  }
}

async function installedPrinters(): Promise<string[]> {
  const names = canNativePrint() ? (await listSystemPrinters()).map(({ name }) => name) : await qzPrinters()
  return names.map((name) => name.toLowerCase())
}

/** Only where QZ Tray runs already: nobody asked this till to start a connection. */
async function qzPrinters(): Promise<string[]> {
  const { qzTrayService } = await import('../qz/qzTrayService')
  return qzTrayService.isConnected() ? qzTrayService.discoverPrinters() : []
}
