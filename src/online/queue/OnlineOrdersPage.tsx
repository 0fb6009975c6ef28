import { ChevronLeft } from 'lucide-react'
import { Link, Navigate, useNavigate } from 'react-router'
import { isManagerRole } from '@/backoffice/permissions/useMayManage'
import { useRightsWatch } from '@/backoffice/permissions/useRightsWatch'
import { usePlaceInAddress } from '@/backoffice/place/usePlaceInAddress'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { useAuth } from '@/core/session/AuthProvider'
import { readTerminalSession } from '@/terminal/terminalSession'
import { queueWooOrderToLoad } from '@/terminal/waitingWebOrder'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/EmptyState'
import { PageHeading } from '@/ui/PageHeading'
import { notify } from '@/ui/toast'
import { WebOrderQueue } from './WebOrderQueue'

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
    <main className="mx-auto grid max-w-4xl gap-5 p-4 pb-12 sm:p-6">
      <header className="flex items-center gap-2">
        <Button asChild variant="ghost" size="icon" aria-label="Back to the back office">
          <Link to="/dashboard">
            <ChevronLeft aria-hidden />
          </Link>
        </Button>
        <div>
          <PageHeading className="font-semibold text-xl">Online Orders</PageHeading>
          {branchName && <p className="text-muted-foreground">{branchName}</p>}
        </div>
      </header>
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
    </main>
  )
}
