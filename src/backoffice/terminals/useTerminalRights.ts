import { managerLevel } from '@/device/staff/managerRights'
import { mayAdminister } from '@/frame/permissions/rightsWatch'
import { useOwnRights } from '@/frame/permissions/useOwnRights'

/** The backend asks again; here it spares people buttons that would refuse them, which differ from branch to branch. */
export function useTerminalRights(tenantId?: string) {
  const { data: rights, isLoading } = useOwnRights()
  return {
    mayManageAt: (branchId?: string) =>
      rights != null && mayAdminister(rights, 'manage_terminals', { tenantId, branchId }),
    // A launched till works by the rights of its person, and what a till does takes a manager.
    mayLaunch:
      rights?.role != null && managerLevel({ roles: [rights.role], manager_permissions: [] }) !== null,
    isAsking: isLoading,
  }
}
