import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { backendClient } from '@/core/backendClient'
import type { Place } from '@/core/place'
import { type ClientKind, getClientKind } from '@/core/shell/platform'
import type { Row } from '@/core/writes'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { withTimeout } from '@/shared/withTimeout'
import { getActivePrinter, setActivePrinter, type TerminalPrinterConfig } from './activePrinter'
import { loadCachedBranchPrinters, onBranchPrinters } from './branchPrinters'
import { restoreOwnChoice } from './printerChoice'

export type ReceiptPrinter = Row<'branch_printers'>

type PrinterPlace = Omit<Place, 'tenantId'>

const READ_LIMIT_MS = 2500

const storageKey = ({ branchId, terminalId }: PrinterPlace) =>
  `pos.receiptPrinter.${branchId}.${terminalId || 'branch'}`

/** Keeps this terminal's receipt printer the one that the branch has for it, from now on. Returns what ends it. */
export function followReceiptPrinter(place: PrinterPlace): () => void {
  const configure = () =>
    void configureTerminalReceiptPrinter(place, loadCachedBranchPrinters(place.branchId))
  setActivePrinter(null)
  configure()
  const stop = onBranchPrinters(configure)
  void restoreOwnChoice(place.branchId)
  return stop
}

/**
 * Makes one of the branch's printers this terminal's: the one it used last at once, and then whichever the branch has
 * given it since, or somebody has chosen here. `printers` are those that the device knows.
 */
export async function configureTerminalReceiptPrinter(
  place: PrinterPlace,
  printers: readonly ReceiptPrinter[],
): Promise<void> {
  const kind = getClientKind()
  const key = `${storageKey(place)}.${kind}`
  if (!getActivePrinter()) setActivePrinter(readKnown(place, key))
  try {
    // Without waiting where there are any: what was chosen a moment ago is to print already.
    let offered = printers
    if (offered.length === 0 && navigator.onLine) offered = await readPrinters(place.branchId)
    const printer = chooseReceiptPrinter(offered, place.terminalId, kind)
    if (!printer) return
    const config = printerConfig(printer, place)
    const stored = JSON.stringify(config)
    if (stored === JSON.stringify(getActivePrinter())) return
    setActivePrinter(config)
    localStorage.setItem(key, stored)
    logPrinter('Receipt printer configured for this terminal', place, config, 'success')
  } catch (error) {
    console.warn('[POS] Receipt printer config using cached/default:', error)
  }
}

function readKnown(place: PrinterPlace, key: string): TerminalPrinterConfig | null {
  try {
    const stored = localStorage.getItem(key) ?? localStorage.getItem(storageKey(place))
    const config: TerminalPrinterConfig | null = JSON.parse(stored ?? 'null')
    if (!config) return null
    if (config.cacheVersion !== 2) {
      localStorage.removeItem(key)
      return null
    }
    logPrinter('Loaded terminal receipt printer from local cache', place, config, 'info')
    return config
  } catch {
    return null
  }
}

const readPrinters = (branchId: string) =>
  withTimeout(
    selectWithProxyFallback('branch_printers', branchId, () =>
      backendClient.from('branch_printers').select('*').eq('branch_id', branchId),
    ),
    READ_LIMIT_MS,
    'receipt printer config',
  )

type Choice = Pick<
  ReceiptPrinter,
  'assigned_terminal_id' | 'client_kind' | 'qz_printer_name' | 'printer_type' | 'is_active'
>

/** The terminal's own printer before the branch's, and one for this kind of client before one for any. */
export function chooseReceiptPrinter<Printer extends Choice>(
  printers: readonly Printer[],
  terminalId: string | null,
  kind: ClientKind,
): Printer | undefined {
  const isOwn = (printer: Choice) => terminalId !== null && printer.assigned_terminal_id === terminalId
  const isShared = (printer: Choice) => !printer.assigned_terminal_id
  const isForAny = ({ client_kind }: Choice) => !client_kind || client_kind === 'any'
  const rules: ((printer: Choice) => boolean)[] = [
    (printer) => isOwn(printer) && printer.client_kind === kind,
    (printer) => isOwn(printer) && isForAny(printer),
    (printer) => isShared(printer) && printer.client_kind === kind,
    (printer) => isShared(printer) && isForAny(printer) && Boolean(printer.qz_printer_name),
    (printer) => isShared(printer) && isForAny(printer),
  ]
  const usable = printers.filter((printer) => printer.printer_type === 'thermal_slip' && printer.is_active)
  for (const rule of rules) {
    const printer = usable.find(rule)
    if (printer) return printer
  }
  return undefined
}

/** Those that the system knows by name when nobody has given them another. */
const NAMED_CONNECTIONS = ['qz', 'qz_tray', 'usb', 'bluetooth']

/** What a till that prints its receipts on it goes by. */
export function printerConfig(
  printer: Omit<ReceiptPrinter, 'id' | 'created_at'>,
  place: PrinterPlace,
): TerminalPrinterConfig {
  const { name, connection_type, ip_address, port, model, qz_printer_name, receipt_copies } = printer
  const connectionType = connection_type ?? 'browser'
  return {
    connectionType,
    ipAddress: ip_address || undefined,
    port: port || undefined,
    model: model || undefined,
    qzPrinterName:
      qz_printer_name || (NAMED_CONNECTIONS.includes(connectionType) ? name : undefined) || undefined,
    receiptCopies: receipt_copies || 1,
    cacheVersion: 2,
    branchId: place.branchId,
    terminalId: place.terminalId ?? undefined,
  }
}

function logPrinter(
  message: string,
  place: PrinterPlace,
  { connectionType, qzPrinterName }: TerminalPrinterConfig,
  level: 'info' | 'success',
): void {
  const details = { ...place, clientKind: getClientKind(), connectionType, qzPrinterName }
  logTerminalActivity('print', message, details, level)
}
