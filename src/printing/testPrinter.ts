import { type BranchPrinter, isKitchenPrinter } from './branchPrinters'
import { printKitchenSlipDirect } from './kitchen/printDirect'
import { messageOf, systemNameOf } from './kitchen/slipPrinter'
import { readPrintJobs } from './queue/printJobs'
import { printQueue } from './queue/printQueue'
import { reachesPrinter } from './reachesPrinter'
import { printerConfig } from './receiptPrinter'
import { RECEIPT } from './receipts/printReceipt'
import { printerTestSlip } from './testSlips'
import { sendToPrinter } from './transports/sendToPrinter'

export type TestResult =
  /** `byOther`: through the till that the printer hangs on. */
  { printed: true; byOther: boolean } | { printed: false; problem: string }

export type TestedPrinter = Omit<BranchPrinter, 'id' | 'created_at'> & {
  /** Without one it isn't saved yet, and only this device can try it. */
  id?: string
}

/** After the backend has given the test up. */
const ANSWER_LIMIT_MS = 25_000
const LOOK_EVERY_MS = 500

/**
 * Prints a test slip on the road that a sale's slips take to this printer, and says how it ended. What another device
 * reaches goes through the print queue. Never ends in a print dialog, which says nothing about the printer.
 */
export async function testPrinter(
  printer: TestedPrinter,
  slip: string = printerTestSlip(printer),
): Promise<TestResult> {
  try {
    if (!printer.id || (await reachesPrinter(printer))) {
      await printHere(printer, slip)
      return { printed: true, byOther: false }
    }
    return (
      (await printElsewhere(printer.branch_id, printer.id, slip)) ?? {
        printed: false,
        problem: nobody(printer),
      }
    )
  } catch (error) {
    return { printed: false, problem: messageOf(error) }
  }
}

async function printHere(printer: TestedPrinter, slip: string): Promise<void> {
  if (isKitchenPrinter(printer)) return printKitchenSlipDirect(printer, slip, { checkPrinter: true })
  const config = printerConfig(printer, { branchId: printer.branch_id, terminalId: null })
  const job = { commands: slip, jobName: `Tillora Test ${printer.name}` }
  await sendToPrinter(config, job, { ...RECEIPT, what: 'test', qz: { ...RECEIPT.qz, checkPrinter: true } })
}

/** Null when no till has answered. */
async function printElsewhere(
  branchId: string,
  printerId: string,
  payload: string,
): Promise<TestResult | null> {
  const jobId = await printQueue.enqueue({ branchId, printerId, jobType: 'test', payload })
  for (const end = Date.now() + ANSWER_LIMIT_MS; Date.now() < end; ) {
    await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS))
    const [job] = await readPrintJobs(branchId, { jobIds: [jobId] })
    if (job?.status === 'printed') return { printed: true, byOther: true }
    if (job?.status === 'failed') return { printed: false, problem: job.error_message ?? 'It did not print' }
  }
  return null
}

function nobody(printer: TestedPrinter): string {
  const name = printer.assigned_terminal_id ? null : systemNameOf(printer)
  return name
    ? `No till that is switched on knows a printer called "${name}". Choose it at its own till, under Terminal Settings.`
    : 'No till that reaches this printer has answered. Is the till switched on, and signed in?'
}
