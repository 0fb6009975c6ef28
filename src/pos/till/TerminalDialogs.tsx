import { lazy, Suspense, useState } from 'react'
import { useExternalOrders, useLiveExternalOrders } from '../external-orders/useExternalOrders'
import type { DialogName } from './till'
import { useTillDialog, useTillState } from './useTill'

const HDCStartDialog = lazy(() => import('@/terminal/pastDay/HDCStartDialog'))
const CompleteSyncPanel = lazy(() =>
  import('@/terminal/sync/CompleteSyncPanel').then(({ CompleteSyncPanel }) => ({
    default: CompleteSyncPanel,
  })),
)

const RefundDialog = lazy(() => import('../refunds/RefundDialog'))
const VoidSaleDialog = lazy(() => import('../refunds/VoidSaleDialog'))

const ExternalOrdersDialog = lazy(() => import('../external-orders/ExternalOrdersDialog'))
const OnlineOrdersSheet = lazy(() => import('../external-orders/OnlineOrdersSheet'))
const PayFromDrawerDialog = lazy(() => import('../payouts/PayFromDrawerDialog'))

/** Those of the terminal itself. Few shifts need one, so each is fetched when it is first opened. */
export function TerminalDialogs() {
  const session = useTillState(({ place }) => place.session)
  const completeSync = useFetchedDialog('completeSync')
  const pastDay = useFetchedDialog('pastDay')
  const payFromDrawer = useFetchedDialog('payFromDrawer')
  const { branch_id: branchId, customer_id: tenantId, terminal_id: terminalId } = session ?? {}
  if (!branchId || !tenantId) return null
  return (
    <Suspense>
      {payFromDrawer && <PayFromDrawerDialog />}
      {completeSync && (
        <CompleteSyncPanel
          {...completeSync}
          branchId={branchId}
          tenantId={tenantId}
          terminalCode={session?.terminal_code}
        />
      )}
      {pastDay && (
        <HDCStartDialog
          {...pastDay}
          tenantId={tenantId}
          branchId={branchId}
          terminalId={terminalId ?? null}
        />
      )}
    </Suspense>
  )
}

/** What takes a sale back. */
export function AfterSaleDialogs() {
  const refund = useFetchedDialog('refund')
  const voidSale = useFetchedDialog('voidSale')
  return (
    <Suspense>
      {refund && <RefundDialog />}
      {voidSale && <VoidSaleDialog />}
    </Suspense>
  )
}

/** What has come in from outside. Its alarm sounds whatever is on the screen. */
export function OutsideOrders() {
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const userId = useTillState(({ place }) => place.userId)
  useLiveExternalOrders(branchId, userId !== null)
  useExternalOrders(branchId)
  const orders = useFetchedDialog('externalOrders')
  const online = useFetchedDialog('onlineOrders')
  return (
    <Suspense>
      {orders && <ExternalOrdersDialog />}
      {online && <OnlineOrdersSheet />}
    </Suspense>
  )
}

export function useFetchedDialog(name: DialogName) {
  const { open, onOpenChange } = useTillDialog(name)
  const [isWanted, want] = useState(false)
  if (open && !isWanted) want(true)
  return isWanted ? { open, onOpenChange } : null
}
