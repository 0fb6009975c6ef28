/*
 * Brings together the active orders, the lines still outstanding and the closed orders, each in
 * its own tab, with one dialog for all of them. Tabs don't hand orders to the page: a row click
 * calls open with the order's id, and RecordDialog, which sits beside the tabs, reads that order
 * with readPurchaseOrder. The New PO button goes the same way through openNew. With an order the
 * dialog shows its details, and without one the empty form.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { OperationsHistory } from '@/inventory/history/OperationsHistory'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { DataTable } from '@/ui/dataTable/DataTable'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { OrderDetails } from './OrderDetails'
import { OutstandingOnOrder } from './OutstandingOnOrder'
import { ACTIVE_COLUMNS, CLOSED_COLUMNS, type Order } from './orderColumns'
import { PurchaseOrderForm } from './PurchaseOrderForm'
import { activeOrdersOf, closedOrdersOf, countActiveOrders, readPurchaseOrder } from './purchaseOrders'

/** Said before somebody has typed an order that belongs nowhere. */
const NO_BRANCH = 'No branch selected. Open the branch that the goods are for.'

export default function PurchaseOrdersPage() {
  const { tenantId = '', branchId } = usePortalContext().context
  // Decides only whether New PO is offered; the lists can be read without it, and the components
  // inside them check for themselves.
  const { mayManage } = useMayManage('edit_goods_received', tenantId)
  const { openNew } = useOpenRecord()
  // The count for the badge on the Active tab. It is undefined until it has loaded, and stays so
  // without a company.
  const { data: active } = useQuery({ ...countActiveOrders(tenantId), enabled: Boolean(tenantId) })
  return (
    <>
      <PageHeader
        title="Purchase Orders"
        actions={
          mayManage && (
            <Button onClick={() => (branchId ? openNew() : notify.error(NO_BRANCH))}>
              <Plus />
              New PO
            </Button>
          )
        }
      />
      <TabbedSections
        tabs={[
          { value: 'active', label: 'Active', badge: active, content: <ActiveOrders /> },
          { value: 'outstanding', label: 'Outstanding on order', content: <OutstandingOnOrder /> },
          { value: 'history', label: 'History', content: <ClosedOrders /> },
        ]}
      />
      <RecordDialog
        name="purchase order"
        queryKey={['purchase_orders', tenantId]}
        read={readPurchaseOrder}
        className="sm:max-w-6xl"
      >
        {(order) => (order ? <OrderDetails order={order} /> : <PurchaseOrderForm />)}
      </RecordDialog>
    </>
  )
}

/**
 * Lists by company alone, without regard to the branch that is open, unlike the closed orders
 * below.
 */
function ActiveOrders() {
  const { tenantId = '' } = usePortalContext().context
  const { open } = useOpenRecord()
  return (
    <DataTable
      label="Active orders"
      source={useMemo(() => activeOrdersOf(tenantId), [tenantId])}
      columns={ACTIVE_COLUMNS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      onRowClick={({ id }) => open(id)}
      empty={{ title: 'No active purchase orders.' }}
    />
  )
}

/**
 * Turns an order into the general shape that OperationsHistory works with. The name falls back to
 * an empty string and the total to 0, while the PO Number fact passes a missing number on as it
 * is.
 */
const describe = (order: Order) => ({
  id: order.id,
  name: order.po_number ?? '',
  status: order.status,
  created_at: order.created_at,
  updated_at: order.updated_at,
  facts: [
    { label: 'PO Number', value: order.po_number },
    { label: 'Status', value: order.status },
    { label: 'Total', value: money(order.total_amount ?? 0) },
    { label: 'Order Date', value: day(order.order_date) },
  ],
})

/**
 * Narrows by branch as well as company, so the source is rebuilt when either changes. The memo
 * keeps it the same object on other renders.
 */
function ClosedOrders() {
  const { tenantId, branchId } = usePortalContext().context
  const { open } = useOpenRecord()
  return (
    <OperationsHistory
      entity="Purchase Order"
      source={useMemo(() => closedOrdersOf({ tenantId, branchId }), [tenantId, branchId])}
      columns={CLOSED_COLUMNS}
      describe={describe}
      onOpen={({ id }) => open(id)}
    />
  )
}
