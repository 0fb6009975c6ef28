import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSave } from '@/ui/record/useSave'
import { DocumentRowActions } from '../paper/DocumentRowActions'
import { buildSalesOrderDoc, printSalesOrder } from '../paper/printDocument'
import { DOCUMENT_LISTS } from '../salesDocuments'
import { MoveGoods } from './MoveGoods'
import { OrderSteps } from './OrderSteps'
import { SalesOrderDetails } from './SalesOrderDetails'
import { SalesOrderForm } from './SalesOrderForm'
import {
  copyOfOrder,
  type Move,
  mayWaitForGoods,
  ORDER_STATUSES,
  type OrderCopy,
  orderStatusLabel,
  readSalesOrder,
  salesOrdersOf,
} from './salesOrders'

type Order = RowOf<ReturnType<typeof salesOrdersOf>>

const COLUMNS: DataColumn<Order>[] = [
  { key: 'order_number', header: 'Order #', width: 112, searchable: true, sortable: false },
  {
    key: 'client_name',
    header: 'Client',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ client_name }) => client_name ?? '—',
  },
  {
    key: 'created_at',
    header: 'Order date',
    width: 112,
    hideOnPhone: 'entirely',
    cell: ({ order_date }) => day(order_date),
  },
  {
    key: 'required_date',
    header: 'Required',
    width: 112,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ required_date }) => day(required_date),
  },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{orderStatusLabel(status)}</State>,
  },
  {
    key: 'total_incl',
    header: 'Total (incl)',
    numeric: true,
    width: 122,
    sortable: false,
    cell: ({ total_incl }) => money(total_incl),
  },
]

const STATUSES = Object.entries(ORDER_STATUSES).map(([value, label]) => ({ value, label }))

interface Step {
  order: { id: string; order_number: string | null }
  move: Move
}

/** Said before somebody has typed an order that belongs nowhere. */
const NO_BRANCH = 'No branch selected. Open the branch that delivers.'

export default function SalesOrdersPage() {
  const { context } = usePortalContext()
  const { tenantId = '', branchId } = context
  const { open, openNew } = useOpenRecord()
  const [step, setStep] = useState<Step | null>(null)
  const [copied, setCopied] = useState<OrderCopy | null>(null)
  const { mutate: copy } = useSave(copyOfOrder, { onSaved: setCopied })
  const columns = useMemo(
    (): DataColumn<Order>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: 'Actions',
        // Printing stands in the menu: with it here the client's name would be cut.
        width: 194,
        sortable: false,
        csv: false,
        hideOnPhone: 'entirely',
        cell: (order) => (
          <span className="flex gap-1">
            <OrderSteps order={order} size="sm" onMove={(move) => setStep({ order, move })} />
          </span>
        ),
      },
      {
        key: 'menu',
        header: '',
        width: 64,
        sortable: false,
        csv: false,
        cell: (order) => (
          <DocumentRowActions
            docType="sales_order"
            docId={order.id}
            docNumber={order.order_number}
            status={order.status}
            tenantId={order.tenant_id}
            buyerEmail={order.client_email}
            refresh={DOCUMENT_LISTS}
            next={[
              mayWaitForGoods(order.status) && {
                label: 'Deliver',
                onSelect: () => setStep({ order, move: 'deliver' }),
              },
            ]}
            onDuplicate={branchId ? () => copy(order.id) : undefined}
            onPrint={printSalesOrder}
            buildA4Doc={buildSalesOrderDoc}
          />
        ),
      },
    ],
    [branchId, copy],
  )
  return (
    <>
      <DataTable
        title="Sales Orders"
        label="Orders"
        named
        source={useMemo(() => salesOrdersOf({ tenantId, branchId }), [tenantId, branchId])}
        columns={columns}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: STATUSES }]}
        searchPlaceholder="Search order # or client…"
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        empty={{ title: 'No sales orders yet.' }}
        actions={
          <Button onClick={() => (branchId ? openNew() : notify.error(NO_BRANCH))}>
            <Plus />
            New Sales Order
          </Button>
        }
      />
      <RecordDialog
        name="sales order"
        queryKey={['sales_orders', tenantId]}
        read={readSalesOrder}
        className="sm:max-w-6xl"
      >
        {(order) =>
          order ? (
            <SalesOrderDetails
              order={order}
              steps={<OrderSteps order={order} onMove={(move) => setStep({ order, move })} />}
            />
          ) : (
            <SalesOrderForm place={context} />
          )
        }
      </RecordDialog>
      <FormDialog open={copied !== null} onClose={() => setCopied(null)} className="sm:max-w-6xl">
        {copied && <SalesOrderForm place={context} copy={copied} />}
      </FormDialog>
      {step && <MoveGoods {...step} onClose={() => setStep(null)} />}
    </>
  )
}
