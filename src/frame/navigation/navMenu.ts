import { LayoutDashboard, type LucideIcon, Users } from 'lucide-react'
import type { CompanyOptionKey } from '@/device/options/companyOptionsRegistry'
import type { PermissionKey } from '../permissions/permissionCatalogue'
import { type PagePart, type PortalKind, tabPath } from '../tabs/officePage'
import { findTab, isCommandCentre } from '../tabs/officeTabs'

export interface NavMenuItem {
  title: string
  path: string
  icon: LucideIcon
  /** What else people call it. */
  words?: string
  /** Shown only to companies with the feature. */
  requiresOption?: CompanyOptionKey
  /** Shown only to companies without the feature. */
  hiddenWhenOption?: CompanyOptionKey
  /** Shown only to who holds the right. */
  right?: PermissionKey
  /** A part of a page, shown only to whom it leads to anything. */
  part?: PagePart
}

interface NavGroup<Item> {
  label: string
  icon?: LucideIcon
  /** The page that the group stands for; its first item's where it names none. */
  path?: string
  /** Its items stand by themselves, without a heading. */
  flat?: true
  requiresOption?: CompanyOptionKey
  /** For people of this role alone. */
  role?: string
  items: readonly Item[]
}

export type NavMenuGroup = NavGroup<NavMenuItem>

/** A page that this menu calls something else, or offers under a condition of the menu's own. */
type PageHere = { key: string } & Partial<Pick<NavMenuItem, 'title' | 'icon' | 'hiddenWhenOption'>>

/** What a menu names: a page by its key, or an address that is no page of the back office. */
type MenuEntry = string | PageHere | NavMenuItem

/** A portal's menu. What it says of a page comes from the page's own row. */
export function menuOf(portal: PortalKind, groups: readonly NavGroup<MenuEntry>[]): readonly NavMenuGroup[] {
  return groups.map((group) => ({ ...group, items: group.items.map((entry) => itemOf(portal, entry)) }))
}

function itemOf(portal: PortalKind, entry: MenuEntry): NavMenuItem {
  if (typeof entry !== 'string' && 'path' in entry) return entry
  const { key, ...here } = typeof entry === 'string' ? { key: entry } : entry
  const path = tabPath(key)
  if (isCommandCentre(portal, key)) return { title: 'Command Center', path, icon: LayoutDashboard, ...here }
  const page = findTab(portal, key)
  if (!page) throw new Error(`The ${portal} menu names a page that has no row: ${key}`)
  const { title, icon, words, option, menuOption = option, right } = page
  return { title, path, icon, words, requiresOption: menuOption, right, ...here }
}

/** The parts of a page, each as an entry. */
export const partsOf = (portal: PortalKind, key: string): readonly NavMenuItem[] =>
  (findTab(portal, key)?.parts ?? []).map((part) => ({
    title: part.title,
    icon: part.icon,
    words: part.words,
    path: tabPath(`${key}&${part.query}`),
    part,
  }))

export const SELF_SERVICE: NavMenuItem = {
  title: 'Self-Service Portal',
  path: '/employee-portal',
  icon: Users,
  words: 'payslip leave hours timesheet employee',
}
