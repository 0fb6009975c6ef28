import type { LucideIcon } from 'lucide-react'
import type { PortalScope } from '@/core/portal/portalScope'
import { isOperatorRole } from '@/core/session/operatorRole'
import type { CompanyOptionKey } from '@/device/options/companyOptionsRegistry'
import type { PortalKind } from '../tabs/officePage'
import { ADMIN_NAV_MENU } from './adminMenu'
import { BRANCH_NAV_MENU } from './branchMenu'
import { CUSTOMER_NAV_MENU } from './customerMenu'
import type { NavMenuGroup, NavMenuItem } from './navMenu'

/** A top-level entry of the sidebar and the palette: a page, or a group of pages. */
export interface NavEntry extends NavMenuItem {
  children?: readonly NavMenuItem[]
}

const MENUS: Record<PortalKind, readonly NavMenuGroup[]> = {
  branch: BRANCH_NAV_MENU,
  customer: CUSTOMER_NAV_MENU,
  admin: ADMIN_NAV_MENU,
}

export const getMenuForPortal = (portal: PortalKind): readonly NavMenuGroup[] => MENUS[portal]

export const menuForRole = (portal: PortalKind, role: string | null): readonly NavMenuGroup[] =>
  MENUS[portal].filter((group) => !group.role || group.role === role)

/** The icon under which a portal's menu lists a page; none where it lists it no longer. */
export const iconInMenu = (portal: PortalKind, path: string): LucideIcon | undefined =>
  MENUS[portal].flatMap(({ items }) => items).find((item) => item.path === path)?.icon

export function resolvePortalKind(scopeType: PortalScope['type'], role: string | null): PortalKind {
  if (scopeType === 'global' && isOperatorRole(role)) return 'admin'
  return scopeType === 'branch' ? 'branch' : 'customer'
}

export function flattenMenuForNavigation(menu: readonly NavMenuGroup[]): NavEntry[] {
  return menu.flatMap(({ label, icon, path, flat, requiresOption, items }) => {
    const first = items[0]
    if (!first) return []
    if (flat) return [...items]
    const standsFor = items.find((item) => item.path === path) ?? first
    return {
      title: label,
      path: path ?? first.path,
      icon: icon ?? first.icon,
      ...(standsFor.right && { right: standsFor.right }),
      ...(requiresOption && { requiresOption }),
      children: items,
    }
  })
}

export const getNavigationEntries = (scopeType: PortalScope['type'], role: string | null): NavEntry[] =>
  flattenMenuForNavigation(menuForRole(resolvePortalKind(scopeType, role), role))

/** One line a group, for whoever explains the system in words. */
export const menusToText = (menu: readonly NavMenuGroup[]): string =>
  menu.map(({ label, items }) => `${label}: ${items.map(({ title }) => title).join(', ')}`).join('\n')

/** What a company sees: entries with the features it has, whose pages exist. A group without any is gone. */
export function visibleEntries(
  entries: readonly NavEntry[],
  hasOption: (key: CompanyOptionKey) => boolean,
  canOpen: (path: string, item: NavMenuItem) => boolean,
): NavEntry[] {
  const passes = ({ requiresOption, hiddenWhenOption }: NavMenuItem) =>
    (!requiresOption || hasOption(requiresOption)) && !(hiddenWhenOption && hasOption(hiddenWhenOption))
  const isOffered = (item: NavMenuItem) => passes(item) && canOpen(item.path, item)

  const standsAlone = ({ path }: NavMenuItem) =>
    entries.some((entry) => !entry.children && entry.path === path)

  return entries.flatMap((entry) => {
    if (!entry.children) return isOffered(entry) ? entry : []
    const children = entry.children.filter(isOffered)
    // Nor does a group offer anything that only repeats what stands beside it.
    return passes(entry) && !children.every(standsAlone) ? { ...entry, children } : []
  })
}
