import type { ManagerOverrideReply } from '../proxy/actions'

/** The grants that make somebody a manager at a till, whatever the role. */
export const OFFLINE_MANAGER_PERMISSIONS = [
  'manage_settings',
  'manage_staff',
  'manage_terminals',
  'override_max_discount',
  'exit_pos',
  'manage_users',
  'manage_branches',
  'void_transactions',
  'process_refunds',
] as const

export type ManagerLevel = ManagerOverrideReply['level']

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

/** Null for somebody who can't approve anything. */
export function managerLevel(staff: { roles: string[]; manager_permissions: string[] }): ManagerLevel | null {
  const byRole = LEVELS.find(([, roles]) => roles.some((role) => staff.roles.includes(role)))
  if (byRole) return byRole[0]
  const granted = OFFLINE_MANAGER_PERMISSIONS.some((key) => staff.manager_permissions.includes(key))
  return granted ? 'Manager' : null
}
