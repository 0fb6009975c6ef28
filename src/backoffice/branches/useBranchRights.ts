import { isOperatorRole } from '@/core/session/operatorRole'
import type { PermissionKey } from '@/frame/permissions/permissionCatalogue'
import { mayAdminister } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'
import { keepsBranches } from './branches'

/** The backend asks again; here it spares people buttons that would refuse them, which differ from branch to branch. */
export function useBranchRights(tenantId: string | undefined) {
  const { data: rights } = useOwnRights()
  const mayAt = (right: PermissionKey) => (branch: { id: string; customer_id: string }) =>
    rights != null && mayAdminister(rights, right, { tenantId: branch.customer_id, branchId: branch.id })
  return {
    mayOpenNew: rights != null && (tenantId ? keepsBranches(rights, tenantId) : isOperatorRole(rights.role)),
    mayDelete: (branch: { customer_id: string }) =>
      rights != null && keepsBranches(rights, branch.customer_id),
    mayKeep: mayAt('manage_branches'),
    maySetUpTerminals: mayAt('manage_terminals'),
  }
}
