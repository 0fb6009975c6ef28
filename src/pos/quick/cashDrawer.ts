import { Lock } from 'lucide-react'
import { openCashDrawer } from '@/printing/drawer/openCashDrawer'
import { failureText } from '@/shared/failures/failures'
import { notify } from '@/ui/layers/toast'
import type { Till } from '../till/till'
import { auditAtTill } from '../till/tillAudit'
import { type Allowance, allowAtLauncher } from '../till/tillRights'

/** Where on the till somebody wanted the drawer open. */
export type DrawerContext = 'pos_payment_bar_more' | 'terminal_settings' | 'waiter_login_more'

/** Stands below what the printer's program says, which tells a cashier little. */
export const CLOSED_DRAWER_HELP = 'Use its key and check the printer.'

/** Opens the drawer without a sale, for who may do so or with a manager's PIN. */
export async function requestDrawerOpen(till: Till, context: DrawerContext): Promise<void> {
  const { activeWaiter, launcherOverlayOpen } = till.read().staff
  const isAnybodyHere = activeWaiter !== null && !launcherOverlayOpen
  const lack = isAnybodyHere ? "You don't have the 'Open Drawer Anytime' permission. " : ''
  const allowance = await allowAtLauncher(till, 'open_drawer_anytime', {
    title: 'Open Cash Drawer',
    icon: Lock,
    description: `${lack}Enter a manager PIN to open the till outside of a sale. This action will be logged.`,
    onDenied: (reason) => auditAtTill(till, { actionType: 'till_open_denied', context, extra: { reason } }),
  })
  if (allowance) await openDrawer(till, context, allowance)
}

async function openDrawer(till: Till, context: DrawerContext, override: Allowance): Promise<void> {
  try {
    await openCashDrawer()
  } catch (error) {
    notify.error(failureText(error, 'Failed to open drawer'), { description: CLOSED_DRAWER_HELP })
    return
  }
  notify.success(
    context === 'terminal_settings' ? 'Drawer pulse sent — drawer should open' : 'Cash drawer opened',
  )
  auditAtTill(till, { actionType: 'till_opened', context, override })
}
