import { useQuery } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { notify } from '@/ui/layers/toast'
import { isPlaceDeleted } from './readPlace'

const ASK_EVERY_MS = 60_000

/**
 * Takes whoever runs a company, or the platform, out of a branch that was deleted: their rights stay as they were, and
 * its empty lists would look like lost data.
 */
export function useLeaveDeletedPlace(): void {
  const { context, setContext, chooseAgain, isOwnContext } = usePortalContext()
  const { tenantId, tenantName, branchId, branchName } = context
  const { user, userRole } = useAuth()
  const { data: isDeleted } = useQuery({
    queryKey: ['place-deleted', user?.id, tenantId, branchId],
    queryFn: () => isPlaceDeleted(user!.id, { tenantId: tenantId!, branchId }),
    enabled: isOwnContext && user !== null && tenantId !== undefined,
    staleTime: 0,
    refetchInterval: ASK_EVERY_MS,
  })

  const leave = useEffectEvent(async () => {
    if (isOperatorRole(userRole)) setContext({ type: 'global' })
    else await chooseAgain()
    notify.warning(`${branchName ?? tenantName ?? 'This place'} no longer exists`)
  })
  useEffect(() => {
    if (isDeleted) void leave()
  }, [isDeleted])
}
