import { useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { checkPermission, checkPermissions, type PermissionAnswer } from './permissions'

const FRESH_MS = 60_000

const ANSWERS = {
  staleTime: FRESH_MS,
  // Without a connection the device answers. The query cache would otherwise wait for one, and nobody could sell.
  networkMode: 'always',
  // A till stays open for days: what the device remembered must not stand when the backend can be asked again.
  refetchInterval: (query: { state: { data?: PermissionAnswer } }) =>
    query.state.data?.confirmed === false && FRESH_MS,
} as const

/** Whether the signed-in user holds a permission. False until it is known. */
export function usePermission(permission: string, tenantId?: string | null, branchId?: string | null) {
  const userId = useAuth().user?.id
  const { data, isLoading } = useQuery({
    ...ANSWERS,
    queryKey: ['user-permission', userId, permission, tenantId, branchId],
    queryFn: () => checkPermission(userId!, permission, { tenantId, branchId }),
    enabled: Boolean(userId),
  })
  return { hasPermission: data?.granted[permission] ?? false, isLoading }
}

/** The same for many permissions at once. */
export function usePermissions(keys: readonly string[], tenantId?: string | null, branchId?: string | null) {
  const userId = useAuth().user?.id
  const { data, isLoading } = useQuery({
    ...ANSWERS,
    queryKey: ['user-permissions-bulk', userId, keys.join(','), tenantId, branchId],
    queryFn: () => checkPermissions(userId!, keys, { tenantId, branchId }),
    enabled: Boolean(userId) && keys.length > 0,
  })
  const permissions = data?.granted ?? {}
  const hasPermission = (key: string) => permissions[key] ?? false
  return {
    permissions,
    hasPermission,
    hasAny: (...wanted: string[]) => wanted.some(hasPermission),
    hasAll: (...wanted: string[]) => wanted.every(hasPermission),
    isLoading,
  }
}
