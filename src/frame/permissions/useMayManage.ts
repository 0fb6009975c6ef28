import { useAuth } from '@/core/session/AuthProvider'
import { managerLevel } from '@/device/staff/managerRights'
import type { PermissionKey } from './permissionCatalogue'
import { usePermission } from './usePermissions'

/** Managers keep much of what belongs to a company or a branch without being granted anything. */
export const isManagerRole = (role: string | null): boolean =>
  managerLevel({ roles: [role ?? ''], manager_permissions: [] }) !== null

/**
 * Whether the user may change what belongs to a whole company and is kept by its managers: by his role, or by the
 * right. The backend asks the same; here it spares people buttons that would refuse them.
 */
export function useMayManage(right: PermissionKey, tenantId: string) {
  const { userRole } = useAuth()
  const { hasPermission, isLoading } = usePermission(right, tenantId)
  const isManager = isManagerRole(userRole)
  return { mayManage: isManager || hasPermission, isAsking: !isManager && isLoading }
}
