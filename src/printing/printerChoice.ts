import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import {
  callServerFunction,
  type FunctionInput,
  type FunctionReply,
  ServerFunctionError,
} from '@/core/serverFunctions'
import { type ClientKind, getClientKind } from '@/core/shell/platform'
import { notePending } from '@/device/queue/pendingHint'
import type { SyncCounts } from '@/device/queue/queueRecords'
import { getTerminalAuth } from '@/device/terminalAuth'
import { readTerminalSession } from '@/device/terminalSession'
import { newId } from '@/shared/ids'
import { type BranchPrinter, cacheBranchPrinters, loadCachedBranchPrinters } from './branchPrinters'

/*
 * The printers that somebody chooses at a terminal for that terminal. A choice holds at once, also without a line, and
 * over a restart: until the backend has it, it stands over what the backend says.
 */

/** Receipts and the cash drawer, or the kitchen's slips. */
export type PrinterUse = 'thermal_slip' | 'kitchen'

type ConfigRequest = FunctionInput<'terminal-printer-config'>
type SavedPrinter = NonNullable<ConfigRequest['printer']>

/** What is chosen of it: its name, and the way to it. */
export type ChosenPrinter = Omit<SavedPrinter, 'id' | 'client_kind'>

interface WaitingChoice {
  id: string
  kind: typeof KIND
  branchId: string
  terminalId: string
  use: PrinterUse
  printer: BranchPrinter
}

const KIND = 'printer_choice'

export const readWaitingChoices = (): Promise<WaitingChoice[]> =>
  offlineStorage.getByIndex<WaitingChoice>(STORES.TILL_NOTES, 'kind', KIND)

/** The row that is this terminal's own already, for this kind of client. Rows of stations are the office's. */
const isOwn = (printer: BranchPrinter, terminalId: string, use: PrinterUse, client: ClientKind) =>
  printer.assigned_terminal_id === terminalId &&
  printer.printer_type === use &&
  printer.client_kind === client &&
  !printer.assigned_station_id

export interface Choice {
  printer: BranchPrinter
  /** Why the backend doesn't have it yet; null when it has. */
  problem: unknown
}

/** As the branch's list will have it: what it says already of this terminal's printer holds on. */
export function ownPrinter(use: PrinterUse, chosen: ChosenPrinter): BranchPrinter {
  const { branch_id: branchId, terminal_id: terminalId } = readTerminalSession() ?? {}
  if (!branchId || !terminalId) throw new Error('No branch selected')
  const printers = loadCachedBranchPrinters(branchId)
  const client = getClientKind()
  const own = printers.find((printer) => isOwn(printer, terminalId, use, client))
  const shared = printers.find((printer) => printer.printer_type === use && !printer.assigned_terminal_id)
  return {
    id: own?.id ?? newId(),
    branch_id: branchId,
    printer_type: use,
    assigned_terminal_id: terminalId,
    assigned_station_id: null,
    client_kind: client,
    // Who had a merchant's copy still wants one.
    receipt_copies: (own ?? shared)?.receipt_copies ?? 1,
    model: null,
    usb_vendor_id: null,
    is_active: true,
    status: 'online',
    last_heartbeat: null,
    created_at: new Date().toISOString(),
    name: chosen.name,
    connection_type: chosen.connection_type,
    qz_printer_name: chosen.qz_printer_name ?? null,
    ip_address: chosen.ip_address ?? null,
    port: chosen.port ?? null,
  }
}

/** Makes a printer this terminal's own. It prints there from now on, whatever comes of telling the backend. */
export async function choosePrinter(use: PrinterUse, chosen: ChosenPrinter): Promise<Choice> {
  const printer = ownPrinter(use, chosen)
  const { branch_id: branchId, assigned_terminal_id: terminalId } = printer
  const choice: WaitingChoice = {
    id: `${KIND}:${use}`,
    kind: KIND,
    branchId,
    terminalId: terminalId!,
    use,
    printer,
  }
  await offlineStorage.set(STORES.TILL_NOTES, choice)
  notePending()
  cacheBranchPrinters(branchId, inPlaceOf([printer], loadCachedBranchPrinters(branchId)))
  return send(choice).then(
    (saved) => ({ printer: saved ?? printer, problem: null }),
    (problem) => ({ printer, problem }),
  )
}

const inPlaceOf = (own: readonly BranchPrinter[], printers: readonly BranchPrinter[]) => [
  ...own,
  ...printers.filter(
    (printer) =>
      !own.some(
        ({ id, assigned_terminal_id, printer_type, client_kind }) =>
          printer.id === id ||
          isOwn(printer, assigned_terminal_id!, printer_type as PrinterUse, client_kind as ClientKind),
      ),
  ),
]

/** The branch's printers with what was chosen here and the backend doesn't know yet. */
export async function withOwnChoice(
  branchId: string,
  printers: readonly BranchPrinter[],
  types: readonly string[] | null = null,
): Promise<BranchPrinter[]> {
  const session = readTerminalSession()
  const choices = await readWaitingChoices().catch(() => [])
  const own = choices.filter(
    ({ terminalId, use, ...choice }) =>
      choice.branchId === branchId &&
      terminalId === session?.terminal_id &&
      (types === null || types.includes(use)),
  )
  return own.length === 0
    ? [...printers]
    : inPlaceOf(
        own.map(({ printer }) => printer),
        printers,
      )
}

/** Browsers write down late what they keep: a power cut may have brought back the printers of before. */
export async function restoreOwnChoice(branchId: string): Promise<void> {
  const choices = await readWaitingChoices().catch(() => [])
  if (choices.length === 0) return
  cacheBranchPrinters(branchId, await withOwnChoice(branchId, loadCachedBranchPrinters(branchId)))
}

/** Tells the backend what was chosen while it was away. */
export async function sendPrinterChoices(): Promise<SyncCounts> {
  const counts = { synced: 0, failed: 0 }
  for (const choice of await readWaitingChoices()) {
    try {
      await send(choice)
      counts.synced++
    } catch (error) {
      console.warn('[print] the choice of a printer waits on this device', error)
      counts.failed++
    }
  }
  return counts
}

async function send({
  id,
  branchId,
  terminalId,
  use,
  printer,
}: WaitingChoice): Promise<BranchPrinter | null> {
  const { name, connection_type, qz_printer_name, ip_address, port, client_kind } = printer
  const { printer: saved } = await ask({
    action: 'save',
    terminalId,
    branchId,
    printerType: use,
    printer: {
      id: printer.id,
      name,
      connection_type: connection_type as SavedPrinter['connection_type'],
      qz_printer_name,
      ip_address,
      port,
      client_kind: client_kind as SavedPrinter['client_kind'],
    },
  })
  // Somebody may have chosen another one meanwhile.
  const latest = await offlineStorage.get<WaitingChoice>(STORES.TILL_NOTES, id)
  if (JSON.stringify(latest?.printer) !== JSON.stringify(printer)) return saved
  await offlineStorage.delete(STORES.TILL_NOTES, id)
  if (saved && readTerminalSession()?.terminal_id === terminalId) {
    cacheBranchPrinters(branchId, inPlaceOf([saved], loadCachedBranchPrinters(branchId)))
  }
  return saved
}

type Question = Omit<ConfigRequest, 'deviceId' | 'customerId'>

/** In the terminal's name, or in that of the administrator who has taken it over. */
async function ask(question: Question): Promise<FunctionReply<'terminal-printer-config'>> {
  const auth = getTerminalAuth({ branchId: question.branchId, evenIfRefused: true })
  const options = { timeoutMs: 10_000, mustConfirm: true, fallback: 'Cloud save failed' }
  if (auth) {
    try {
      return await callServerFunction('terminal-printer-config', { ...question, ...auth }, options)
    } catch (error) {
      if (!(error instanceof ServerFunctionError) || error.kind !== 'identity') throw error
    }
  }
  return callServerFunction('terminal-printer-config', question, options)
}
