import { type ComponentType, createElement, Suspense } from 'react'
import { Navigate } from 'react-router'
import { ErrorBoundary } from '@/core/errors/ErrorBoundary'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import type { OfficeTab, TabPlace } from './officeTabs'

type Load = NonNullable<OfficeTab['load']>

/** By their way of loading, so that a page with several keys stays open between them. */
const pages = new Map<Load, ComponentType>()

function pageOf(load: Load): ComponentType {
  const known = pages.get(load)
  if (known) return known
  const page = loadedOnDemand(load as () => Promise<{ default: ComponentType }>)
  pages.set(load, page)
  return page
}

/** A page inside the frame: whatever happens to it, the way to the others stays. */
export function TabPage({ tab, place }: { tab: OfficeTab; place: TabPlace }) {
  if (tab.redirectTo) return <Navigate to={tab.redirectTo} replace />
  if (!tab.load || (tab.needsBranch && !place.branchId)) return null
  return (
    <ErrorBoundary resetKey={tab.key}>
      <Suspense fallback={<PageSkeleton />}>{createElement(pageOf(tab.load), tab.props?.(place))}</Suspense>
    </ErrorBoundary>
  )
}
