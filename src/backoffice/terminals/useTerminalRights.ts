import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { managerLevel } from '@/terminal/staff/managerRights'
import { mayAdminister, readRights } from '../permissions/rightsWatch'

/** The backend asks again; here it spares people buttons that would refuse them, which differ from branch to branch. */
export function useTerminalRights(tenantId?: string) {
  const userId = useAuth().user?.id
  const { data: rights, isLoading } = useQuery({
    queryKey: ['own-rights', userId],
    queryFn: () => readRights(userId!),
    enabled: userId !== undefined,
  })
  return {
    mayManageAt: (branchId?: string) =>
      rights != null && mayAdminister(rights, 'manage_terminals', { tenantId, branchId }),
    // A launched till works by the rights of its person, and what a till does takes a manager.
    mayLaunch:
      rights?.role != null && managerLevel({ roles: [rights.role], manager_permissions: [] }) !== null,
    isAsking: isLoading,
  }
}
