import type { FunctionReply } from '@/core/serverFunctions'

/**
 * What doesn't come with the terminal: whoever stands at it must hold the right himself, or somebody who may allows the
 * one action with his PIN.
 */
export const GUARDED_PERMISSIONS = [
  'override_max_discount',
  'void_transactions',
  'return_item',
  'add_no_charge',
  'allocate_zero_price',
  'reopen_closed_invoice',
  'open_drawer_anytime',
  'resend_order',
  'print_waiter_report',
  'view_analytics',
  'allow_selling_via_lookup',
  'setup_cashregister',
] as const

export type GuardedPermission = (typeof GUARDED_PERMISSIONS)[number]

/** The grants that the roster of a device carries. Tills of an earlier release know the others. */
export const OFFLINE_MANAGER_PERMISSIONS = [
  ...GUARDED_PERMISSIONS,
  'manage_settings',
  'manage_staff',
  'manage_terminals',
  'exit_pos',
  'manage_users',
  'manage_branches',
  'process_refunds',
] as const

/** What managers alone may allow: nobody is granted these. The backend knows them by the same names. */
type ManagersRight =
  | 'cancel_print_jobs'
  | 'capture_past_day'
  | 'change_payment_type'
  | 'close_day'
  | 'correct_count'
  | 'decide_missed_days'
  | 'edit_online_order'
  | 'exclude_terminal'
  | 'manage_day_end'
  | 'open_closed_day'

/** What a dialog asks for. The manager's word counts for that alone. */
export type ApprovablePermission = (typeof OFFLINE_MANAGER_PERMISSIONS)[number] | ManagersRight

export type ManagerLevel = FunctionReply<'verify-manager-override'>['level']

/** The first that applies holds. */
const LEVELS: [ManagerLevel, string[]][] = [
  ['Admin', ['global_admin', 'super_admin']],
  ['Customer Admin', ['customer_admin']],
  ['Branch Manager', ['branch_manager']],
  [
    'Manager',
    ['regional_manager', 'franchisee_admin', 'finance_manager', 'brand_manager', 'hr_admin', 'hr_manager'],
  ],
]

/**
 * As what somebody may allow an action; null for who may not. Managers by role may allow all of them, and others what
 * they hold the right to. Where no right is named, it takes a manager.
 */
export function managerLevel(
  staff: { roles: string[]; manager_permissions: string[] },
  permission?: ApprovablePermission,
): ManagerLevel | null {
  const byRole = LEVELS.find(([, roles]) => roles.some((role) => staff.roles.includes(role)))
  if (byRole) return byRole[0]
  return permission && staff.manager_permissions.includes(permission) ? 'Manager' : null
}
