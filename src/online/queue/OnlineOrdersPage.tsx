import { ShoppingBag } from 'lucide-react'
import { lazy, Suspense } from 'react'
import { Navigate, useNavigate } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { readTerminalSession } from '@/device/terminalSession'
import { isManagerRole } from '@/frame/permissions/useMayManage'
import { useRightsWatch } from '@/frame/permissions/useRightsWatch'
import { usePlaceInAddress } from '@/frame/place/usePlaceInAddress'
import { queueWooOrderToLoad } from '@/terminal/waitingWebOrder'
import { notify } from '@/ui/layers/toast'
import { EmptyState } from '@/ui/page/EmptyState'
import { PageHeader } from '@/ui/page/PageHeader'
import { WebOrderQueue } from './WebOrderQueue'

/** Strangers and tills need nothing of the office. */
const BackOfficeLayout = lazy(async () => ({
  default: (await import('@/backoffice/frame/BackOfficeLayout')).BackOfficeLayout,
}))

/** The queue of web orders for who is signed in to the back office. A till shows it over the sale. */
export default function OnlineOrdersPage() {
  const { user, userRole, loading } = useAuth()
  const { context, isOwnContext } = usePortalContext()
  const { isHere } = usePlaceInAddress()
  const navigate = useNavigate()
  useRightsWatch()
  if (loading) return <PageSkeleton />
  if (!user) return <Navigate to="/auth" replace />
  if (!isOwnContext || !isHere) return <PageSkeleton />
  const { branchId, branchName, tenantName } = context
  const hasTill = branchId !== undefined && readTerminalSession()?.branch_id === branchId
  return (
    <Suspense fallback={<PageSkeleton />}>
      <BackOfficeLayout title="Store">
        <PageHeader
          title="Online Orders"
          eyebrow={branchName}
          subtitle="Orders arriving from your WooCommerce storefront. Load them into the POS, mark them ready for collection, or complete once handed over."
          icon={<ShoppingBag />}
        />
        {branchId ? (
          <WebOrderQueue
            key={branchId}
            branchId={branchId}
            storeName={tenantName}
            branchName={branchName}
            mayCancel={hasTill || isManagerRole(userRole)}
            onLoad={
              hasTill
                ? ({ id }) => {
                    queueWooOrderToLoad(id)
                    notify('Loading into POS…')
                    navigate('/pos')
                  }
                : undefined
            }
          />
        ) : (
          <EmptyState title="Select a branch to view its online order queue." />
        )}
      </BackOfficeLayout>
    </Suspense>
  )
}
