import { isAdministratorRole, runsCompany, worksAt } from './rightsWatch'
import { useOwnRights } from './useOwnRights'

/**
 * What somebody may decide for a company: an administrator of the whole decides for all branches, one of a branch for
 * that branch. The backend asks the same.
 */
export function useMayDecide(tenantId: string) {
  const { data: rights, isLoading } = useOwnRights()
  return {
    forCompany: rights != null && runsCompany(rights, tenantId),
    atBranch: (branchId: string) =>
      rights != null &&
      isAdministratorRole(rights.role) &&
      worksAt(rights, { type: 'branch', tenantId, branchId }),
    isAsking: isLoading,
  }
}
