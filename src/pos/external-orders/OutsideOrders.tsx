/*
 * Mounts the two dialogs for outside orders on demand, and beside them keeps the live changes, the
 * polled list and the duties to web orders running.
 */
import { onDemand } from '@/shared/onDemand'
import { OnDemand } from '../till/OnDemand'
import { useTillState } from '../till/useTill'
import { useExternalOrders, useLiveExternalOrders, useWebOrderDuties } from './useExternalOrders'

const ExternalOrdersDialog = onDemand(() => import('./ExternalOrdersDialog'))
const OnlineOrdersSheet = onDemand(() => import('./OnlineOrdersSheet'))

/** What has come in from outside. Its alarm sounds whatever is on the screen. */
export function OutsideOrders() {
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  useLiveExternalOrders(branchId)
  // The result is dropped on purpose: the overdue alarm runs inside this hook, and must do so
  // while both dialogs are closed.
  useExternalOrders(branchId)
  useWebOrderDuties(branchId)
  return (
    <>
      <OnDemand names={['externalOrders']}>
        <ExternalOrdersDialog />
      </OnDemand>
      <OnDemand names={['onlineOrders']}>
        <OnlineOrdersSheet />
      </OnDemand>
    </>
  )
}
