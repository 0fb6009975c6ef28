import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { useAuth } from '@/core/session/AuthProvider'

const FRESH_MS = 60_000

async function readMenuLock(tenantId: string) {
  const { data } = await backendClient
    .rpc('menu_lock', { _customer_id: tenantId })
    .maybeSingle()
    .throwOnError()
  return data
}

/**
 * Whether head office keeps the company's menu to itself and the user is not of head office. The backend refuses his
 * writes; here it spares him the buttons.
 */
export function useMenuLock(tenantId: string | null | undefined) {
  const userId = useAuth().user?.id
  const { data, isLoading } = useQuery({
    queryKey: ['menu-lock', tenantId, userId],
    queryFn: () => readMenuLock(tenantId!),
    enabled: Boolean(tenantId && userId),
    staleTime: FRESH_MS,
  })
  const controlLevel = data?.control_level ?? 'branch'
  const locked = controlLevel === 'franchisor' && !data?.is_head_office
  return {
    locked,
    controlLevel,
    isFranchisor: data?.is_head_office ?? false,
    reason: locked ? 'Menu locked by Head Office — view only' : undefined,
    isLoading,
  }
}
