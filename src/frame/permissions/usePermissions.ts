import { type QueryFunctionContext, useQuery } from '@tanstack/react-query'
import { useAuth } from '@/core/session/AuthProvider'
import { checkPermission, checkPermissions, LATER_LIMIT_MS, type PermissionAnswer } from './permissions'

const FRESH_MS = 60_000
const ASK_AGAIN_MS = 1000

interface Answer extends PermissionAnswer {
  /** How often the backend has been asked in vain since it answered last. */
  unanswered: number
}

const ANSWERS = {
  staleTime: FRESH_MS,
  // Without a connection the device answers. The query cache would otherwise wait for one, and nobody could sell.
  networkMode: 'always',
  // A till stays open for days: what the device remembered must not stand when the backend can be asked again.
  refetchInterval: (query: { state: { data?: Answer } }) => {
    const unanswered = query.state.data?.unanswered
    return unanswered ? Math.min(ASK_AGAIN_MS * 2 ** (unanswered - 1), FRESH_MS) : false
  },
} as const

async function ask(
  { client, queryKey }: QueryFunctionContext,
  check: (limitMs?: number) => Promise<PermissionAnswer>,
): Promise<Answer> {
  const before = client.getQueryData<Answer>(queryKey)?.unanswered ?? 0
  const answer = await check(before ? LATER_LIMIT_MS : undefined)
  return { ...answer, unanswered: answer.confirmed ? 0 : before + 1 }
}

/** Whether the signed-in user holds a permission. False until it is known, and only the backend can say that he doesn't. */
export function usePermission(permission: string, tenantId?: string | null, branchId?: string | null) {
  const userId = useAuth().user?.id
  const { data, isLoading } = useQuery({
    ...ANSWERS,
    queryKey: ['user-permission', userId, permission, tenantId, branchId],
    queryFn: (context) =>
      ask(context, (limitMs) => checkPermission(userId!, permission, { tenantId, branchId }, limitMs)),
    enabled: Boolean(userId),
  })
  const hasPermission = data?.granted[permission] ?? false
  return { hasPermission, isLoading: isLoading || (data?.confirmed === false && !hasPermission) }
}

/** The same for many permissions at once. A till begins with what the device remembers, so that isn't waited for. */
export function usePermissions(keys: readonly string[], tenantId?: string | null, branchId?: string | null) {
  const userId = useAuth().user?.id
  const { data, isLoading } = useQuery({
    ...ANSWERS,
    queryKey: ['user-permissions-bulk', userId, keys.join(','), tenantId, branchId],
    queryFn: (context) =>
      ask(context, (limitMs) => checkPermissions(userId!, keys, { tenantId, branchId }, limitMs)),
    enabled: Boolean(userId) && keys.length > 0,
  })
  const permissions = data?.granted ?? {}
  const hasPermission = (key: string) => permissions[key] ?? false
  return {
    permissions,
    hasPermission,
    /** True until the backend has said no. For menus: what isn't there is taken for missing. */
    mayHold: (key: string) => isLoading || data?.confirmed === false || hasPermission(key),
    hasAny: (...wanted: string[]) => wanted.some(hasPermission),
    hasAll: (...wanted: string[]) => wanted.every(hasPermission),
    isLoading,
  }
}
