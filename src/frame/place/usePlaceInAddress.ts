import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useRef } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { type AddressedPlace, isSamePlace, pathAt, placeIn } from '@/core/portal/addressedPlace'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { PortalScope } from '@/core/portal/portalScope'
import { useAuth } from '@/core/session/AuthProvider'
import { isOperatorRole } from '@/core/session/operatorRole'
import { notify } from '@/ui/layers/toast'
import { readPlace } from './readPlace'

const placeKey = (userId: string | undefined, { tenantId, branchId }: Partial<AddressedPlace>) => [
  'place',
  userId,
  tenantId,
  branchId,
]

/** The platform as a whole has no id: a step of the browser's history remembers that it was meant. */
const stateOf = ({ type }: PortalScope) => (type === 'global' ? { isWholePlatform: true } : null)

/** Opens a page of the back office at another place. */
export function useOpenAt(): (path: string, scope: PortalScope) => void {
  const navigate = useNavigate()
  const queryClient = useQueryClient()
  const userId = useAuth().user?.id
  return (path, scope) => {
    // Whoever chose it from a list knows its name already, and needn't wait for it.
    if (scope.tenantId) queryClient.setQueryData(placeKey(userId, scope), scope)
    void navigate(pathAt(path, scope), { state: stateOf(scope) })
  }
}

/**
 * Keeps the place on the screen and the one in the address the same. The address wins: a reload, a link and a second
 * tab stay where they were. Links inside the back office name no place and mean the one where they stand; to another
 * one leads `useOpenAt`. `isHere` is false while the address leads somewhere that isn't on the screen yet.
 */
export function usePlaceInAddress() {
  const { context, setContext, isOwnContext } = usePortalContext()
  const { user, userRole } = useAuth()
  const { pathname, search, state, key } = useLocation()
  const navigate = useNavigate()
  const agreed = useRef<Partial<AddressedPlace> | null>(null)
  const rewrittenAt = useRef<string>(undefined)

  const isWholePlatform = state?.isWholePlatform === true && isOperatorRole(userRole)
  const wanted = placeIn(search) ?? (isWholePlatform ? {} : null)
  const isHere = wanted === null || isSamePlace(wanted, context)
  const { data, error, refetch } = useQuery({
    queryKey: placeKey(user?.id, wanted ?? {}),
    queryFn: () => readPlace(user!.id, wanted as AddressedPlace),
    enabled: isOwnContext && !isHere && !isWholePlatform && user !== null,
    staleTime: 0,
  })

  const writeAddress = useEffectEvent(() => {
    agreed.current = context
    rewrittenAt.current = key
    void navigate(pathAt(pathname + search, context), { replace: true, state: stateOf(context) })
  })

  const stay = useEffectEvent(() => {
    const { branchName, tenantName } = context
    writeAddress()
    notify.warning('That place isn’t yours, or no longer exists', {
      description: `You are at ${branchName ?? tenantName ?? 'the platform'}.`,
    })
  })

  const agree = useEffectEvent(() => {
    // The address follows a moment later.
    if (!isOwnContext || rewrittenAt.current === key) return
    if (isHere) {
      if (wanted) agreed.current = wanted
      else writeAddress()
    } else if (agreed.current && isSamePlace(agreed.current, wanted)) {
      // The place was changed without the address, such as by the demo mode.
      writeAddress()
    } else if (isWholePlatform) setContext({ type: 'global' })
    else if (data) setContext(data)
    else if (data === null) stay()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever of this changes may part the two
  useEffect(agree, [isOwnContext, key, context, data])

  return { isHere, error, retry: refetch }
}
