/*
 * Shows one open tab in full inside the tabs dialog, and supplies the short note that each row of
 * the list carries. The heading, customer, times and amounts come from the tab handed in and stand
 * there at once, while the items are read separately by the order's id. Buttons pass the tab back
 * to the caller's actions; nothing is saved or removed here.
 */
import { formatDistanceToNow } from 'date-fns'
import { ArrowLeft } from 'lucide-react'
import type { CartLine } from '@/sale/cart/cartLine'
import { lineAmount } from '@/sale/cart/totals'
import { perUnit, quantityText } from '@/sale/cart/typedQuantity'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { DialogBody, DialogFooter, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { externalOrderBanner } from '../external-orders/externalOrders'
import { type OpenTab, useTabLines } from './openTabs'

/**
 * What can be done with a tab, shared by the rows and the detail view so that both act alike. The
 * callbacks return nothing: whoever supplies them waits for the result, and isBusy tells the
 * buttons when that is going on.
 */
export interface TabActions {
  isBusy: boolean
  onRecall: (tab: OpenTab) => void
  onVoid: (tab: OpenTab) => void
  onDelete: (tab: OpenTab) => void
}

interface TabDetailsProps extends TabActions {
  branchId: string
  tab: OpenTab
  onBack: () => void
}

export function TabDetails({ branchId, tab, isBusy, onRecall, onVoid, onDelete, onBack }: TabDetailsProps) {
  // A failed read spoils just the item list: the rest of the tab and its buttons stay usable. The
  // placeholder needs both lines and error to be missing, and "No items" needs a list that was
  // read and is empty, so neither is mistaken for a failure.
  const { data: lines, error, refetch } = useTabLines(branchId, tab.id)
  // Subtotal and total are the order's own figures, not sums of the lines below, so they show
  // before the items do. An order from outside loses Delete and Void, as in the list, and keeps
  // Recall.
  return (
    <>
      <DialogHeader>
        <DialogTitle className="flex items-center gap-2">
          <Button
            variant="ghost"
            size="icon"
            aria-label="Back to the tabs"
            className="-my-3"
            onClick={onBack}
          >
            <ArrowLeft />
          </Button>
          Tab — {tab.order_number}
        </DialogTitle>
      </DialogHeader>
      <DialogBody className="grid content-start gap-3">
        {tab.isExternal && (
          <Badge variant="info" className="justify-self-start">
            {externalOrderBanner(tab.source)}
          </Badge>
        )}
        <dl className="grid grid-cols-[auto_1fr] gap-x-6 gap-y-1 [&>dt]:text-muted-foreground">
          <dt>Order</dt>
          <dd>{tab.order_number}</dd>
          {tab.table_number && (
            <>
              <dt>Table</dt>
              <dd>{tab.table_number}</dd>
            </>
          )}
          {tab.customer_name && (
            <>
              <dt>Customer</dt>
              <dd className="font-semibold">{tab.customer_name}</dd>
            </>
          )}
          <dt>Type</dt>
          <dd className="first-letter:uppercase">{tab.order_type ?? '—'}</dd>
          <dt>Opened</dt>
          <dd>{openedText(tab)}</dd>
        </dl>
        <h3 className="font-medium">Items</h3>
        {error && <LoadError what="The items" error={error} onRetry={refetch} />}
        {!lines && !error && <Skeleton className="h-22" />}
        {lines?.length === 0 && <p className="text-muted-foreground">No items on this tab</p>}
        <ul aria-label="Items">
          {lines?.map((line) => (
            <Line key={line.key} line={line} />
          ))}
        </ul>
        <dl className="grid grid-cols-[1fr_auto] gap-y-1 border-t pt-3 text-right tabular-nums">
          <dt className="text-left">Subtotal</dt>
          <dd>{money(tab.subtotal)}</dd>
          <dt className="text-left font-semibold text-lg">Total</dt>
          <dd className="font-semibold text-2xl">{money(tab.total_amount)}</dd>
        </dl>
      </DialogBody>
      <DialogFooter>
        {!tab.isExternal && (
          <>
            <Button
              variant="outline"
              size="lg"
              className="text-destructive"
              disabled={isBusy}
              onClick={() => onDelete(tab)}
            >
              Delete
            </Button>
            <Button variant="outline" size="lg" disabled={isBusy} onClick={() => onVoid(tab)}>
              Void
            </Button>
          </>
        )}
        <Button size="lg" disabled={isBusy} onClick={() => onRecall(tab)}>
          Recall & Pay
        </Button>
      </DialogFooter>
    </>
  )
}

/**
 * The × marks a plain count. It is left out where perUnit accepts the typed unit, since
 * quantityText is given that unit too. The amount is worked out by lineAmount, not read from the
 * order.
 */
const Line = ({ line }: { line: CartLine }) => (
  <li className="flex gap-3 border-hairline border-b py-2 tabular-nums last:border-b-0">
    <span className="min-w-0 flex-1">{line.name}</span>
    <span>
      {perUnit(line.typedUnit) ? '' : '×'}
      {quantityText(line.quantity, line.typedUnit)}
    </span>
    <span className="w-24 text-right font-medium">{money(lineAmount(line))}</span>
  </li>
)

/**
 * Measured from the clock at each render, with no timer here to move it on: an order created at
 * 12:00 and drawn at 12:05 reads "5 minutes ago". A created_at that is no valid date makes the
 * formatter throw.
 */
const openedText = ({ created_at }: OpenTab) => formatDistanceToNow(new Date(created_at), { addSuffix: true })

/**
 * Words the age and the outside banner just as the details do, but leaves out a missing order type
 * where the details put a dash.
 */
export function TabNote({ tab }: { tab: OpenTab }) {
  return (
    <p className="flex flex-wrap items-center gap-x-2 text-muted-foreground text-sm">
      {tab.isExternal && <Badge variant="info">{externalOrderBanner(tab.source)}</Badge>}
      {openedText(tab)}
      {tab.order_type && <span className="inline-block first-letter:uppercase">{tab.order_type}</span>}
    </p>
  )
}
