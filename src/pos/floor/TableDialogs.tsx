/*
 * Connects the three table dialogs to the till: what they show is read from the till's state, and
 * what is done in them goes to functions that get the till as their first argument. Whether each
 * one is open is kept by the till under a dialog name, so other parts of the till can open them.
 * The dialogs thus need no knowledge of the till itself.
 */
import { loadTab, loadTable } from '../open-orders/loadOrder'
import { OpenTabsDialog } from '../open-orders/OpenTabsDialog'
import { deleteTab } from '../open-orders/openTabs'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { FloorPlanDialog } from './FloorPlanDialog'
import { TransferTableDialog } from './TransferTableDialog'
import { closeTable, isOnScreen, moveTable, seatTable, transferOrder } from './tableActions'

/** Fetched when one of them is first opened: shops without tables need none. */
export default function TableDialogs() {
  const till = useTill()
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  // The table the till is working on. Several callbacks below have a parameter of the same name,
  // which there means the table that was tapped or chosen.
  const table = useTillState(({ sale }) => sale.selectedTable)
  const waiter = useTillState(({ staff }) => staff.activeWaiter)
  const floorPlan = useTillDialog('floorPlan')
  const tabs = useTillDialog('openTabs')
  const transfer = useTillDialog('transferTable')
  // All three dialogs need a branch, so none is mounted without a session. The return stands after
  // the hooks because React needs them to run in the same order at each render.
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
        onVoidTab={({ id: saleId, order_number, total_amount: totalAmount }) =>
          void till.ask('voidSale', { saleId, orderNumber: order_number ?? '', totalAmount })
        }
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
