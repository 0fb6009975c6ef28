import { useMemo } from 'react'
import { useCompanyOption } from '@/backoffice/options/useCompanyOptions'
import { loadTab, loadTable } from '../open-orders/loadOrder'
import { OpenTabsDialog } from '../open-orders/OpenTabsDialog'
import { deleteTab, useOpenTabCount } from '../open-orders/openTabs'
import { saveOrderAsTab } from '../open-orders/saveOrder'
import { hasTillPermission } from '../till/tillRights'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { FloorPlanDialog } from './FloorPlanDialog'
import { TransferTableDialog } from './TransferTableDialog'
import { closeTable, isOnScreen, moveTable, seatTable, transferOrder } from './tableActions'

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
      onSave: once(() => saveOrderAsTab(till)),
    }),
    [till, hasFloor, hasTabs, mayTransfer],
  )
  return { ...buttons, openTabCount }
}

export function TableDialogs() {
  const till = useTill()
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const table = useTillState(({ sale }) => sale.selectedTable)
  const waiter = useTillState(({ staff }) => staff.activeWaiter)
  const floorPlan = useTillDialog('floorPlan')
  const tabs = useTillDialog('openTabs')
  const transfer = useTillDialog('transferTable')
  if (!branchId) return null
  return (
    <>
      <FloorPlanDialog
        open={floorPlan.open}
        onOpenChange={floorPlan.onOpenChange}
        branchId={branchId}
        activeTableId={table?.id}
        waiterName={waiter?.full_name}
        isOnScreen={(table) => isOnScreen(till, table)}
        onOpenTable={(table) => loadTable(till, table)}
        onSeat={(table, guests) => seatTable(till, table, guests)}
        onMove={(from, to) => moveTable(till, from, to)}
        onCloseTable={(table, hasOrders) => closeTable(till, table, hasOrders)}
      />
      <OpenTabsDialog
        open={tabs.open}
        onOpenChange={tabs.onOpenChange}
        branchId={branchId}
        onSelectTab={({ id }) => loadTab(till, id)}
        onDeleteTab={(tab) => deleteTab(till, tab)}
      />
      <TransferTableDialog
        open={transfer.open}
        onOpenChange={transfer.onOpenChange}
        branchId={branchId}
        currentTableNumber={table?.table_number}
        onTransfer={(table, waiterId) => transferOrder(till, table, waiterId)}
      />
    </>
  )
}
