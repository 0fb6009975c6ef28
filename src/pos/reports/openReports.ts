import type { Till } from '../till/till'
import { allowAtLauncher, staffHolds } from '../till/tillRights'

/** What the branch takes is nobody's business who has no right to it, though anybody may stand at its till. */
const MANAGER = {
  title: 'Open Reports',
  description: 'They show what this branch takes. Enter the PIN of somebody who may see that.',
}

/** Whether the person at the till sees the branch's takings without a manager. */
export async function mayReadTakings(till: Till): Promise<boolean> {
  const { activeWaiter } = till.read().staff
  if (!activeWaiter) return false
  const rights = ['view_analytics', 'print_waiter_report'] as const
  const held = await Promise.all(rights.map((right) => staffHolds(till, activeWaiter.id, right)))
  return held.includes(true)
}

export async function openSalesReports(till: Till): Promise<void> {
  const mayRead = !till.read().staff.launcherOverlayOpen && (await mayReadTakings(till))
  if (mayRead || (await allowAtLauncher(till, 'view_analytics', MANAGER))) void till.ask('salesReports')
}

export async function openShiftReport(till: Till): Promise<void> {
  if (await allowAtLauncher(till, 'print_waiter_report', MANAGER)) void till.ask('shiftReport')
}
