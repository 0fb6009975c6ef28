import { getTerminalAuth } from '@/device/terminalAuth'
import { askForBranch } from '@/device/terminalProxy'
import { type BranchPrinter, cacheBranchPrinters } from '../branchPrinters'
import { withOwnChoice } from '../printerChoice'

/** The branch's active printers, in the name of the terminal or of whoever is signed in. */
export async function fetchBranchPrintersViaProxy(
  branchId: string,
  printerTypes: string[] | null = null,
): Promise<BranchPrinter[]> {
  const terminalAuth = getTerminalAuth({ branchId })
  const options = { fallback: 'proxy printer fetch failed' }
  const { printers } = await askForBranch(
    'list_branch_printers',
    branchId,
    terminalAuth,
    { printerTypes },
    options,
  )
  return withOwnChoice(branchId, printers ?? [], printerTypes)
}

/** Tills in a browser download no catalogue by themselves, and need the printers on the device all the same. */
export async function refreshBranchPrinters(branchId: string): Promise<void> {
  cacheBranchPrinters(branchId, await fetchBranchPrintersViaProxy(branchId))
}
