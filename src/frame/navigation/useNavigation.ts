import { useQuery } from '@tanstack/react-query'
import { useCallback, useMemo } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import type { PortalScope } from '@/core/portal/portalScope'
import { useAuth } from '@/core/session/AuthProvider'
import { useCompanyOptions } from '@/device/options/useCompanyOptions'
import { mayOpenPart } from '../permissions/managesAt'
import { useOwnRights } from '../permissions/useOwnRights'
import { useOpenAt } from '../place/usePlaceInAddress'
import { tabPath } from '../tabs/officePage'
import { hasOfficePage, pagesWithoutUse } from '../tabs/officeTabs'
import { moduleOfPath } from './moduleVisibility'
import { getNavigationEntries, resolvePortalKind, visibleEntries } from './navigation'
import { useModuleVisibility } from './useModuleVisibility'

/** Whether a link leads to a page of the back office that the user is in. Who offers a link asks here first. */
export function useCanOpen(): (path: string) => boolean {
  const { type } = usePortalContext().context
  const portal = resolvePortalKind(type, useAuth().userRole)
  const { isVisibleHere } = useModuleVisibility()
  return useCallback(
    (path) => hasOfficePage(portal, path, type === 'franchisee') && isVisibleHere(moduleOfPath(path)),
    [portal, type, isVisibleHere],
  )
}

/** Gives a tab's path; nothing where the user's back office lacks or hides the page, so that no link leads there. */
export function useTabLink(): (key: string) => string | undefined {
  const canOpen = useCanOpen()
  return (key) => (canOpen(tabPath(key)) ? tabPath(key) : undefined)
}

/** The same for a button: gives what opens the tab. */
export function useTabOpener(): (key: string) => (() => void) | undefined {
  const navigate = useNavigate()
  const linkTo = useTabLink()
  return (key) => {
    const path = linkTo(key)
    return path ? () => void navigate(path) : undefined
  }
}

/**
 * Moves the user to another scope. The page that is open stays so where the scope has it too, but as a step of its own:
 * Back leads to where the user was, and not out of the application.
 */
export function useScopeSwitch(): (scope: PortalScope) => void {
  const openAt = useOpenAt()
  const { pathname, search } = useLocation()
  const { context } = usePortalContext()
  const { userRole } = useAuth()
  return (scope) => {
    const page = pathname + search
    const portal = resolvePortalKind(scope.type, userRole)
    const isThere = hasOfficePage(portal, page, scope.type === 'franchisee')
    if (isThere && isSameScope(scope, context)) return
    openAt(isThere ? page : tabPath('overview'), scope)
  }
}

export const isSameScope = (one: PortalScope, other: PortalScope): boolean =>
  one.type === other.type &&
  one.tenantId === other.tenantId &&
  one.branchId === other.branchId &&
  one.franchiseeId === other.franchiseeId

/** The menu of the back office that the user is in. */
export function useNavigation() {
  const { type, tenantId, branchId } = usePortalContext().context
  const { userRole } = useAuth()
  const { isEnabled } = useCompanyOptions()
  const canOpen = useCanOpen()
  const { data: rights } = useOwnRights()
  const { data: useless } = useQuery({
    queryKey: ['own-rights', 'pages-without-use', rights, tenantId, branchId],
    queryFn: () => pagesWithoutUse({ rights: rights!, tenantId, branchId }),
    enabled: Boolean(rights),
  })
  const entries = useMemo(
    () =>
      visibleEntries(
        getNavigationEntries(type, userRole),
        // Asked without a branch: a branch's own choice hides no page from the company's menu.
        (key) => isEnabled(key),
        (path, { part }) =>
          canOpen(path) &&
          !useless?.includes(moduleOfPath(path) ?? '') &&
          (!part || !rights || mayOpenPart(rights, part, { tenantId, branchId })),
      ),
    [type, userRole, isEnabled, canOpen, useless, rights, tenantId, branchId],
  )
  return { entries, canOpen }
}
