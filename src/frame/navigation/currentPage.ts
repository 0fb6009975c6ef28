import { useLocation } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import type { PortalKind } from '../tabs/officePage'
import { findTab, isCommandCentre } from '../tabs/officeTabs'
import { resolvePortalKind } from './navigation'

/** What follows "tab=" in a menu's path, further parameters included. */
export function tabOfPath(path: string): string | null {
  const at = path.indexOf('tab=')
  return at < 0 ? null : path.slice(at + 'tab='.length)
}

/**
 * The entry of a menu whose page is open. It is one at most: a page may stand in a menu twice, and some entries lead to one part
 * of a page.
 */
export function entryOf<Entry extends { path: string }>(
  entries: readonly Entry[],
  portal: PortalKind,
  { pathname, search }: { pathname: string; search: string },
): Entry | undefined {
  const params = new URLSearchParams(search)
  if (pathname !== '/dashboard') {
    const leadsHere = ({ path }: Entry) => {
      const [page, query] = path.split('?')
      return (
        page === pathname &&
        [...new URLSearchParams(query)].every(([name, value]) => params.get(name) === value)
      )
    }
    // The one that names a part of the page says more.
    return entries.filter(leadsHere).sort((one, other) => other.path.length - one.path.length)[0]
  }
  const tab = params.get('tab') || 'overview'
  const isOpen = (key: string) =>
    key === tab || (isCommandCentre(portal, key) && isCommandCentre(portal, tab))
  const pages = entries.flatMap((entry) => {
    const [key, ...parts] = tabOfPath(entry.path)?.split('&') ?? []
    return key ? { entry, key, parts: [...new URLSearchParams(parts.join('&'))] } : []
  })
  const open = pages.filter(({ key }) => isOpen(key))
  const found =
    open.find(({ parts }) => parts.every(([name, value]) => params.get(name) === value)) ??
    // Without a choice the page shows its first part.
    open.find(({ parts }) => parts.every(([name]) => !params.has(name))) ??
    pages.find(({ key }) => key === findTab(portal, tab)?.under)
  return found?.entry
}

export function useEntryOfPage(): <Entry extends { path: string }>(
  entries: readonly Entry[],
) => Entry | undefined {
  const address = useLocation()
  const portal = resolvePortalKind(usePortalContext().context.type, useAuth().userRole)
  return (entries) => entryOf(entries, portal, address)
}
