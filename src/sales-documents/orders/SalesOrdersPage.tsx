import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useMayManage } from '@/backoffice/permissions/useMayManage'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/DataTable'
import type { MenuActions } from '@/ui/menuActions'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { State } from '@/ui/State'
import { MoveGoods } from './MoveGoods'
import { OrderSteps } from './OrderSteps'
import { SalesOrderDetails } from './SalesOrderDetails'
import { SalesOrderForm } from './SalesOrderForm'
import {
  type Move,
  mayBeVoid,
  mayWaitForGoods,
  ORDER_STATUSES,
  orderStatusLabel,
  readSalesOrder,
  salesOrdersOf,
} from './salesOrders'
import { VoidOrder } from './VoidOrder'

type Order = RowOf<ReturnType<typeof salesOrdersOf>>

const COLUMNS: DataColumn<Order>[] = [
  { key: 'order_number', header: 'Order #', width: 120, searchable: true, sortable: false },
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
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ order_date }) => day(order_date),
  },
  {
    key: 'required_date',
    header: 'Required',
    width: 120,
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
    width: 120,
    sortable: false,
    cell: ({ total_incl }) => money(total_incl),
  },
]

const STATUSES = Object.entries(ORDER_STATUSES).map(([value, label]) => ({ value, label }))

interface Step {
  order: { id: string; order_number: string | null }
  what: Move | 'void'
}

export default function SalesOrdersPage() {
  const { context } = usePortalContext()
  const { tenantId = '', branchId } = context
  const { open, openNew } = useOpenRecord()
  const { mayManage } = useMayManage('manage_finance', tenantId)
  const [step, setStep] = useState<Step | null>(null)
  const columns = useMemo(
    (): DataColumn<Order>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: 'Actions',
        width: 190,
        sortable: false,
        csv: false,
        hideOnPhone: 'entirely',
        cell: (order) => (
          <span className="flex gap-1">
            <OrderSteps order={order} size="sm" onMove={(what) => setStep({ order, what })} />
          </span>
        ),
      },
    ],
    [],
  )
  const menuOf = (order: Order): MenuActions => [
    mayWaitForGoods(order.status) && {
      label: 'Deliver',
      onSelect: () => setStep({ order, what: 'deliver' }),
    },
    mayManage &&
      mayBeVoid(order.status) && {
        label: 'Void…',
        destructive: true,
        onSelect: () => setStep({ order, what: 'void' }),
      },
  ]
  const leave = () => setStep(null)
  return (
    <>
      <DataTable
        title="Sales Orders"
        source={useMemo(() => salesOrdersOf({ tenantId, branchId }), [tenantId, branchId])}
        columns={columns}
        filters={[{ key: 'status', label: 'Status', kind: 'choice', options: STATUSES }]}
        searchPlaceholder="Search order # or client…"
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        rowMenu={menuOf}
        empty={{ title: 'No sales orders yet.' }}
        actions={
          <Button
            disabled={!branchId}
            title={branchId ? undefined : 'Open the branch that delivers'}
            onClick={openNew}
          >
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
              steps={<OrderSteps order={order} onMove={(what) => setStep({ order, what })} />}
            />
          ) : (
            <SalesOrderForm place={context} />
          )
        }
      </RecordDialog>
      {step && step.what !== 'void' && <MoveGoods order={step.order} move={step.what} onClose={leave} />}
      <FormDialog open={step?.what === 'void'} onClose={leave}>
        {step && <VoidOrder order={step.order} />}
      </FormDialog>
    </>
  )
}
