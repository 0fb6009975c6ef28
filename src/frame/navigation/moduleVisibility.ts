import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import { readAllPages } from '@/core/readPages'
import { tabOfPath } from './currentPage'
import type { NavMenuGroup } from './navMenu'

/** Head office has one choice for itself; branches have one for all, and may each have their own. */
export type ModuleScope = 'hq' | 'branch'

export type ModuleSetting = Pick<
  Tables<'module_visibility_settings'>,
  'id' | 'module_key' | 'scope' | 'branch_id' | 'visible' | 'required_permission'
>

export interface NavigationModule {
  groupLabel: string
  title: string
  moduleKey: string
}

/** Everybody arrives on the first, and on the second a hidden module is brought back. */
const NEVER_HIDDEN = ['overview', 'module-visibility']

export const canBeHidden = (moduleKey: string): boolean => !NEVER_HIDDEN.includes(moduleKey)

/** The page that a menu's path opens, without its parts: "hr&hr=employees" is "hr". */
export const moduleOfPath = (path: string): string | null => tabOfPath(path)?.split('&')[0] || null

/** What a menu offers, each module once in a group. */
export function listNavigationModules(menu: readonly NavMenuGroup[]): NavigationModule[] {
  const modules = new Map<string, NavigationModule>()
  for (const { label: groupLabel, items } of menu) {
    for (const { title, path } of items) {
      const moduleKey = moduleOfPath(path)
      const place = `${groupLabel} ${moduleKey}`
      if (moduleKey && !modules.has(place)) modules.set(place, { groupLabel, title, moduleKey })
    }
  }
  return [...modules.values()]
}

/** The choice that was made for exactly this place. */
export const settingAt = (
  settings: readonly ModuleSetting[],
  moduleKey: string,
  scope: ModuleScope,
  branchId: string | null,
): ModuleSetting | undefined =>
  settings.find((row) => row.module_key === moduleKey && row.scope === scope && row.branch_id === branchId)

/** A branch's own choice, else that for its portal, else the module is shown. */
export function isModuleShown(
  settings: readonly ModuleSetting[],
  holds: (permission: string) => boolean,
  moduleKey: string | null,
  scope: ModuleScope,
  branchId?: string | null,
): boolean {
  if (!moduleKey || !canBeHidden(moduleKey)) return true
  const setting =
    (scope === 'branch' && branchId && settingAt(settings, moduleKey, scope, branchId)) ||
    settingAt(settings, moduleKey, scope, null)
  if (!setting) return true
  return setting.visible && (!setting.required_permission || holds(setting.required_permission))
}

export const readModuleSettings = (tenantId: string): Promise<ModuleSetting[]> =>
  readAllPages((from, to) =>
    backendClient
      .from('module_visibility_settings')
      .select('id, module_key, scope, branch_id, visible, required_permission')
      .eq('tenant_id', tenantId)
      .order('id')
      .range(from, to),
  )
