import { getClientKind } from '@/core/shell/platform'
import { isSlipPrinter, loadCachedBranchPrinters } from '@/printing/branchPrinters'
import { needsDialog } from '@/printing/printer'
import { printQueue } from '@/printing/queue/printQueue'
import { chooseReceiptPrinter } from '@/printing/receiptPrinter'
import { printSlip } from '@/printing/slips/printSlip'
import { loadTemplate } from '@/printing/templates/loadTemplate'
import { defaultTemplate } from '@/printing/templates/slipTemplates'
import { withTimeout } from '@/shared/withTimeout'
import { notify } from '@/ui/toast'
import type { Till } from '../till/till'
import { type ZSlipInput, zSlip } from './zSlip'

const DESIGN_LIMIT_MS = 2500

/** The Z-read on paper, and what was sold. It stands on the device by then, so nothing here can undo it. Never fails. */
export async function printZRead(till: Till, input: Omit<ZSlipInput, 'businessName'>): Promise<void> {
  const { session, businessName, receiptPrinters } = till.read().place
  const branchId = session?.branch_id
  const tenantId = session?.customer_id
  if (!branchId) return
  try {
    const design = tenantId
      ? await withTimeout(loadTemplate(tenantId, branchId, 'cashup'), DESIGN_LIMIT_MS).catch(() =>
          defaultTemplate('cashup'),
        )
      : defaultTemplate('cashup')
    const slip = zSlip({ ...input, businessName }, design)
    const cached = loadCachedBranchPrinters(branchId).filter(isSlipPrinter)
    const printers = cached.length > 0 ? cached : receiptPrinters
    const printer = chooseReceiptPrinter(printers, session.terminal_id, getClientKind())
    if (!printer || needsDialog(printer)) return await printSlip(slip)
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
