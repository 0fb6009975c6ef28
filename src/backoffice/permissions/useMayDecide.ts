import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { isAdministratorRole, readRights, runsCompany, worksAt } from './rightsWatch'

/**
 * What somebody may decide for a company: an administrator of the whole decides for all branches, one of a branch for
 * that branch. The backend asks the same.
 */
export function useMayDecide(tenantId: string) {
  const userId = useAuth().user?.id
  const { data: rights, isLoading } = useQuery({
    queryKey: ['own-rights', userId],
    queryFn: () => readRights(userId!),
    enabled: userId !== undefined,
  })
  return {
    forCompany: rights != null && runsCompany(rights, tenantId),
    atBranch: (branchId: string) =>
      rights != null &&
      isAdministratorRole(rights.role) &&
      worksAt(rights, { type: 'branch', tenantId, branchId }),
    isAsking: isLoading,
  }
}
