import { formatDistanceToNowStrict } from 'date-fns'
import { Bike, Mail, Phone, Store, UserRound, Utensils } from 'lucide-react'
import { fulfilmentText } from '@/shared/fulfilmentText'
import { dateTime, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { actionsFor, numberOf, WEB_ORDER_STATES, type WebOrder } from './webOrders'

const TYPE_ICONS = { delivery: Bike, dine_in: Utensils }

export const amountIn = (currency: string | null, amount: number | null) =>
  !currency || currency === 'ZAR' ? money(amount) : `${currency} ${(amount ?? 0).toFixed(2)}`

interface WebOrderCardProps {
  order: WebOrder
  isBusy: boolean
  /** Missing where there is no till. */
  onLoad?: () => void
  onReady: () => void
  onCollect: () => void
  onCancel?: () => void
}

export function WebOrderCard({ order, isBusy, onLoad, onReady, onCollect, onCancel }: WebOrderCardProps) {
  const state = WEB_ORDER_STATES[order.state]
  const Type = TYPE_ICONS[order.fulfilment_type as keyof typeof TYPE_ICONS] ?? Store
  const { mayLoad, mayReady, mayCollect, mayCancel } = actionsFor(order)
  return (
    <article aria-label={`Order ${numberOf(order)}`} className="grid gap-3 rounded-lg border bg-card p-4">
      <header className="flex items-start justify-between gap-3">
        <div className="grid gap-1.5">
          <h3 className="flex flex-wrap items-center gap-2 font-semibold text-lg leading-6">
            {numberOf(order)}
            <Badge variant={state?.look}>{state?.label ?? order.state}</Badge>
            {order.ready_at && order.state !== 'completed' && <Badge variant="success">Ready</Badge>}
            <Badge variant="secondary">
              <Type aria-hidden />
              {fulfilmentText(order.fulfilment_type ?? 'collection')}
            </Badge>
            {order.paid_online && <Badge variant="success">Paid online</Badge>}
            {order.payment_method && <Badge variant="outline">{order.payment_method}</Badge>}
          </h3>
          <p className="text-muted-foreground text-sm">
            {formatDistanceToNowStrict(new Date(order.received_at), { addSuffix: true })}
            {order.state === 'loaded_at_pos' && order.till && ` · at till ${order.till}`}
            {order.sale_number && ` · rung up as ${order.sale_number}`}
          </p>
        </div>
        <p className="shrink-0 text-right font-semibold text-lg tabular-nums leading-6">
          {amountIn(order.currency, order.total)}
          <span className="block font-normal text-muted-foreground text-sm">WC: {order.wc_status}</span>
        </p>
      </header>
      <Customer order={order} />
      {order.customer_note && <p className="font-medium">“{order.customer_note}”</p>}
      <ul className="grid gap-1 border-t pt-3 text-control">
        {order.items.length === 0 && <li className="text-muted-foreground">No line items captured.</li>}
        {order.items.map((item) => (
          <li key={item.id} className="flex justify-between gap-3">
            <span className="min-w-0">
              {Number(item.quantity ?? 1)}× {item.name}
              {item.sku && <span className="text-muted-foreground"> ({item.sku})</span>}
              {item.choices.length > 0 && (
                <span className="block text-muted-foreground text-sm">{item.choices.join(', ')}</span>
              )}
            </span>
            <span className="shrink-0 tabular-nums">{amountIn(order.currency, item.line_total)}</span>
          </li>
        ))}
      </ul>
      {order.cancel_reason && (
        <p className="text-muted-foreground text-sm">Cancelled: {order.cancel_reason}</p>
      )}
      {order.signed_by_name && (
        <p className="text-muted-foreground text-sm">
          Collected by {order.signed_by_name}
          {order.completed_at && `, ${dateTime(order.completed_at)}`}
        </p>
      )}
      <div className="flex flex-wrap gap-2 empty:hidden">
        {mayLoad && onLoad && (
          <Button disabled={isBusy} onClick={onLoad}>
            Load to POS
          </Button>
        )}
        {mayReady && (
          <Button variant="outline" disabled={isBusy} onClick={onReady}>
            Mark ready for pickup
          </Button>
        )}
        {mayCollect && (
          <Button variant="outline" disabled={isBusy} onClick={onCollect}>
            Mark collected & print slip
          </Button>
        )}
        {mayCancel && onCancel && (
          <Button variant="outline" className="text-destructive" disabled={isBusy} onClick={onCancel}>
            Cancel
          </Button>
        )}
      </div>
    </article>
  )
}

function Customer({ order }: { order: WebOrder }) {
  const facts = [
    [UserRound, order.customer_name],
    [Phone, order.customer_phone],
    [Mail, order.customer_email],
  ] as const
  return (
    <p className="flex flex-wrap gap-x-4 gap-y-1 text-control empty:hidden">
      {facts.map(
        ([Icon, text]) =>
          text && (
            <span key={text} className="inline-flex min-w-0 items-center gap-1.5">
              <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              <span className="truncate">{text}</span>
            </span>
          ),
      )}
    </p>
  )
}
