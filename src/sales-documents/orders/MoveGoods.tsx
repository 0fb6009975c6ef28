/*
 * Turns what is left of a sales order into a delivery note or an invoice, whole or in part.
 * MoveGoods reads the order once and holds that reading still, while Quantities keeps the typed
 * amounts and the id of the document to be made. Sending uses that same id until the order has
 * been read again. A success closes the dialog; a refusal reads the order anew and starts the form
 * over; a lost answer changes nothing, so that the same request can be repeated.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { isNoReply } from '@/shared/failures/failures'
import { newId } from '@/shared/ids'
import { figure } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from '@/ui/dataTable/Table'
import { NumberField } from '@/ui/fields/NumberField'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { withinCredit } from '../credit/askForOverride'
import { actOnDocument, useDocumentStep } from '../salesDocuments'
import { leftOf, type Move, readSalesOrder, type SalesOrder } from './salesOrders'

/**
 * Keyed by the move, so a further kind of move needs its own entry here.
 */
const WORDS = {
  deliver: {
    title: 'Deliver',
    moved: 'Delivered',
    action: 'Create delivery note',
    done: 'Delivery note created',
    failed: 'Failed',
    nothing: 'Nothing left to deliver on this order',
  },
  invoice: {
    title: 'Invoice',
    moved: 'Invoiced',
    action: 'Create invoice',
    done: 'Invoice created',
    failed: 'Failed to invoice',
    nothing: 'Nothing left to invoice on this order',
  },
}

interface MoveGoodsProps {
  /**
   * Enough for the title and the read. The lines and quantities come from the dialog's own
   * reading, not from the caller.
   */
  order: { id: string; order_number: string | null }
  move: Move
  onClose: () => void
}

/** Delivers or invoices an order: all that is left of it, unless somebody types less. */
export function MoveGoods({ order, move, onClose }: MoveGoodsProps) {
  // Its own key, so that it stays as it was opened: a repeat after a lost answer must mean the same goods.
  const { data, dataUpdatedAt, error, refetch } = useQuery({
    queryKey: ['order_left', order.id],
    // The endless staleTime keeps a refocused window or a reconnect from replacing the quantities
    // while somebody types. With gcTime at 0 the reading is dropped once the dialog is gone, so
    // the next opening starts from a fresh one.
    queryFn: () => readSalesOrder(order.id),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent className="sm:max-w-3xl" aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>
            {WORDS[move].title} {order.order_number}
          </DialogTitle>
        </DialogHeader>
        {data ? (
          <Quantities key={dataUpdatedAt} order={data} move={move} onClose={onClose} onRefused={refetch} />
        ) : (
          <DialogBody>
            {error ? (
              <LoadError what="The order" error={error} onRetry={refetch} />
            ) : (
              <Skeleton className="h-control" />
            )}
          </DialogBody>
        )}
      </DialogContent>
    </Dialog>
  )
}

interface QuantitiesProps extends Omit<MoveGoodsProps, 'order'> {
  order: SalesOrder
  /**
   * Called after a refusal to read the order again. The new dataUpdatedAt is the key of
   * Quantities, so React mounts it anew with fresh state.
   */
  onRefused: () => unknown
}

function Quantities({ order, move, onClose, onRefused }: QuantitiesProps) {
  const words = WORDS[move]
  // Lines with nothing left are neither shown nor sent. If none remain, the dialog says so and the
  // button stays disabled.
  const lines = order.lines.filter((line) => leftOf(line, move) > 0)
  // newId is passed as a function, so React calls it once per mount and later renders keep the id.
  // Made at each click instead, a repeat after a lost answer would ask for a second document. The
  // remount after a new reading brings a new id along with new quantities.
  const [documentId] = useState(newId)
  // Starts with everything that is left, by line id. An emptied field is held as null, so that it
  // can stay blank while somebody types.
  const [typed, setTyped] = useState<Record<string, number | null>>(() =>
    Object.fromEntries(lines.map((line) => [line.id, leftOf(line, move)])),
  )
  // Drops blanks and zeros before sending: { a: 2, b: null, c: 0 } becomes { a: 2 }. The button
  // below is disabled when nothing remains. The type guard tells TypeScript that the nulls are
  // gone.
  const quantities = Object.fromEntries(
    Object.entries(typed).filter((entry): entry is [string, number] => (entry[1] ?? 0) > 0),
  )
  const { mayManage: mayOverride } = useMayManage('manage_finance', order.tenant_id)
  // A delivery goes straight to actOnDocument. An invoice goes through withinCredit, which
  // supplies the override that is sent along. Should it call back more than once, the document id
  // and quantities are the same each time.
  const { mutate, isPending } = useDocumentStep(
    () =>
      move === 'deliver'
        ? actOnDocument({ action: 'deliver', orderId: order.id, noteId: documentId, quantities })
        : withinCredit(mayOverride, (override) =>
            actOnDocument({
              action: 'invoice_order',
              orderId: order.id,
              invoiceId: documentId,
              quantities,
              override,
            }),
          ),
    {
      failure: words.failed,
      onSaved(made) {
        // Without a result there is no document to announce, so the dialog stays open with what
        // was typed.
        if (!made) return
        notify.success(words.done, { description: made.number })
        onClose()
      },
      onFailed(error) {
        // Without a reply nobody knows whether the document was made, so the id and quantities
        // must stay for the repeat. Any other failure reads the order again, as the amounts on
        // screen may be out of date.
        if (!isNoReply(error)) void onRefused()
        return false
      },
    },
  )
  // The Ordered column leaves out what was cancelled: 10 ordered and 2 cancelled show as 8. The
  // field's upper limit is what is left for this move, the same figure it started with.
  return (
    <>
      <DialogBody>
        {lines.length === 0 ? (
          <p className="py-4 text-muted-foreground">{words.nothing}</p>
        ) : (
          <Table>
            <TableHeader>
              <TableRow>
                <TableHead>Description</TableHead>
                <TableHead numeric className="max-sm:hidden">
                  Ordered
                </TableHead>
                <TableHead numeric className="max-sm:hidden">
                  {words.moved}
                </TableHead>
                <TableHead numeric>Now</TableHead>
              </TableRow>
            </TableHeader>
            <TableBody>
              {lines.map((line) => (
                <TableRow key={line.id}>
                  <TableCell>{line.description}</TableCell>
                  <TableCell numeric className="max-sm:hidden">
                    {figure(line.quantity_ordered - line.quantity_cancelled)}
                  </TableCell>
                  <TableCell numeric className="max-sm:hidden">
                    {figure(move === 'deliver' ? line.quantity_delivered : line.quantity_invoiced)}
                  </TableCell>
                  <TableCell numeric className="w-28 py-1">
                    <NumberField
                      aria-label={`Quantity of ${line.description}`}
                      value={typed[line.id] ?? null}
                      onValueChange={(quantity) => setTyped({ ...typed, [line.id]: quantity })}
                      min={0}
                      max={leftOf(line, move)}
                      decimals={3}
                      trimZeros
                    />
                  </TableCell>
                </TableRow>
              ))}
            </TableBody>
          </Table>
        )}
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={isPending || Object.keys(quantities).length === 0} onClick={() => mutate()}>
          {words.action}
        </Button>
      </DialogFooter>
    </>
  )
}
