/*
 * Sends one payload of the queue to one branch printer, by the routes that its settings leave
 * open. Off Android the connection is checked first, so a printer with neither a system name nor a
 * usable IP address is refused before anything goes out. A failed send leaves as a
 * `QueuedPrintError`: the message is for the store, and `mayHavePrinted` tells the queue whether a
 * later slip must be marked as a possible copy.
 */
import { isAndroidTerminal } from '@/core/shell/platform'
import type { BranchPrinter } from '../branchPrinters'
import { isKitchenPrinter, isSlipPrinter } from '../branchPrinters'
import { finishKitchenPayload, mayHavePrinted, messageOf, systemNameOf } from '../kitchen/slipPrinter'
import { reachOf } from '../printer'
import { EposError } from '../transports/networkPrinter'
import { NotPrintedError, type PrintKind, sendToPrinter } from '../transports/sendToPrinter'

export class QueuedPrintError extends Error {
  override readonly name = 'QueuedPrintError'

  constructor(
    message: string,
    readonly mayHavePrinted: boolean,
  ) {
    super(message)
  }
}

/** Prints a job of the queue on a printer of the branch, or throws what the store should read about it. */
export async function printOnPrinter(printer: BranchPrinter, payload: string): Promise<void> {
  const systemName = systemNameOf(printer)
  if (!isAndroidTerminal()) checkConnection(printer, systemName)
  const job = { commands: ready(printer, payload), jobName: `Tillora ${printer.printer_type || 'Print'}` }
  // The resolved name goes along, so the sender sees the same one that `kindFor` chose the order
  // by.
  const record = isAndroidTerminal() ? printer : { ...printer, qz_printer_name: systemName }
  try {
    await sendToPrinter(record, job, kindFor(printer.name, systemName))
  } catch (error) {
    throw asQueuedPrintError(error, printer)
  }
}

const kindFor = (name: string, systemName: string | null): PrintKind => ({
  what: 'queued',
  order: systemName ? ['windows', 'qz'] : ['network'],
  android: { timeoutMs: 8000, noPrinter: `No Android printer target is assigned to "${name}".` },
  network: { timeoutMs: 10_000 },
  windows: { timeoutMs: 8000 },
  qz: {
    checkPrinter: true,
    notRunning:
      'QZ Tray agent is not running on this terminal. Start QZ Tray and retry, or switch this printer to Network/Browser to keep printing.',
    noPrinter: 'No QZ Tray printer selected',
  },
})

/**
 * Both refusals carry `mayHavePrinted` false, because nothing has been sent yet.
 */
function checkConnection(printer: BranchPrinter, systemName: string | null): void {
  if (systemName) return
  const { connection, ipAddress } = reachOf(printer)
  if (connection !== 'network_ip' || !ipAddress) {
    throw new QueuedPrintError(
      `Printer "${printer.name}" is set to ${printer.connection_type || 'unconfigured'} but has no QZ Printer Name configured. Use Scan QZ in the print failure window or edit Printers and set the exact Windows printer name. Network printers must use Network/IP with a valid IP address.`,
      false,
    )
  }
  // A printer without a model passes; only a named model that lacks "epson", in whatever case, is
  // refused.
  if (printer.model && !/epson/i.test(printer.model)) {
    throw new QueuedPrintError(
      'Network printing requires Epson ePOS-compatible printer or edge function proxy',
      false,
    )
  }
}

function ready(printer: BranchPrinter, payload: string): string {
  // Trimming comes before finishing, so what the finish appends is never trimmed: twelve line
  // feeds at the end become eight first. A slip printer that isn't a kitchen printer is finished
  // without trimming.
  const slip = isKitchenPrinter(printer) ? sanitizeKitchenPayload(payload) : payload
  return isKitchenPrinter(printer) || isSlipPrinter(printer) ? finishKitchenPayload(slip) : slip
}

/** Some kitchen printers break a full line at its trailing spaces; and a design's spacers shouldn't eat the roll. */
export const sanitizeKitchenPayload = (payload: string): string =>
  payload.replace(/[ \t]+\n/g, '\n').replace(/\n{9,}$/, '\n'.repeat(8))

function asQueuedPrintError(error: unknown, { ip_address }: BranchPrinter): QueuedPrintError {
  // When several routes failed, the last failure words the message, while `mayHavePrinted` is
  // still judged by the whole error.
  const cause = error instanceof NotPrintedError ? [...error.failures.values()].at(-1) : error
  if (!(cause instanceof EposError)) return new QueuedPrintError(messageOf(error), mayHavePrinted(error))
  const messages = {
    refused: `Printer error (code: ${cause.status ?? 'unknown'}) — check paper/cover/cutter`,
    timeout: 'WebSocket connection timeout',
    unreachable: `Cannot connect to printer at ${ip_address}`,
    closed: cause.message,
  }
  return new QueuedPrintError(messages[cause.reason], mayHavePrinted(error))
}
