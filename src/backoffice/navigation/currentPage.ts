import { useLocation } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { findTab, isCommandCentre } from '../tabs/officeTabs'
import { resolvePortalKind } from './navigation'

/** What follows "tab=" in a menu's path, further parameters included. */
export function tabOfPath(path: string): string | null {
  const at = path.indexOf('tab=')
  return at < 0 ? null : path.slice(at + 'tab='.length)
}

/** Tells of a menu's path whether it is the page that is open. */
export function useIsCurrent(): (path: string) => boolean {
  const { pathname, search } = useLocation()
  const portal = resolvePortalKind(usePortalContext().context.type, useAuth().userRole)
  const params = new URLSearchParams(search)
  const tab = params.get('tab') || 'overview'
  return (path) => {
    const wanted = tabOfPath(path)
    if (wanted === null || pathname !== '/dashboard') return pathname === path
    // Some entries lead to one part of a page.
    const [key = '', ...parts] = wanted.split('&')
    if (![...new URLSearchParams(parts.join('&'))].every(([name, value]) => params.get(name) === value)) {
      return false
    }
    return (
      key === tab ||
      key === findTab(portal, tab)?.under ||
      (isCommandCentre(portal, key) && isCommandCentre(portal, tab))
    )
  }
}
