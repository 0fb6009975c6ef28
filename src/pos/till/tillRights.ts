import { answerInTime, isLineHanging } from '@/core/connectivity/patience'
import { type GuardedPermission, managerLevel } from '@/device/staff/managerRights'
import { readOfflineRoster } from '@/device/staff/offlineRoster'
import { checkStaffPermissionViaProxy } from '@/terminal/proxy/tillRequests'
import { allowedBy, type PosAuditEntry } from '@/terminal/session/posAudit'
import type { Till, TillDialogs } from './till'

/** All that a till asks about the person who is signed in to the back office. */
export const TILL_PERMISSION_KEYS = [
  'pos_access',
  'process_payment',
  'discount_invoice',
  'discount_product',
  'void_transactions',
  'send_order',
  'resend_order',
  'print_bill',
  'cash_off',
  'exit_pos',
  'setup_cashregister',
  'give_staff_discount',
  'override_max_discount',
  'clear_all_items',
  'save_open_invoice',
  'open_drawer_anytime',
  'open_drawer_after_sale',
  'reopen_closed_invoice',
  'return_item',
  'credit_sale',
  'do_blind_cashup',
  'sell_miscellaneous',
  'add_no_charge',
  'allocate_zero_price',
  'reprint_slip',
  'transfer_invoice',
  'print_waiter_report',
  'view_analytics',
  'do_loyalty_check',
  'apply_price_level',
  'allow_selling_via_lookup',
] as const

export type TillPermission = (typeof TILL_PERMISSION_KEYS)[number]

/**
 * Whether the till offers an action. A signed-in terminal offers them all; what is guarded then goes through
 * `allowAtTill` when somebody wants to do it.
 */
export function hasTillPermission(till: Till, ...anyOf: TillPermission[]): boolean {
  const { session, permissions } = till.read().place
  return Boolean(session?.branch_id) || anyOf.some((key) => permissions[key])
}

export const mayReadReports = (till: Till): boolean =>
  hasTillPermission(till, 'view_analytics', 'print_waiter_report')

/** What allowed an action, as the audit log takes it. */
export type Allowance = NonNullable<PosAuditEntry['override']>

/** As an action of the backend takes it that can't do without. */
export const wordOf = ({ authorizedById: id, approvalId }: Allowance) =>
  id && approvalId ? { approval: { managerId: id, approvalId } } : { staffId: id }

type OverrideTexts = Omit<TillDialogs['managerOverride']['input'], 'permission'> & {
  /** Before a manager is fetched; whoever may do it by himself never comes so far. */
  onAsked?: () => void
}

/** Null when neither the person at the till nor somebody else who may allows it. */
export async function allowAtTill(
  till: Till,
  key: GuardedPermission,
  { onAsked, ...texts }: OverrideTexts = {},
): Promise<Allowance | null> {
  const { activeWaiter } = till.read().staff
  if (activeWaiter && (await staffHolds(till, activeWaiter.id, key))) {
    return {
      method: 'permission',
      authorizedById: activeWaiter.id,
      authorizedByName: activeWaiter.full_name,
    }
  }
  onAsked?.()
  const manager = await till.ask('managerOverride', { ...texts, permission: key })
  return manager && allowedBy(manager, key)
}

/** Never fails: without an answer the roster decides, and without the person on it a manager must. */
export async function staffHolds(till: Till, staffId: string, key: GuardedPermission): Promise<boolean> {
  const branchId = till.read().place.session?.branch_id
  if (!branchId) return false
  if (navigator.onLine && !isLineHanging()) {
    try {
      return await answerInTime(checkStaffPermissionViaProxy(branchId, staffId, key))
    } catch (error) {
      console.warn('[POS] Staff permission check failed:', error)
    }
  }
  const { waiters } = await readOfflineRoster(branchId)
  const person = waiters.find(({ id }) => id === staffId)
  return person !== undefined && managerLevel(person, key) !== null
}

/**
 * The same for what is also offered on the locked screen: the till still knows there who served last, and anybody may
 * stand before it.
 */
export async function allowAtLauncher(
  till: Till,
  key: GuardedPermission,
  texts: OverrideTexts,
): Promise<Allowance | null> {
  if (!till.read().staff.launcherOverlayOpen) return allowAtTill(till, key, texts)
  const manager = await till.ask('managerOverride', { ...texts, permission: key })
  return manager && allowedBy(manager, key)
}

/** To change how this terminal works. */
export const allowSetup = async (till: Till): Promise<boolean> =>
  (await allowAtLauncher(till, 'setup_cashregister', {
    title: 'Change Terminal Settings',
    description: 'Everybody may look and test. Enter a manager PIN to change how this terminal works.',
  })) !== null

/** What the staff do by themselves, and a passer-by at the locked screen may not. */
export async function allowStaffOnly(till: Till): Promise<boolean> {
  const { activeWaiter, launcherOverlayOpen } = till.read().staff
  return (activeWaiter !== null && !launcherOverlayOpen) || allowSetup(till)
}
