import { getClientKind } from '@/core/shell/platform'
import type { ReceiptData } from '@/sale/receiptData'
import { isSlipPrinter } from '../branchPrinters'
import { needsDialog } from '../printer'
import { printersOf } from '../printers/printerRecord'
import { chooseReceiptPrinter } from '../receiptPrinter'
import { printReceiptHtml } from '../receipts/receiptPage'
import { testPrinter } from '../testPrinter'

/**
 * Prints on the branch's receipt printer, by the till that reaches it, what its customers would get. A branch whose
 * tills all print in a browser's dialog gets that one. Says how it ended.
 */
export async function printSample(branchId: string, receipt: ReceiptData, commands: string): Promise<string> {
  const all = await printersOf(branchId).queryFn()
  const printers = all.filter(
    (printer) => printer.is_active && isSlipPrinter(printer) && !needsDialog(printer),
  )
  const printer = chooseReceiptPrinter(printers, null, getClientKind()) ?? printers[0]
  if (!printer) {
    await printReceiptHtml(receipt)
    return 'Print dialog opened'
  }
  const result = await testPrinter(printer, commands)
  if (!result.printed) throw new Error(`${printer.name} did not print: ${result.problem}`)
  return `Printed on ${printer.name}`
}
