import { isOperatorRole } from '@/backoffice/navigation/navigation'
import { holdsAt } from '@/backoffice/permissions/permissions'
import type { Rights } from '@/backoffice/permissions/rightsWatch'
import { isManagerRole } from '@/backoffice/permissions/useMayManage'

/** Papers and leave of people; and their pay, with all that tells it. Managers hold both by their role. */
export type HrRight = 'manage_staff' | 'pay_staff'

/**
 * Whether somebody holds a right over the people of a store, or with `null` over those of head office, which takes work
 * for the whole company. The row rules ask the same.
 */
export function holdsHrRight(
  { role, assignments, grants }: Rights,
  right: HrRight,
  tenantId: string,
  branchId: string | null,
): boolean {
  if (isOperatorRole(role)) return true
  return assignments.some((work) => {
    if (work.customer_id !== tenantId || (work.branch_id && work.branch_id !== branchId)) return false
    if (isManagerRole(role)) return true
    return grants.some(
      (grant) =>
        grant.permission === right &&
        holdsAt(grant, { tenantId, branchId }) &&
        (branchId !== null || grant.branch_id === null),
    )
  })
}
