import { ChevronRight, Globe } from 'lucide-react'
import type { ReactNode } from 'react'
import { useLocation, useNavigate, useSearchParams } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useEntryOfPage } from '@/frame/navigation/currentPage'
import { getMenuForPortal } from '@/frame/navigation/navigation'
import { useScopeSwitch } from '@/frame/navigation/useNavigation'
import { tabPath } from '@/frame/tabs/officePage'
import { findTab } from '@/frame/tabs/officeTabs'
import { cn } from '@/ui/cn'

interface Crumb {
  key: string
  label: ReactNode
  isHere: boolean
  onClick?: () => void
}

function Crumbs({ label, crumbs, className }: { label: string; crumbs: Crumb[]; className?: string }) {
  return (
    <nav aria-label={label} className={cn('min-w-0', className)}>
      <ol className="flex min-w-0 items-center gap-0.5">
        {crumbs.map(({ key, label, isHere, onClick }, place) => (
          <li
            key={key}
            className={cn(
              'flex min-w-0 items-center gap-0.5',
              place === 0 && crumbs.length > 1 && 'max-w-1/2 shrink-0',
              // A phone has room for the top and the place itself.
              place > 0 && !isHere && 'max-md:hidden',
            )}
          >
            {place > 0 && <ChevronRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />}
            <button
              type="button"
              disabled={!onClick}
              aria-current={isHere ? 'true' : undefined}
              onClick={onClick}
              className={cn(
                'touch-area focus-ring truncate rounded-sm px-1 text-muted-foreground enabled:hover:text-foreground',
                isHere && 'font-medium text-foreground',
              )}
            >
              {label}
            </button>
          </li>
        ))}
      </ol>
    </nav>
  )
}

/** For the platform's operator: the way from all companies to where he is, and back up. */
export function ScopeBreadcrumbs() {
  const { context } = usePortalContext()
  const switchTo = useScopeSwitch()
  const { type, tenantId, tenantName, branchName } = context
  const crumbs: Crumb[] = [
    {
      key: 'global',
      label: (
        <span className="flex items-center gap-1.5">
          <Globe aria-hidden className="size-4 shrink-0" />
          <span className={cn(type !== 'global' && 'max-md:sr-only')}>Global</span>
        </span>
      ),
      isHere: type === 'global',
      onClick: () => switchTo({ type: 'global' }),
    },
  ]
  if ((type === 'customer' || type === 'branch') && tenantName) {
    crumbs.push({
      key: 'customer',
      label: tenantName,
      isHere: type === 'customer',
      onClick: () => tenantId && switchTo({ type: 'customer', tenantId, tenantName }),
    })
  }
  if (type === 'branch' && branchName) crumbs.push({ key: 'branch', label: branchName, isHere: true })
  return <Crumbs label="Scope" crumbs={crumbs} />
}

const PAGES_OF_MENU = getMenuForPortal('branch').flatMap(({ items }) => items)

/** In a branch: the page that is open, and the way to its first. */
export function BranchBreadcrumbs() {
  const navigate = useNavigate()
  const tab = useSearchParams()[0].get('tab') || 'overview'
  const { pathname } = useLocation()
  const elsewhere = useEntryOfPage()(pathname === '/dashboard' ? [] : PAGES_OF_MENU)
  const { context, isGlobalAdmin } = usePortalContext()
  if (context.type !== 'branch') return null
  const isHome = pathname === '/dashboard' && tab === 'overview'
  const crumbs: Crumb[] = [
    {
      key: 'overview',
      label: 'Dashboard',
      isHere: isHome,
      onClick: isHome ? undefined : () => void navigate(tabPath('overview')),
    },
  ]
  const label = elsewhere?.title ?? findTab('branch', tab)?.title ?? tab
  if (!isHome) crumbs.push({ key: label, label, isHere: true })
  return (
    <Crumbs
      label="Page"
      crumbs={crumbs}
      // Long names of companies and branches make room for it.
      className={cn('shrink-0 [&_li]:max-w-none', isGlobalAdmin ? 'max-2xl:hidden' : 'max-lg:hidden')}
    />
  )
}
