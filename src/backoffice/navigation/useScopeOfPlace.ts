import { useLayoutEffect, useRef } from 'react'
import { useLocation } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { PortalScope } from '@/core/portal/portalScope'
import { useAuth } from '@/core/session/AuthProvider'

/** The scope of each place in the browser's history, by who was there. */
const scopes = new Map<string, PortalScope>()

/** For who may no longer work where the browser's Back would lead. */
export const forgetScopesOfPlaces = (): void => scopes.clear()

/** The address doesn't name the scope: without this, Back would open the last page in the wrong back office. */
export function useScopeOfPlace(): void {
  const { context, setContext } = usePortalContext()
  const place = `${useAuth().user?.id} ${useLocation().key}`
  const shown = useRef(context)

  useLayoutEffect(() => {
    const before = scopes.get(place)
    if (before) setContext(before)
    // By now the next scope may be chosen; `shown` is still the one that was on the screen here.
    return () => void scopes.set(place, shown.current)
  }, [place, setContext])
  useLayoutEffect(() => {
    shown.current = context
  }, [context])
}
