import { EyeOff, Lock } from 'lucide-react'
import { type ComponentType, createElement, type ReactNode, Suspense } from 'react'
import { Navigate, useLocation } from 'react-router'
import { ErrorBoundary } from '@/core/errors/ErrorBoundary'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { PageIdentityContext } from '@/ui/page/pageIdentity'
import { useModuleVisibility } from '../navigation/useModuleVisibility'
import type { PermissionKey } from '../permissions/permissionCatalogue'
import { usePermission } from '../permissions/usePermissions'
import { NoticeCard } from './NoticeCard'
import type { OfficeTab, TabPlace } from './officePage'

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

interface TabPageProps {
  tab: OfficeTab
  place: TabPlace
  /** What stands in place of the page for whoever has no right to it. */
  refusal?: ReactNode
}

/** A page inside the frame: whatever happens to it, the way to the others stays. */
export function TabPage({ tab, place, refusal }: TabPageProps) {
  const { isVisibleHere, isLoading } = useModuleVisibility()
  if (tab.redirectTo !== undefined) return <LeadOn to={tab.redirectTo} />
  if (tab.needsBranch && !place.branchId) return null
  if (isLoading) return <PageSkeleton />
  if (!isVisibleHere(tab.key)) return <Hidden />
  const page = (
    // Whatever was chosen or made at one place must not be at hand at the next.
    <ErrorBoundary key={`${place.tenantId} ${place.branchId}`} resetKey={tab.key}>
      <PageIdentityContext value={tab}>
        <Suspense fallback={<PageSkeleton />}>{createElement(pageOf(tab.load), tab.props?.(place))}</Suspense>
      </PageIdentityContext>
    </ErrorBoundary>
  )
  if (!tab.right) return page
  return (
    <ForHolders right={tab.right} place={place} refusal={refusal ?? <NoRight right={tab.right} />}>
      {page}
    </ForHolders>
  )
}

/** Until it is there: the place may be written into the address at the same moment, over the first attempt. */
const LeadOn = ({ to }: { to: string }) => <Navigate key={useLocation().key} to={to} replace />

interface ForHoldersProps {
  right: PermissionKey
  place: TabPlace
  refusal: ReactNode
  children: ReactNode
}

function ForHolders({ right, place, refusal, children }: ForHoldersProps) {
  const { hasPermission, isLoading } = usePermission(right, place.tenantId, place.branchId)
  if (isLoading) return <PageSkeleton />
  return hasPermission ? children : refusal
}

/** Whoever has kept the address of a page that is hidden from him. */
function Hidden() {
  return (
    <NoticeCard
      icon={EyeOff}
      title="This page is hidden here"
      text="Your administrator decides who sees it, and can show it to you again."
    />
  )
}

/** It names the right: an administrator has a hundred of them to choose from. */
function NoRight({ right }: { right: PermissionKey }) {
  return (
    <NoticeCard
      icon={Lock}
      title="Access denied"
      text={`You don't have permission to view this section (${right}). Ask an admin to grant the required access.`}
    />
  )
}
