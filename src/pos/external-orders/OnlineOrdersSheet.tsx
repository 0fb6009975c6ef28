import { Globe } from 'lucide-react'
import { clockTime } from '@/shared/clockTime'
import { formatMoney } from '@/shared/money'
import { Badge } from '@/ui/Badge'
import { Dialog, DialogBody, DialogHeader, DialogTitle } from '@/ui/Dialog'
import { EmptyState } from '@/ui/EmptyState'
import { SheetContent } from '@/ui/Sheet'
import { useTillDialog, useTillState } from '../till/useTill'
import { fulfilmentText } from './ExternalOrderCard'
import { useExternalOrders } from './useExternalOrders'

/** What waits in the branch's web shop. It is only looked at here. */
export default function OnlineOrdersSheet() {
  const { open, onOpenChange } = useTillDialog('onlineOrders')
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  const { wooOrders: orders } = useExternalOrders(branchId)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <SheetContent aria-describedby={undefined} className="top-(--messages)">
        <DialogHeader>
          <DialogTitle className="flex items-center gap-2">
            <Globe aria-hidden className="size-5" />
            Online orders ({orders.length})
          </DialogTitle>
        </DialogHeader>
        <DialogBody className="grid auto-rows-max content-start gap-3">
          {orders.length === 0 && <EmptyState title="No pending online orders." />}
          {orders.map((order) => (
            <article key={order.id} className="grid gap-1 rounded-md border p-3">
              <p className="flex justify-between gap-3 font-semibold">
                #{order.wc_order_number}
                <span className="tabular-nums">{formatMoney(order.total ?? 0, { prefix: 'R ' })}</span>
              </p>
              <p className="flex justify-between gap-3">
                {order.customer_name || 'Guest'}
                {order.paid_online && <Badge variant="success">PAID</Badge>}
              </p>
              <p className="flex items-center gap-2 text-muted-foreground text-sm">
                {order.fulfilment_type && (
                  <Badge variant="secondary">{fulfilmentText(order.fulfilment_type)}</Badge>
                )}
                {clockTime(order.received_at)}
              </p>
            </article>
          ))}
        </DialogBody>
      </SheetContent>
    </Dialog>
  )
}
