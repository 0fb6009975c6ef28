import { useSyncExternalStore } from 'react'
import { getClientKind } from '@/core/shell/platform'
import { type BranchPrinter, loadCachedBranchPrinters, onBranchPrinters } from '../branchPrinters'
import { chooseKitchenPrinter } from '../kitchen/groupItemsByPrinter'
import type { PrinterUse } from '../printerChoice'
import { chooseReceiptPrinter } from '../receiptPrinter'

interface TerminalPrinter {
  use: PrinterUse
  branchId: string | null | undefined
  terminalId: string | null | undefined
}

/** The one that prints at this terminal now, by the rules that its slips go by. */
export function useTerminalPrinter({
  use,
  branchId,
  terminalId = null,
}: TerminalPrinter): BranchPrinter | undefined {
  // Texts are compared by what they say, and the list is read anew each time.
  const found = useSyncExternalStore(onBranchPrinters, () => {
    const printers = branchId ? loadCachedBranchPrinters(branchId) : []
    const printer =
      use === 'thermal_slip'
        ? chooseReceiptPrinter(printers, terminalId, getClientKind())
        : chooseKitchenPrinter(
            printers.filter(({ printer_type }) => printer_type === 'kitchen'),
            terminalId,
          )
    return JSON.stringify(printer)
  })
  return found && JSON.parse(found)
}
