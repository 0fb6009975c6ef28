/*
 * Draws one order from outside the till, with its lines, its state and the buttons that fit it.
 * The card changes nothing itself: each tap hands the order to a callback, and `busy`, `overdue`
 * and `approved` come back down as props. The upper part offers the next step and, for a linked
 * order that isn't paid, the tender. `Removal` at the foot works in two stages, first asking for
 * approval and then for a reason, and that typed reason is the only state kept here.
 */
import { useState } from 'react'
import { clockTime } from '@/shared/clockTime'
import { fulfilmentText } from '@/shared/fulfilmentText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { Badge } from '@/ui/figures/Badge'
import {
  type ExternalOrderAction,
  type ExternalOrderState,
  formatOrderAmount,
  formatPromisedTime,
  isLinkedToSale,
  isUnlinkedPendingOrder,
  needsCancelAndVoid,
  nextOrderAction,
  ORDER_ACTION_LABELS,
  ORDER_SOURCE_LABELS,
  ORDER_STATE_LABELS,
} from './externalOrders'
import type { ExternalOrder } from './useExternalOrders'

interface ExternalOrderCardProps {
  order: ExternalOrder
  /**
   * Locks the buttons that would change this order while one of its actions runs. The form's
   * Cancel stays usable.
   */
  busy: boolean
  overdue: boolean
  /** A manager has agreed to take it away, and the reason is asked for. */
  approved: boolean
  /**
   * Gets the step that `nextOrderAction` gave for the state on the card, so an order that has
   * moved on since is still asked for the older step.
   */
  onAction: (order: ExternalOrder, action: ExternalOrderAction) => void
  onTender: (order: ExternalOrder) => void
  /**
   * Deletes nothing yet. It asks for the approval, and the reason form appears once `approved`
   * comes back true.
   */
  onRequestDelete: (order: ExternalOrder) => void
  /**
   * Serves both ways of removal, and the receiver must work out which one applies. The reason
   * arrives trimmed and with at least `SHORTEST_REASON` characters.
   */
  onDecline: (order: ExternalOrder, reason: string) => void
  /**
   * Gives the approval back and leaves the order as it is.
   */
  onKeep: () => void
}

export function ExternalOrderCard(props: ExternalOrderCardProps) {
  const { order, busy, overdue, onAction, onTender } = props
  // An order that names no currency is shown in rand, its total and its lines alike.
  const currency = order.currency ?? 'ZAR'
  const isLinked = isLinkedToSale(order)
  // Every other payment state counts as unpaid, a missing one too. Together with `isLinked` it
  // decides on the tender button and the hint about Open Tabs.
  const isPaid = order.payment_state === 'paid'
  // Where the state has no next step this is empty, and the button is left out.
  const next = nextOrderAction(order.state)
  return (
    <article
      aria-label={`Order ${order.order_number}`}
      className={cn('overflow-hidden rounded-md border', overdue && 'border-destructive')}
    >
      {overdue && (
        <p className="flex justify-between gap-2 bg-destructive px-3 py-1.5 font-semibold text-destructive-foreground text-sm">
          COLLECTION OVERDUE — CHECK ORDER
          <span className="tabular-nums">{formatPromisedTime(order.promised_at)}</span>
        </p>
      )}
      <div className="grid grid-cols-1 gap-2 p-3">
        <header className="flex items-start justify-between gap-3">
          <div className="min-w-0">
            <h3 className="font-semibold text-lg leading-6">#{order.order_number}</h3>
            <p className="truncate text-muted-foreground">{order.customer_display_name || 'Guest'}</p>
          </div>
          <p className="shrink-0 text-right font-semibold text-lg tabular-nums leading-6">
            {formatOrderAmount(order.total, currency)}
            {order.payment_state && (
              <span className="block font-medium text-muted-foreground text-sm">
                {order.payment_state.toUpperCase()}
              </span>
            )}
          </p>
        </header>
        <p className="flex flex-wrap items-center gap-1.5 text-sm">
          <Badge variant="secondary">{ORDER_SOURCE_LABELS[order.source ?? ''] ?? order.source}</Badge>
          <Badge variant="secondary">{ORDER_STATE_LABELS[order.state as ExternalOrderState]}</Badge>
          {order.fulfilment_type && (
            <Badge variant="secondary">{fulfilmentText(order.fulfilment_type)}</Badge>
          )}
          {order.promised_at && <span className="tabular-nums">for {clockTime(order.promised_at)}</span>}
        </p>
        {order.items.length > 0 && (
          <ul className="border-y py-1.5 text-base">
            {order.items.map((item) => (
              <li key={item.id} className="flex justify-between gap-3">
                <span>
                  {item.quantity} x {item.name}
                  {item.notes && ` — ${item.notes}`}
                </span>
                <span className="shrink-0 tabular-nums">{formatOrderAmount(item.line_total, currency)}</span>
              </li>
            ))}
          </ul>
        )}
        {order.customer_note && <p>Note: {order.customer_note}</p>}
        {isLinked && !isPaid && (
          <p className="text-muted-foreground text-sm">
            On the till as an open tab — Recall & Pay in Open Tabs
          </p>
        )}
        {order.sale_handoff_status === 'blocked' && (
          <p className="text-destructive text-sm">
            Could not be put on the till. Fix the item(s) and try Accept again, or ring it up as normal.
          </p>
        )}
        <div className="flex flex-wrap gap-2">
          {next && (
            <Button
              variant={next === 'accept' ? 'default' : 'outline'}
              className="min-w-32 flex-1"
              disabled={busy}
              onClick={() => onAction(order, next)}
            >
              {ORDER_ACTION_LABELS[next]}
            </Button>
          )}
          {isLinked && !isPaid && (
            <Button
              variant="outline"
              className="min-w-32 flex-1"
              disabled={busy}
              onClick={() => onTender(order)}
            >
              Tender now
            </Button>
          )}
        </div>
        <Removal {...props} />
      </div>
    </article>
  )
}

/**
 * Counted after trimming: " ab " comes to 2 and is refused, "abc" comes to 3 and passes.
 */
const SHORTEST_REASON = 3

function Removal({ order, busy, approved, onRequestDelete, onDecline, onKeep }: ExternalOrderCardProps) {
  // Lives in `Removal` and not in the form, so it outlasts the form. After a failed attempt the
  // approval is gone, but the text is there again once a new one is given.
  const [reason, setReason] = useState('')
  // Chooses the wording only. The dialog makes the same test on the order to choose the action, so
  // the two must keep using one function.
  const isVoid = needsCancelAndVoid(order)
  // Neither kind of removal fits. A linked order then gets the advice to refund, and any other
  // shows nothing at all.
  if (!isVoid && !isUnlinkedPendingOrder(order)) {
    return isLinkedToSale(order) ? (
      <p className="text-muted-foreground text-sm">
        On the till and paid — refund the sale to cancel this order.
      </p>
    ) : null
  }
  // Without approval there is only the request button, so no reason can be typed or sent before a
  // manager has agreed.
  if (!approved) {
    return (
      <Button variant="outline" disabled={busy} onClick={() => onRequestDelete(order)}>
        {isVoid ? 'Cancel & void (manager)' : 'Delete order (manager)'}
      </Button>
    )
  }
  return (
    <form
      className="grid gap-2"
      onSubmit={(event) => {
        // Otherwise the browser would submit the form itself and load the page anew, and the till
        // with it.
        event.preventDefault()
        // The same test as on the submit button, so that `onDecline` depends on neither the button
        // nor how the form was sent.
        if (reason.trim().length >= SHORTEST_REASON && !busy) onDecline(order, reason.trim())
      }}
    >
      <Input
        autoFocus
        autoComplete="off"
        aria-label="Reason"
        placeholder={isVoid ? 'Reason for cancelling (required)' : 'Reason for deleting (required)'}
        value={reason}
        onValueChange={setReason}
      />
      <div className="flex gap-2">
        <Button
          type="submit"
          variant="destructive"
          className="flex-1"
          disabled={busy || reason.trim().length < SHORTEST_REASON}
        >
          {isVoid ? 'Confirm cancel & void' : 'Confirm delete'}
        </Button>
        <Button
          variant="outline"
          onClick={() => {
            // Withdrawing the approval hides the form but keeps this component, so the old text
            // would otherwise stand in the next form for this order.
            setReason('')
            onKeep()
          }}
        >
          Cancel
        </Button>
      </div>
    </form>
  )
}
