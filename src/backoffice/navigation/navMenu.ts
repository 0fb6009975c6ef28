import type { LucideIcon } from 'lucide-react'
import type { CompanyOptionKey } from '../options/companyOptionsRegistry'
import { findTab, type PortalKind } from '../tabs/officeTabs'

export interface NavMenuItem {
  title: string
  path: string
  icon: LucideIcon
  /** Shown only to companies with the feature. */
  requiresOption?: CompanyOptionKey
  /** Shown only to companies without the feature. */
  hiddenWhenOption?: CompanyOptionKey
}

export interface NavMenuGroup {
  label: string
  icon?: LucideIcon
  /** The page that the group stands for; its first item's where it names none. */
  path?: string
  /** Its items stand by themselves, without a heading. */
  flat?: true
  /** Known to the help and the settings, but not offered for navigation. */
  hiddenInSidebar?: true
  requiresOption?: CompanyOptionKey
  items: readonly NavMenuItem[]
}

export const tabPath = (key: string): string => `/dashboard?tab=${key}`

/** Items of one portal's menu. A page is called there what the table of pages calls it, unless told otherwise. */
export function itemsOf(portal: PortalKind) {
  return (key: string, icon: LucideIcon, more: Partial<NavMenuItem> = {}): NavMenuItem => ({
    title: findTab(portal, key)?.title ?? 'Command Center',
    path: tabPath(key),
    icon,
    ...more,
  })
}
