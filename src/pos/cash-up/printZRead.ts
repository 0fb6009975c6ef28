/*
 * Turns a finished count into a Z-read slip and gets it to a printer. The slip design comes from
 * the tenant's template or the default one, and the printer from the branch's cached list or the
 * till's own. Depending on that printer, the slip is printed directly or queued as a job, and a
 * failure ends in a message to the cashier.
 */
import { getClientKind } from '@/core/shell/platform'
import { isSlipPrinter, loadCachedBranchPrinters } from '@/printing/branchPrinters'
import { needsDialog } from '@/printing/printer'
import { printQueue } from '@/printing/queue/printQueue'
import { chooseReceiptPrinter } from '@/printing/receiptPrinter'
import { printSlip } from '@/printing/slips/printSlip'
import { loadTemplate } from '@/printing/templates/loadTemplate'
import { defaultTemplate, type SlipTemplate } from '@/printing/templates/slipTemplates'
import { withTimeout } from '@/shared/withTimeout'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'
import { type ZSlipInput, zSlip } from './zSlip'

const DESIGN_LIMIT_MS = 2500

/** What was paid out is taken off this sum, and its name has to say so. */
function namePayouts({ blocks, ...design }: SlipTemplate): SlipTemplate {
  // Builds a new design and leaves the loaded one as it was. Only a row with exactly this label is
  // renamed.
  return {
    ...design,
    blocks: blocks.map((block) =>
      block.type === 'row' && block.left === 'Turnover + Float:'
        ? { ...block, left: 'Turnover+Float-Payouts:' }
        : block,
    ),
  }
}

/** The Z-read on paper, and what was sold. It stands on the device by then, so nothing here can undo it. Never fails. */
export async function printZRead(
  till: Till,
  input: Omit<ZSlipInput, 'businessName' | 'terminalCode'>,
): Promise<void> {
  const { session, businessName, receiptPrinters } = till.read().place
  const branchId = session?.branch_id
  const tenantId = session?.customer_id
  if (!branchId) return
  try {
    // A template that fails to load or takes longer than 2.5 seconds gives way to the default, so
    // the slip isn't held up by it.
    const design = tenantId
      ? await withTimeout(loadTemplate(tenantId, branchId, 'cashup'), DESIGN_LIMIT_MS).catch(() =>
          defaultTemplate('cashup'),
        )
      : defaultTemplate('cashup')
    const isPaidOut = input.report.drawer.drawerPayoutsTotal > 0
    const slip = zSlip(
      { ...input, businessName, terminalCode: session.terminal_code ?? null },
      isPaidOut ? namePayouts(design) : design,
    )
    const cached = loadCachedBranchPrinters(branchId).filter(isSlipPrinter)
    const printers = cached.length > 0 ? cached : receiptPrinters
    const printer = chooseReceiptPrinter(printers, session.terminal_id, getClientKind())
    // The await keeps a failed print inside this try; a bare return would pass the rejection on to
    // the caller.
    if (!printer || needsDialog(printer)) return await printSlip(slip)
    // Waits only until the job is queued, not until it is on paper.
    await printQueue.enqueue({
      branchId,
      printerId: printer.id,
      jobType: 'report',
      payload: slip.commands,
    })
  } catch (error) {
    console.warn('[cash-up] Z-report not printed:', error)
    notify.error(error, { description: 'The count is saved. The Z-report prints when the printer is ready.' })
  }
}
