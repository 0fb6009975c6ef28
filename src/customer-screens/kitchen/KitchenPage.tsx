/*
 * Decides who among the signed-in staff sees the kitchen, and which half of it. The page first
 * waits for the session and the place, then for a branch, and hands over to an inner component
 * that checks the rights in that branch. The chosen tab lives in the address, but the rights have
 * the last word on it. The board fills the screen alone, while the stations are shown inside the
 * back office's frame, which is loaded when first needed.
 */
import { ChevronLeft, UtensilsCrossed } from 'lucide-react'
import { lazy, Suspense } from 'react'
import { Link, Navigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { usePermissions } from '@/frame/permissions/usePermissions'
import { useRightsWatch } from '@/frame/permissions/useRightsWatch'
import { usePlaceInAddress } from '@/frame/place/usePlaceInAddress'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { useAddress } from '@/ui/useAddress'
import { KitchenBoard } from './KitchenBoard'
import { KitchenStationsManager } from './KitchenStationsManager'

/** The board needs nothing of the office. */
const BackOfficeLayout = lazy(async () => ({
  default: (await import('@/backoffice/frame/BackOfficeLayout')).BackOfficeLayout,
}))

/**
 * Any one of these opens the page; each is then looked at by itself to decide on the buttons and
 * tabs.
 */
const RIGHTS = ['kds_bump_item', 'kds_cancel_item', 'manage_kitchen_stations']

/** The kitchen's board and its stations, for staff who are signed in. The board has the whole screen to itself. */
export default function KitchenPage() {
  const { user, loading } = useAuth()
  const { context, isOwnContext } = usePortalContext()
  const { isHere } = usePlaceInAddress()
  useRightsWatch()
  if (loading) return <PageSkeleton />
  // Must come after the loading test, or a signed-in person would be sent to the sign-in page
  // before the session is known. The state carries the way back.
  if (!user) return <Navigate to="/auth" replace state={{ returnTo: '/kitchen' }} />
  // Nothing of a branch is shown until the context is the user's own and agrees with the address.
  if (!isOwnContext || !isHere) return <PageSkeleton />
  if (!context.branchId) {
    return (
      <Bare>
        <EmptyState title="Please select a branch to view kitchen display" />
      </Bare>
    )
  }
  // The key makes React start afresh when the branch changes, so no state of one branch's board is
  // carried into another's.
  return <KitchenOf key={context.branchId} branchId={context.branchId} tenantId={context.tenantId ?? null} />
}

function KitchenOf({ branchId, tenantId }: { branchId: string; tenantId: string | null }) {
  const [params, change] = useAddress()
  const { hasPermission, hasAny, mayHold } = usePermissions(RIGHTS, tenantId, branchId)
  // Has to stand before the refusal below: while a right may still turn out to be held, "Access
  // denied" would be premature.
  if (!hasAny(...RIGHTS) && RIGHTS.some(mayHold)) {
    return (
      <Bare>
        <p role="status">Checking permissions...</p>
      </Bare>
    )
  }
  const canBump = hasPermission('kds_bump_item')
  const canCancel = hasPermission('kds_cancel_item')
  const mayManage = hasPermission('manage_kitchen_stations')
  const mayView = canBump || canCancel
  if (!hasAny(...RIGHTS)) {
    return (
      <Bare>
        <EmptyState
          title="Access denied"
          description="You don't have permission to access the Kitchen module. Required: KDS bump/cancel or Manage Kitchen Stations."
        />
      </Bare>
    )
  }

  // Without the right to manage, `?tab=stations` still gives the display. Someone who may only
  // manage gets the stations even with no tab in the address, as the display is closed to him.
  const tab = mayManage && (params.get('tab') === 'stations' || !mayView) ? 'stations' : 'display'
  // The display is the default and leaves no mark in the address; other parameters are kept.
  const open = (next: string) =>
    change((now) => {
      if (next === 'stations') now.set('tab', next)
      else now.delete('tab')
    })
  const tabs = (
    <Tabs value={tab} onValueChange={open}>
      <TabsList>
        <TabsTrigger value="display" disabled={!mayView}>
          Kitchen Display
        </TabsTrigger>
        <TabsTrigger value="stations" disabled={!mayManage}>
          Manage Stations
        </TabsTrigger>
      </TabsList>
    </Tabs>
  )
  // The board gets no station here, so it shows the whole branch. The tabs sit in its header,
  // whereas on the stations side they follow the page's heading.
  return tab === 'display' ? (
    <div className="flex h-dvh flex-col">
      <KitchenBoard branchId={branchId} canBump={canBump} canCancel={canCancel}>
        <div className="mr-2 flex items-center gap-2">
          <WayBack />
          {tabs}
        </div>
      </KitchenBoard>
    </div>
  ) : (
    <Suspense fallback={<PageSkeleton />}>
      <BackOfficeLayout title="Store">
        <PageHeader title="Manage Stations" icon={<UtensilsCrossed />} />
        {tabs}
        <KitchenStationsManager branchId={branchId} tenantId={tenantId} />
      </BackOfficeLayout>
    </Suspense>
  )
}

const WayBack = () => (
  <Button asChild variant="ghost" size="icon" aria-label="Back to the back office">
    <Link to="/dashboard">
      <ChevronLeft aria-hidden />
    </Link>
  </Button>
)

/**
 * Frame for the states without a board. It keeps the way back in reach, so nobody is stuck on a
 * page that has nothing to show.
 */
const Bare = ({ children }: { children: React.ReactNode }) => (
  <div className="grid min-h-dvh grid-rows-[auto_1fr] bg-card p-1">
    <WayBack />
    <div className="place-self-center">{children}</div>
  </div>
)
