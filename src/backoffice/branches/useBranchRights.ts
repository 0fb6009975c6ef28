import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '../navigation/navigation'
import type { PermissionKey } from '../permissions/permissionCatalogue'
import { mayAdminister, readRights } from '../permissions/rightsWatch'
import { keepsBranches } from './branches'

/** The backend asks again; here it spares people buttons that would refuse them, which differ from branch to branch. */
export function useBranchRights(tenantId: string | undefined) {
  const userId = useAuth().user?.id
  const { data: rights } = useQuery({
    queryKey: ['own-rights', userId],
    queryFn: () => readRights(userId!),
    enabled: userId !== undefined,
  })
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
