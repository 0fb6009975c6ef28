import { isAndroidTerminal } from '@/core/shell/platform'
import { readTerminalSession } from '@/device/terminalSession'
import { type BranchPrinter, loadCachedBranchPrinters } from './branchPrinters'
import { isInstalled } from './installedPrinters'
import { systemNameOf } from './kitchen/slipPrinter'
import { reachOf } from './printer'
import { canReachNetwork } from './transports/localNetwork'

export type ReachedPrinter = Pick<
  BranchPrinter,
  | 'branch_id'
  | 'name'
  | 'assigned_terminal_id'
  | 'connection_type'
  | 'ip_address'
  | 'port'
  | 'qz_printer_name'
>

/**
 * Whether this device prints on it by itself. Sales, tests, retries and the print queue all go by this answer: what
 * hangs on another device is left to that one. Only terminals print. A manager's laptop, which may stand at his home,
 * would use up the attempts.
 */
export async function reachesPrinter(printer: ReachedPrinter): Promise<boolean> {
  const session = readTerminalSession()
  if (!session || session.branch_id !== printer.branch_id) return false
  const { connection, ipAddress } = reachOf(printer)
  const owner = printer.assigned_terminal_id
  // Also when it is set up wrong or unplugged: nobody else can find out.
  if (owner === session.terminal_id) return true
  const systemName = systemNameOf(printer)
  if (connection === 'network_ip' && ipAddress && (isAndroidTerminal() || !systemName)) {
    return isAndroidTerminal() || canReachNetwork()
  }
  if (owner) return false
  // No device has a way to it, and the first that tries says so.
  if (!systemName) return true
  // What has no address is paired with one Android device, and nobody knows with which.
  return !isAndroidTerminal() && isInstalled(systemName)
}

/** The branch's printers that this device prints on. */
export async function reachablePrinters(branchId: string): Promise<BranchPrinter[]> {
  const printers = loadCachedBranchPrinters(branchId)
  const reached = await Promise.all(printers.map(reachesPrinter))
  return printers.filter((_, at) => reached[at])
}
