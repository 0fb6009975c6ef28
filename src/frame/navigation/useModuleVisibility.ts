import { useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { isAdministratorRole } from '../permissions/rightsWatch'
import { usePermissions } from '../permissions/usePermissions'
import { isModuleShown, type ModuleScope, type ModuleSetting, readModuleSettings } from './moduleVisibility'

/** A till's back office stays open for days, and nobody there loads the page anew. */
const FRESH_MS = 5 * 60_000

const NO_ROWS: ModuleSetting[] = []

/** Which pages of the back office a company shows to whom. Administrators see them all: one could lock himself out. */
export function useModuleVisibility() {
  const { tenantId, branchId, type } = usePortalContext().context
  const { user, userRole } = useAuth()
  const isAdministrator = isAdministratorRole(userRole)
  const settings = useQuery({
    queryKey: ['module_visibility_settings', tenantId],
    queryFn: () => readModuleSettings(tenantId!),
    // On a till some of these pages are open with nobody signed in.
    enabled: Boolean(tenantId && user),
    staleTime: FRESH_MS,
    refetchInterval: FRESH_MS,
    retry: 1,
  })
  const rows = settings.data ?? NO_ROWS
  const gates = isAdministrator ? [] : gatesIn(rows)
  const grants = usePermissions(gates, tenantId)
  // One text, so that menus aren't made anew each time a page is drawn.
  const held = gates.filter(grants.mayHold).join(' ')

  const isVisible = useCallback(
    (moduleKey: string | null, scope: ModuleScope, branchId?: string | null) =>
      isAdministrator ||
      isModuleShown(rows, (permission) => held.split(' ').includes(permission), moduleKey, scope, branchId),
    [rows, held, isAdministrator],
  )
  const isVisibleHere = useCallback(
    (moduleKey: string | null) => isVisible(moduleKey, type === 'branch' ? 'branch' : 'hq', branchId),
    [isVisible, type, branchId],
  )
  const isLoading = !isAdministrator && (settings.isLoading || grants.isLoading)
  return { rows, isLoading, isVisible, isVisibleHere }
}

const gatesIn = (rows: readonly ModuleSetting[]): string[] => [
  ...new Set(rows.flatMap(({ required_permission: gate }) => gate ?? [])),
]
