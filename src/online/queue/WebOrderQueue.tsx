import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { printCollectionSlip } from '@/printing/slips/collectionSlip'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { SegmentedToggle } from '@/ui/fields/SegmentedToggle'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import { AskDialog } from './AskDialog'
import { WebOrderCard } from './WebOrderCard'
import {
  countOf,
  moveWebOrder,
  numberOf,
  type QueueFilter,
  shownOrders,
  useWebOrders,
  type WebOrder,
} from './webOrders'

interface WebOrderQueueProps {
  branchId: string
  storeName?: string | null
  branchName?: string | null
  /** Brings an order to the till; missing where there is none. */
  onLoad?: (order: WebOrder) => void
  /** Orders are taken away at a till, or by a manager. */
  mayCancel: boolean
}

const FILTERS: readonly { value: QueueFilter; label: string }[] = [
  { value: 'active', label: 'Active' },
  { value: 'received', label: 'New' },
  { value: 'loaded_at_pos', label: 'At POS' },
  { value: 'completed', label: 'Done' },
]

/** What the branch's web shop has sold, and where it stands. In the back office and over the till. */
export function WebOrderQueue({ branchId, storeName, branchName, onLoad, mayCancel }: WebOrderQueueProps) {
  const { data: orders, error, isPending, isFetching, refetch } = useWebOrders(branchId)
  const [filter, setFilter] = useState<QueueFilter>('active')
  const [search, setSearch] = useState('')
  const [asked, ask] = useState<{ order: WebOrder; for: 'collected' | 'cancel' } | null>(null)
  const moving = useSave(
    ({ order, ...move }: { order: WebOrder } & Parameters<typeof moveWebOrder>[2]) =>
      moveWebOrder(branchId, order, move),
    { refresh: ['web-orders', 'external-orders'] },
  )

  async function collect(order: WebOrder, signedByName: string) {
    if (!(await moving.attempt({ order, action: 'collected', signedByName }))) return
    ask(null)
    notify.success(`Order ${numberOf(order)} marked collected`)
    const slip = { ...slipOf(order), storeName, branchName, signedByName, collectedAt: new Date() }
    // The goods are gone, whatever becomes of the paper.
    printCollectionSlip(slip).catch((failure) => notify.error(failure))
  }

  if (isPending) return <Skeleton className="h-60" />
  if (!orders) return <LoadError what="The online orders" error={error} onRetry={refetch} />
  const shown = shownOrders(orders, filter, search)
  return (
    <div className="grid content-start gap-4">
      {error && <Alert variant="warning">Without a line. This is how the orders stood before.</Alert>}
      <div className="flex flex-wrap items-center gap-3">
        <SegmentedToggle
          options={[
            ...FILTERS.map(({ value, label }) => ({ value, label: `${label} (${countOf(orders, value)})` })),
            { value: 'all' as const, label: 'All' },
          ]}
          value={filter}
          onChange={setFilter}
        />
        <Input
          type="search"
          className="min-w-0 max-w-80 flex-1 basis-60"
          aria-label="Search"
          placeholder="Search order #, name, email, phone…"
          value={search}
          onValueChange={setSearch}
        />
        <Button variant="outline" onClick={() => refetch()}>
          <RefreshCw aria-hidden className={cn(isFetching && 'animate-spin motion-reduce:animate-none')} />
          Refresh
        </Button>
      </div>
      {shown.length === 0 && <EmptyState title="No orders match your filter yet." />}
      {shown.map((order) => (
        <WebOrderCard
          key={order.id}
          order={order}
          isBusy={moving.isPending && moving.variables?.order.id === order.id}
          onLoad={onLoad && (() => onLoad(order))}
          onReady={async () => {
            if (await moving.attempt({ order, action: 'ready' })) notify.success('Order marked ready')
          }}
          onCollect={() => ask({ order, for: 'collected' })}
          onCancel={mayCancel ? () => ask({ order, for: 'cancel' }) : undefined}
        />
      ))}
      {asked?.for === 'collected' && (
        <AskDialog
          title="Mark order as collected"
          text={`Order ${numberOf(asked.order)} ${
            asked.order.paid_online
              ? '— paid online, no payment to collect.'
              : '— payment must already be captured at POS.'
          }`}
          label="Name of person collecting"
          placeholder="Full name"
          hint="A collection slip will print with a signature line for the customer to sign."
          initial={asked.order.customer_name ?? ''}
          action="Confirm & print slip"
          isRequired
          isBusy={moving.isPending}
          onAnswer={(name) => void collect(asked.order, name)}
          onClose={() => ask(null)}
        />
      )}
      {asked?.for === 'cancel' && (
        <AskDialog
          title={`Cancel order ${numberOf(asked.order)}?`}
          text={
            asked.order.paid_online
              ? 'The customer has paid in the web shop, and this gives them nothing back: refund them there.'
              : 'The web shop tells the customer.'
          }
          label="Cancel reason"
          initial="Cancelled at POS"
          action="Cancel order"
          // "Cancel" would mean either.
          back="Back"
          isDestructive
          isBusy={moving.isPending}
          onAnswer={async (reason) => {
            if (!(await moving.attempt({ order: asked.order, action: 'cancel', reason }))) return
            ask(null)
            notify.success('Order cancelled')
          }}
          onClose={() => ask(null)}
        />
      )}
    </div>
  )
}

const slipOf = (order: WebOrder) => ({
  orderNumber: numberOf(order),
  fulfilmentType: `ONLINE / ${(order.fulfilment_type ?? 'collection').replace('_', ' ').toUpperCase()}`,
  paidOnline: order.paid_online,
  paymentMethod: order.payment_method,
  customerName: order.customer_name,
  customerPhone: order.customer_phone,
  currency: order.currency,
  total: Number(order.total ?? 0),
  items: order.items.map(({ name, quantity, line_total }) => ({
    name: name ?? 'Item',
    quantity: Number(quantity ?? 1),
    lineTotal: Number(line_total ?? 0),
  })),
})
