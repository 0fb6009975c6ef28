import { type BranchPrinter, isKitchenPrinter } from '../branchPrinters'
import { needsDialog } from '../printer'
import { reachesPrinter } from '../reachesPrinter'
import { printTestPage } from '../receipts/testPage'
import { testPrinter } from '../testPrinter'

interface Trial {
  /** A print dialog says nothing of the printer. */
  outcome: 'printed' | 'failed' | 'asked'
  text: string
}

/** Tries a printer of the branch from wherever somebody sits, and says how it ended. */
export async function tryPrinter(printer: BranchPrinter): Promise<Trial> {
  const { name, model } = printer
  const failed = (problem: string): Trial => ({
    outcome: 'failed',
    text: `${name} did not print: ${problem}`,
  })
  // No till prints on it then, and the wait for one would end in the wrong advice.
  if (!printer.is_active) return failed('It is switched off. Edit it, switch "Active" on, and test it again.')
  // Receipts and reports take the dialog too. The kitchen's slips can't: nobody stands there to answer it.
  if (needsDialog(printer) && !isKitchenPrinter(printer)) {
    printTestPage(name, model || 'Generic')
    return { outcome: 'asked', text: 'Print dialog opened — select your printer' }
  }
  if (navigator.onLine === false && !(await reachesPrinter(printer))) {
    return failed('This device has no connection to the till that prints on it.')
  }
  const result = await testPrinter(printer)
  if (!result.printed) return failed(result.problem)
  const through = result.byOther ? ', through the till that reaches it' : ''
  return { outcome: 'printed', text: `${name} has printed a test slip${through}` }
}
