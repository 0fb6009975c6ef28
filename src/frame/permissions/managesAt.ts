import type { PartialPlace } from '@/core/place'
import { isOperatorRole } from '@/core/session/operatorRole'
import type { PagePart } from '../tabs/officePage'
import type { PermissionKey } from './permissionCatalogue'
import { holdsAt } from './permissions'
import type { Rights } from './rightsWatch'
import { isManagerRole } from './useMayManage'

/**
 * Whether somebody has by his role, or holds, what a right of managers guards: at a branch, or with null for the whole
 * company, which takes work without a branch. The row rules ask the same.
 */
export function managesAt(
  { role, assignments, grants }: Rights,
  right: PermissionKey,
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

/** Whether a part of a page leads to anything, where the user is or, at head office, in one of his branches. */
export function mayOpenPart(
  rights: Rights,
  part: Pick<PagePart, 'rights' | 'companyWide'>,
  { tenantId, branchId = null }: PartialPlace,
): boolean {
  const branches = branchId ? [] : [...rights.assignments, ...rights.grants].map((each) => each.branch_id)
  const places = part.companyWide ? [null] : [branchId, ...branches]
  return part.rights.some((right) => places.some((place) => managesAt(rights, right, tenantId ?? '', place)))
}
