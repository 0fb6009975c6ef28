import { type ComponentType, lazy, Suspense, useState } from 'react'
import { Navigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { useRightsWatch } from '@/frame/permissions/useRightsWatch'
import { useLeaveDeletedPlace } from '@/frame/place/useLeaveDeletedPlace'
import { usePlaceInAddress } from '@/frame/place/usePlaceInAddress'
import type { PortalKind } from '@/frame/tabs/officePage'
import { ErrorState } from '@/ui/page/ErrorState'
import { isPermissionsWizardCompleted } from '../devicePermissions/devicePermissions'
import { FranchiseCommandCenterPage } from '../headoffice/FranchiseCommandCenterPage'
import { StorePage } from '../store/StorePage'
import { portalFor } from './portalFor'
import { RoleProblem } from './RoleProblem'

const SystemPermissionsSetupDialog = lazy(async () => ({
  default: (await import('../devicePermissions/SystemPermissionsSetupDialog')).SystemPermissionsSetupDialog,
}))

const PORTALS: Record<PortalKind, ComponentType> = {
  branch: StorePage,
  customer: FranchiseCommandCenterPage,
  admin: loadedOnDemand(() => import('@/platform-admin/console/GlobalAdminDashboard')),
}

/** The one way into the back office: everybody gets the one that fits them, under the same addresses. */
export default function DashboardPage() {
  const { user, userRole, loading } = useAuth()
  const { context, isOwnContext, problem } = usePortalContext()
  const [isSetUp, setIsSetUp] = useState(isPermissionsWizardCompleted)
  const { isHere, error, retry } = usePlaceInAddress()
  useRightsWatch()
  useLeaveDeletedPlace()

  if (loading) return <PageSkeleton />
  if (!user) return <Navigate to="/auth" replace />
  if (!userRole) {
    return (
      <RoleProblem
        title="No Role Assigned"
        text="Your account hasn't been assigned a role yet. Please contact your administrator."
        canRefresh
      />
    )
  }
  if (problem === 'nowhere') {
    return (
      <RoleProblem
        title="No Access Yet"
        text={`Nobody has given ${user.email} a store to work in. Ask the owner or an administrator of your company to do so. This page then opens by itself.`}
        canRefresh
      />
    )
  }
  if (problem || (error && !isHere)) {
    return (
      <ErrorState
        title="This place could not be opened"
        safe="Nothing was changed."
        advice="Check your internet connection, then try again."
        onRetry={problem ? () => window.location.reload() : retry}
      />
    )
  }
  if (!isOwnContext || !isHere) return <PageSkeleton />
  const portal = portalFor(context, userRole)
  const Portal = portal && PORTALS[portal]
  return (
    <>
      {!isSetUp && (
        <Suspense>
          <SystemPermissionsSetupDialog open onComplete={() => setIsSetUp(true)} />
        </Suspense>
      )}
      <Suspense fallback={<PageSkeleton />}>
        {Portal ? (
          <Portal />
        ) : (
          <RoleProblem
            title="Invalid Role"
            text="Your user role is not recognized. Please contact support."
          />
        )}
      </Suspense>
    </>
  )
}
