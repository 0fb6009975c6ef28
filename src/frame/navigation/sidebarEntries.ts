import type { PermissionKey } from '../permissions/permissionCatalogue'
import { tabPath } from '../tabs/officePage'
import type { NavEntry } from './navigation'
import type { NavMenuItem } from './navMenu'

export interface SidebarItem extends NavMenuItem {
  badge?: number
  badgeVariant?: 'destructive' | 'warning'
  children?: readonly SidebarItem[]
}

const CLIENTS = tabPath('clients')

/** The rights that decide about some of the entries. */
export const rightsIn = (entries: readonly NavEntry[]): PermissionKey[] => [
  ...new Set(
    entries.flatMap((entry) => [entry, ...(entry.children ?? [])]).flatMap(({ right }) => right ?? []),
  ),
]

/** The visible entries without what the user has no right to, and with what waits to be looked at. */
export function sidebarEntries(
  entries: readonly NavEntry[],
  holds: (right: PermissionKey) => boolean,
  expiring: { count: number; expiredCount: number },
): SidebarItem[] {
  const isAllowed = ({ right }: NavMenuItem) => !right || holds(right)
  const withBadge = (item: NavMenuItem): SidebarItem =>
    item.path === CLIENTS && expiring.count > 0
      ? {
          ...item,
          badge: expiring.count,
          badgeVariant: expiring.expiredCount > 0 ? 'destructive' : 'warning',
        }
      : item

  return entries.filter(isAllowed).flatMap((entry) => {
    if (!entry.children) return entry
    const children = entry.children.filter(isAllowed).map(withBadge)
    return children.length > 0 ? { ...entry, children } : []
  })
}
