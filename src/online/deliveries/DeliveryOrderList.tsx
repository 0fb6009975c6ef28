/*
 * Lists the delivery orders of a tenant or branch and moves them from status to status. One query
 * holds the rows, kept current by table news and a timed refetch, and the tabs filter what is
 * already loaded. The chosen tab sits in the address parameters; the opened order, the rejected
 * one and the new-order dialog are local state. Changing a status names delivery_orders for
 * refresh, which must stay the first part of the query's key.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, X } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useTableNews } from '@/core/useTableNews'
import { capitalised } from '@/shared/capitals'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { Tabs, TabsList, TabsTrigger } from '@/ui/page/Tabs'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { READ_AGAIN_MS } from '../orders/readAgain'
import { DeliveryDetails } from './DeliveryDetails'
import { DeliveryOrderForm } from './DeliveryOrderForm'
import {
  type ListedDelivery,
  nextStatuses,
  readDeliveryOrders,
  SHOWN_STATUSES,
  setDeliveryOrderStatus,
} from './deliveryOrders'
import { RejectOrder } from './RejectOrder'

/** Said before somebody has typed an order that belongs nowhere. */
const NO_BRANCH = 'No branch selected. Open the branch that delivers.'

const COLUMNS: DataColumn<ListedDelivery>[] = [
  { key: 'order_number', header: 'Order #', width: 145, searchable: true },
  { key: 'customer_name', header: 'Customer', width: 170, searchable: true, hideOnPhone: true },
  {
    key: 'customer_phone',
    header: 'Phone',
    under: 'customer_name',
    searchable: 'phone',
    sortable: false,
    hideOnPhone: 'entirely',
  },
  { key: 'delivery_address', header: 'Address', searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'driver_name',
    header: 'Driver',
    width: 110,
    hideOnPhone: 'entirely',
    // An empty name gives a dash too, not just a missing one.
    cell: ({ driver_name }) => driver_name || '—',
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    // Pending is the one status marked as needing somebody soon.
    cell: ({ status }) => (
      <State needs={status === 'pending' ? 'soon' : undefined}>{capitalised(status)}</State>
    ),
  },
]

/** Orders that a branch brings to its customers with drivers of its own. */
export default function DeliveryOrderList() {
  const { tenantId, branchId } = usePortalContext().context
  const [params, change] = useAddress()
  // Without a show parameter, orders of every status are listed.
  const shown = params.get('show') ?? 'all'
  const [isAdding, setAdding] = useState(false)
  // Holds the id and not the order, so that the details are looked up afresh after each read.
  const [openedId, open] = useState<string | null>(null)
  // Holds the order itself, so the reject dialog keeps what was there when its button was pressed,
  // even if a later read changes or drops that order.
  const [rejected, reject] = useState<ListedDelivery | null>(null)
  // The branch is part of the name, so that each branch listens under its own. Without a branch
  // the filter is left unset.
  useTableNews(`delivery_orders-${branchId ?? 'all'}`, [
    { table: 'delivery_orders', filter: branchId && `branch_id=eq.${branchId}` },
  ])
  // Doesn't run until a tenant or a branch is known. Both are in the key, so the rows of one
  // branch are never taken for those of another.
  const { data, error, refetch } = useQuery({
    queryKey: ['delivery_orders', 'list', tenantId, branchId],
    queryFn: () => readDeliveryOrders({ tenantId, branchId }),
    enabled: Boolean(tenantId || branchId),
    refetchInterval: READ_AGAIN_MS,
  })
  // Searched among all the rows, not just the shown ones: the details stay open when a new status
  // moves the order out of the chosen tab, and close once a read no longer contains it.
  const opened = data?.find(({ id }) => id === openedId)
  // Built once, so the table gets the same columns on each render. The empty dependency list holds
  // because reject is a state setter, which React keeps the same.
  const columns = useMemo(
    (): DataColumn<ListedDelivery>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: 'Actions',
        width: 150,
        sortable: false,
        csv: false,
        cell: (order) => <Steps order={order} onReject={() => reject(order)} />,
      },
    ],
    [],
  )
  // The rows stay undefined until the first read arrives. Without a branch, New Order answers with
  // a message instead of opening the form, since the order would belong nowhere.
  return (
    <>
      <DataTable
        title="Online Orders & Deliveries"
        rows={useMemo(() => data?.filter(({ status }) => shown === 'all' || status === shown), [data, shown])}
        error={error}
        onRetry={refetch}
        columns={columns}
        onRowClick={({ id }) => open(id)}
        searchPlaceholder="Search order, customer, address…"
        file={false}
        toolbar={
          <StatusTabs orders={data} shown={shown} onShow={(next) => change((now) => now.set('show', next))} />
        }
        empty={{ title: 'No orders in this status.' }}
        actions={
          <Button onClick={() => (branchId ? setAdding(true) : notify.error(NO_BRANCH))}>
            <Plus />
            New Order
          </Button>
        }
      />
      {opened && <DeliveryDetails order={opened} onClose={() => open(null)} />}
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <DeliveryOrderForm place={{ tenantId, branchId }} />
      </FormDialog>
      <FormDialog open={rejected !== null} onClose={() => reject(null)}>
        {rejected && <RejectOrder order={rejected} />}
      </FormDialog>
    </>
  )
}

interface StatusTabsProps {
  orders: readonly ListedDelivery[] | undefined
  shown: string
  onShow: (status: string) => void
}

/**
 * Before the first read the orders default to an empty list, so the tabs already stand there,
 * without numbers.
 */
function StatusTabs({ orders = [], shown, onShow }: StatusTabsProps) {
  return (
    <Tabs value={shown} onValueChange={onShow} className="min-w-0">
      <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
        {['all', ...SHOWN_STATUSES].map((status) => {
          // Counted from all orders, not the filtered ones, so the other tabs keep their numbers
          // while one is chosen. Of three orders, two of them pending, 'all' shows 3 and 'pending'
          // 2; a status with none shows no number.
          const found = status === 'all' ? orders : orders.filter((order) => order.status === status)
          return (
            <TabsTrigger key={status} value={status}>
              {/* The blank keeps label and number apart when they are read out. */}
              {`${capitalised(status)} `}
              {found.length > 0 && <span className="text-muted-foreground tabular-nums">{found.length}</span>}
            </TabsTrigger>
          )
        })}
      </TabsList>
    </Tabs>
  )
}

/** The button that takes an order to each status. */
const BUTTONS: Record<string, string> = {
  accepted: 'Accept',
  preparing: 'Preparing',
  ready: 'Ready',
  dispatched: 'Dispatch',
  delivered: 'Delivered',
}

/**
 * Offers the steps that nextStatuses gives for the order's present status. Rejecting goes through
 * onReject, which opens a dialog in the list; the other steps save at once.
 */
function Steps({ order, onReject }: { order: ListedDelivery; onReject: () => void }) {
  // Each row has a save of its own, so a step under way disables that order's buttons and no
  // others. This keeps a second click from sending another status before the first is answered.
  const { mutate, isPending } = useSave((status: string) => setDeliveryOrderStatus(order, status), {
    success: (_, status) => ({ title: 'Success', description: `Order marked as ${status}` }),
    failure: { title: 'Error', description: 'Failed to update' },
    refresh: ['delivery_orders'],
  })
  return (
    <span className="-my-2 flex items-center gap-1">
      {nextStatuses(order.status).map((status) =>
        status === 'rejected' ? (
          <Button
            key={status}
            size="icon"
            variant="ghost"
            aria-label={`Reject ${order.order_number}`}
            title="Reject"
            disabled={isPending}
            onClick={onReject}
          >
            <X />
          </Button>
        ) : (
          <Button
            key={status}
            size="sm"
            variant="outline"
            disabled={isPending}
            onClick={() => mutate(status)}
          >
            {BUTTONS[status]}
          </Button>
        ),
      )}
    </span>
  )
}
