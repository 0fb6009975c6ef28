/*
 * Shows the orders of a branch, or of a whole company, that came through delivery platforms, and
 * lets the user move them on. The filter lives in the address and decides what readPlatformOrders
 * fetches. The rows feed the two counts at the top and one Order each, whose Steps offers the
 * moves its status allows. A move goes to a server function and then has the orders refreshed, so
 * the page keeps no copy of a status itself.
 */
import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNow } from 'date-fns'
import { Bike, MapPin, NotebookPen, Phone, RefreshCw } from 'lucide-react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { callServerFunction } from '@/core/serverFunctions'
import { useTableNews } from '@/core/useTableNews'
import { counted } from '@/shared/counted'
import { figure, money } from '@/shared/officeText'
import { telephoneLink } from '@/shared/phone'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { State } from '@/ui/figures/State'
import { WIDE_CARD } from '@/ui/ground'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { PlatformLabel } from '../platforms/PlatformLabel'
import {
  isActive,
  type PlatformOrder,
  readPlatformOrders,
  SHOWN,
  type Shown,
  type Step,
  statusLabel,
  stepsOf,
} from './platformOrders'
import { READ_AGAIN_MS } from './readAgain'

const FILTERS: { value: Shown; label: string }[] = [
  { value: 'active', label: 'Active' },
  { value: 'all', label: 'All' },
  { value: 'completed', label: 'Completed' },
]

/** What customers have ordered through delivery platforms, and how far it is. */
export default function PlatformOrdersPage() {
  // A branch, where there is one, narrows everything below; otherwise the whole company is shown,
  // and each row then names its branch.
  const { tenantId, branchId } = usePortalContext().context
  const [params, change] = useAddress()
  const wanted = params.get('show') ?? ''
  // A missing or unknown value in the address, such as show=old, falls back to the active orders.
  const shown = wanted in SHOWN ? (wanted as Shown) : 'active'
  // The name carries the branch, or "all" without one, and the filter is left out in that case.
  useTableNews(`platform_orders-${branchId ?? 'all'}`, [
    { table: 'platform_orders', filter: branchId && `branch_id=eq.${branchId}` },
  ])
  // Place and filter are part of the key, so each combination is cached by itself. The leading
  // 'platform_orders' is the name that Steps gives to refresh, which is why it must stay in front.
  // Nothing is read until a company or branch is known. After that the interval of 30 seconds
  // reads again even if no live news arrives.
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['platform_orders', 'queue', tenantId, branchId, shown],
    queryFn: () => readPlatformOrders({ tenantId, branchId }, shown),
    enabled: Boolean(tenantId || branchId),
    refetchInterval: READ_AGAIN_MS,
  })
  // Both counts come from the loaded rows, not from the database: they reach no further than the
  // filter and the row limit of the read. Under "Completed" both are 0, as none of its statuses is
  // active or received.
  const active = data?.filter(isActive).length ?? 0
  const waiting = data?.filter(({ status }) => status === 'received').length ?? 0
  // An error does not take away rows that were read before: it stands above them. The skeleton
  // shows just while there is neither data nor an error, and the empty list hides itself through
  // its class, leaving the place to the EmptyState.
  return (
    <>
      <PageHeader
        title="Delivery Orders"
        subtitle={data && counted(active, 'active order')}
        actions={
          <Button variant="outline" disabled={isFetching} onClick={() => refetch()}>
            <RefreshCw className={cn(isFetching && 'animate-spin')} />
            Refresh
          </Button>
        }
      />
      <SegmentedToggle
        className="mt-3"
        options={FILTERS}
        value={shown}
        onChange={(next) => change((now) => now.set('show', next))}
      />
      {waiting > 0 && (
        <Alert
          variant="warning"
          className="mt-3"
          title={`${counted(waiting, 'new order')} awaiting acceptance!`}
        />
      )}
      {error && <LoadError what="The delivery orders" error={error} onRetry={refetch} />}
      {!data && !error && <Skeleton className="mt-4 h-64" />}
      {data?.length === 0 && (
        <EmptyState
          icon={Bike}
          title={shown === 'active' ? 'No delivery orders in progress.' : 'No delivery orders.'}
        />
      )}
      <ul className={cn(WIDE_CARD, 'mt-3 divide-y divide-hairline px-4 empty:hidden')}>
        {data?.map((order) => (
          <Order key={order.id} order={order} withBranch={!branchId} />
        ))}
      </ul>
    </>
  )
}

/**
 * One order with its customer, lines, total and next steps. Parts without a value are left out
 * together with their icons, so a missing phone number or address leaves no gap.
 */
function Order({ order, withBranch }: { order: PlatformOrder; withBranch: boolean }) {
  // Labels are compared, not statuses: a status that statusLabel does not know also reads "New
  // Order" and is marked like one. The warning at the top of the page counts exactly 'received'.
  const isNew = statusLabel(order.status) === statusLabel('received')
  // An empty name counts as missing too. The title also serves as the row's accessible label.
  const title = order.customer_name || 'Unknown Customer'
  // A line without a quantity shows 0×. The preparation time is left out for null alone, so 0
  // minutes would still be shown.
  return (
    <li className="flex flex-wrap items-start justify-between gap-x-12 gap-y-3 py-4" aria-label={title}>
      <div className="grid min-w-0 flex-1 basis-72 gap-1">
        <p className="flex flex-wrap items-baseline gap-x-3 gap-y-1">
          <State needs={isNew ? 'now' : undefined}>{statusLabel(order.status)}</State>
          <PlatformLabel platform={order.platform} isShort className="self-center" />
          <span className="text-muted-foreground">
            {[
              order.platform_order_id,
              withBranch && order.branches.name,
              formatDistanceToNow(order.created_at, { addSuffix: true }),
            ]
              .filter(Boolean)
              .join(' · ')}
          </span>
        </p>
        <p className="flex flex-wrap items-center gap-x-4">
          <span className="font-semibold">{title}</span>
          {order.customer_phone && (
            <a
              href={telephoneLink(order.customer_phone)}
              className="inline-flex items-center gap-1.5 hover:underline"
            >
              <Phone aria-hidden className="size-3.5 text-muted-foreground" />
              {order.customer_phone}
            </a>
          )}
        </p>
        {order.delivery_address && (
          <p className="flex gap-1.5">
            <MapPin aria-hidden className="mt-0.5 size-3.5 shrink-0 text-muted-foreground" />
            {order.delivery_address}
          </p>
        )}
        <ul className="mt-1">
          {order.platform_order_items.map(({ id, name, quantity, unit_price }) => (
            <li key={id} className="tabular-nums">
              {figure(quantity ?? 0)}× {name}{' '}
              <span className="text-muted-foreground">{money(unit_price)}</span>
            </li>
          ))}
        </ul>
        {order.notes && (
          <p className="flex gap-1.5 whitespace-pre-line font-medium text-warning">
            <NotebookPen aria-hidden className="mt-0.5 size-3.5 shrink-0" />
            {order.notes}
          </p>
        )}
      </div>
      <div className="grid justify-items-end gap-1 max-sm:w-full">
        <p className="font-semibold text-xl tabular-nums">{money(order.order_total)}</p>
        {order.estimated_prep_minutes !== null && (
          <p className="text-muted-foreground">{order.estimated_prep_minutes} min prep</p>
        )}
        <Steps order={order} />
      </div>
    </li>
  )
}

/**
 * The buttons for an order's next steps. They come from stepsOf, so a new step belongs in that
 * table and not here.
 */
function Steps({ order: { id, status } }: { order: PlatformOrder }) {
  // Each order has its own save: while one is pending, its own buttons are disabled and those of
  // the other orders stay usable. The status on screen changes when the orders have been read
  // again.
  const { mutate, isPending } = useSave(
    (action: Step) => callServerFunction('delivery-order-update', { order_id: id, action }),
    { success: (_, action) => `Order ${action}`, failure: 'Error', refresh: ['platform_orders'] },
  )
  // An order at its end, such as a completed one, has no steps; the paragraph is then empty and
  // hides itself, margin included.
  return (
    <p className="mt-2 flex gap-2 empty:hidden">
      {stepsOf(status).map(({ step, label }) => (
        <Button
          key={step}
          variant={step === 'deny' ? 'ghost' : 'outline'}
          disabled={isPending}
          onClick={() => mutate(step)}
        >
          {label}
        </Button>
      ))}
    </p>
  )
}
