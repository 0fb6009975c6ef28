/*
 * Shows the branch's outside orders in a side sheet and carries out what is tapped on their cards.
 * `useOrderActions` holds what the cards share: the order being acted on and the one approved for
 * removal. Steps and removals pass through `run`, which reports failures and then refreshes both
 * this queue and the open orders. Tendering goes another way: it loads the order's sale into the
 * till and closes the sheet.
 */
import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { failureText } from '@/shared/failures/failures'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Badge } from '@/ui/figures/Badge'
import { Dialog, DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { notify } from '@/ui/layers/toast'
import { Alert } from '@/ui/page/Alert'
import { EmptyState } from '@/ui/page/EmptyState'
import { Skeleton } from '@/ui/page/Skeleton'
import { loadTab } from '../open-orders/loadOrder'
import { refreshOrders } from '../open-orders/saveOrder'
import { useTill, useTillDialog, useTillState } from '../till/useTill'
import { ExternalOrderCard } from './ExternalOrderCard'
import {
  type ExternalOrderAction,
  formatOrderAmount,
  needsCancelAndVoid,
  ORDER_ACTION_LABELS,
} from './externalOrders'
import { type Allowed, askWhoAllows, moveOrder } from './moveOrder'
import { printExternalOrderOnAccept } from './printAccepted'
import { type ExternalOrder, useExternalOrders } from './useExternalOrders'

/** Where the cashier works off what came in by the app, the web or a delivery service. */
export default function ExternalOrdersDialog() {
  const { open, onOpenChange } = useTillDialog('externalOrders')
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  // An error hides the skeleton and the empty text but not the orders, so a failed read isn't
  // taken for an empty queue, and whatever is still held stays listed under the warning.
  const { orders, overdueIds, isLoading, isFetching, error, refresh } = useExternalOrders(branchId)
  const actions = useOrderActions(refresh)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <SheetContent aria-describedby={undefined} className="top-(--messages) sm:max-w-lg">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-3">
            App & web orders ({orders.length})
            {overdueIds.size > 0 && <Badge variant="destructive">{overdueIds.size} overdue</Badge>}
            <Button variant="outline" size="icon" aria-label="Refresh" onClick={() => void refresh()}>
              <RefreshCw aria-hidden className={cn(isFetching && 'animate-spin')} />
            </Button>
          </DialogTitle>
        </DialogHeader>
        <DialogBody className="grid auto-rows-max content-start gap-3">
          {error && <Alert variant="warning">Queue may be out of date: {failureText(error)}</Alert>}
          {isLoading && !error && <Skeleton className="h-44" />}
          {!isLoading && !error && orders.length === 0 && <EmptyState title="No app or web orders." />}
          {orders.map((order) => (
            <ExternalOrderCard
              key={order.id}
              order={order}
              busy={actions.actingId === order.id}
              overdue={overdueIds.has(order.id)}
              approved={actions.approvedId === order.id}
              {...actions.callbacks}
              onTender={(chosen) => void tender(chosen)}
            />
          ))}
        </DialogBody>
      </SheetContent>
    </Dialog>
  )

  async function tender(order: ExternalOrder) {
    // The sheet stays open when the sale could not be loaded, so the cashier still has the order
    // in front of him.
    if (await actions.recall(order)) onOpenChange(false)
  }
}

function useOrderActions(refresh: () => unknown) {
  const till = useTill()
  const [actingId, setActingId] = useState<string | null>(null)
  // One approval for the whole list, tied to an order's id. Approving a second order replaces the
  // first, so no two cards show the reason form together.
  const [approval, setApproval] = useState<{ id: string; allowed: Allowed } | null>(null)

  /** One at a time: a second tap must not move a second order. */
  async function run(order: ExternalOrder, action: () => Promise<unknown>, failure: string) {
    if (actingId) return
    // Makes only this order's card busy. The others keep their buttons, but their taps end at the
    // check above.
    setActingId(order.id)
    try {
      await action()
    } catch (error) {
      // `failure` is the fallback for an error that yields no text of its own.
      notify.error(failureText(error) || failure)
    }
    // Reached after a failure too, because the error was caught above. If it were skipped, `run`
    // would turn away every later action.
    setActingId(null)
    // Not awaited, so the card is free again before the new list has come.
    void refresh()
    refreshOrders()
  }

  async function move(order: ExternalOrder, action: ExternalOrderAction) {
    // When this throws, nothing below runs: no success message and no print, and `run` shows the
    // error.
    const { saleId, stations } = await moveOrder(order, action)
    if (action !== 'accept') {
      notify.success(`Order ${ORDER_ACTION_LABELS[action].toLowerCase()}`)
      return
    }
    const isPaid = order.payment_state === 'paid'
    notify.success(isPaid ? 'Order accepted' : 'Order accepted — recall & pay it in Open Tabs')
    // `order` is still as it was before the move. The print gets a copy in the new state, with the
    // sale just made, or the one already linked when the reply names none.
    const accepted = { ...order, state: 'accepted', tillora_sale_id: saleId ?? order.tillora_sale_id }
    // Not awaited, so a slow printer doesn't keep the card busy.
    void printExternalOrderOnAccept(accepted, till.read().place, stations)
  }

  async function remove(order: ExternalOrder, reason: string) {
    const isVoid = needsCancelAndVoid(order)
    // Taken from the approval of this render, so clearing the state below doesn't take it from the
    // call.
    const { allowed } = approval ?? {}
    // The word counts once: a failed attempt needs a new one.
    setApproval(null)
    await moveOrder(order, isVoid ? 'cancel_void' : 'decline', { reason, allowed })
    // The payment isn't returned here, so the cashier is told the amount. This message goes before
    // the one about the voided sale.
    if (order.payment_state === 'paid') {
      const paid = formatOrderAmount(order.total, order.currency ?? 'ZAR')
      notify.warning('Order deleted', { description: `The customer has paid ${paid}, and must get it back.` })
    } else notify.success(isVoid ? 'Order cancelled and sale voided' : 'Order deleted')
  }

  return {
    actingId,
    approvedId: approval?.id,
    async recall(order: ExternalOrder): Promise<boolean> {
      // The sale id is taken for granted, as the card offers the tender only for a linked order.
      if (!(await loadTab(till, order.tillora_sale_id!))) return false
      // Read after the loading, since the till may have held another customer's sale before.
      const patron = till.read().sale.selectedPatron
      if (order.patron_id && patron) notify.success(`Member: ${patron.name || 'linked'}`)
      return true
    },
    callbacks: {
      onAction: (order: ExternalOrder, action: ExternalOrderAction) =>
        void run(order, () => move(order, action), 'Could not update the order'),
      // Stays outside `run`, so no card is locked while the manager is asked. A refusal leaves the
      // approval state untouched.
      async onRequestDelete(order: ExternalOrder) {
        const allowed = await askWhoAllows(till)
        if (allowed) setApproval({ id: order.id, allowed })
      },
      onDecline: (order: ExternalOrder, reason: string) =>
        void run(order, () => remove(order, reason), 'Could not cancel the order'),
      onKeep: () => setApproval(null),
    },
  }
}
