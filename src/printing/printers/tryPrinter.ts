import type { Said } from '@/ui/layers/toast'
import { type BranchPrinter, isKitchenPrinter } from '../branchPrinters'
import { systemNameOf } from '../kitchen/slipPrinter'
import { needsDialog } from '../printer'
import { reachesPrinter } from '../reachesPrinter'
import { printTestPage } from '../receipts/testPage'
import { hasNativePrinters } from '../setup/foundPrinters'
import { testPrinter } from '../testPrinter'
import { hasSystemName, isNetworkPrinter } from './printerRecord'

type Trial = Exclude<Said, string> & {
  /** A print dialog says nothing of the printer. */
  outcome: 'printed' | 'failed' | 'asked'
}

/** Tries a printer of the branch from wherever somebody sits, and says how it ended. */
export async function tryPrinter(printer: BranchPrinter): Promise<Trial> {
  const { name, model } = printer
  const failed = (problem: string, what = `${name} did not print`): Trial => ({
    outcome: 'failed',
    title: `${what}: ${problem}`,
  })
  // No till prints on it then, and the wait for one would end in the wrong advice.
  if (!printer.is_active) return failed('It is switched off. Edit it, switch "Active" on, and test it again.')
  // Receipts and reports take the dialog too. The kitchen's slips can't: nobody stands there to answer it.
  if (needsDialog(printer) && !isKitchenPrinter(printer)) {
    printTestPage(name, model || 'Generic')
    return { outcome: 'asked', title: 'Print dialog opened — select your printer' }
  }
  if (navigator.onLine === false && !(await reachesPrinter(printer))) {
    return failed('This device has no connection to the till that prints on it.')
  }
  const result = await testPrinter(printer)
  if (!result.printed) {
    const action = { label: 'Browser fallback', onClick: () => printTestPage(name, model || 'Generic') }
    const isByTray = hasSystemName(printer) && !hasNativePrinters() && (await reachesPrinter(printer))
    return { ...failed(result.problem, isByTray ? 'QZ Tray print failed' : undefined), action }
  }
  const done = `${name} has printed a test slip`
  if (result.byOther) return { outcome: 'printed', title: `${done}, through the till that reaches it` }
  return { outcome: 'printed', title: roadText(printer), description: done }
}

function roadText(printer: BranchPrinter): string {
  if (isNetworkPrinter(printer)) return 'Test page sent to network printer'
  if (hasNativePrinters()) return 'Test print sent'
  return `Test print sent via QZ Tray to ${systemNameOf(printer) ?? printer.name}`
}
