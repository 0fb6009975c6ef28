import { useMemo } from 'react'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import { useOpenTabCount } from '../open-orders/openTabs'
import { saveForLater } from '../open-orders/saveOrder'
import { hasTillPermission } from '../till/tillRights'
import { useTill, useTillState } from '../till/useTill'

/** A second tap, while the first is on its way, says nothing new. */
function once(action: () => Promise<unknown>): () => void {
  let isUnderWay = false
  return () => {
    if (isUnderWay) return
    isUnderWay = true
    void action().finally(() => {
      isUnderWay = false
    })
  }
}

/** What the order panel offers for orders that are paid later. */
export function useTableButtons() {
  const till = useTill()
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const hasFloor = useCompanyOption('pos.floor_plan')
  const hasTabs = useCompanyOption('pos.open_tabs')
  const mayTransfer = useCompanyOption('pos.transfer_table') && hasTillPermission(till, 'transfer_invoice')
  const openTabCount = useOpenTabCount(branchId, hasTabs)
  const buttons = useMemo(
    () => ({
      onTables: hasFloor ? () => void till.ask('floorPlan') : undefined,
      onTabs: hasTabs ? () => void till.ask('openTabs') : undefined,
      onTransfer: mayTransfer ? () => void till.ask('transferTable') : undefined,
      // Else nobody would find the order again.
      onSave: hasFloor || hasTabs ? once(() => saveForLater(till, { hasTabs })) : undefined,
    }),
    [till, hasFloor, hasTabs, mayTransfer],
  )
  return { ...buttons, openTabCount }
}
