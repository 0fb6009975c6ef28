/*
 * Offers the steps an order can take in its present status, as a row of buttons. Confirming,
 * picking and printing run from here, each with its own pending flag, so that a running step
 * disables its own button and not the others. Delivering and invoicing are only reported through
 * onMove, because they need quantities first.
 */
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { attempt } from '../attempts'
import { withinCredit } from '../credit/askForOverride'
import { printSalesOrder } from '../paper/printDocument'
import { actOnDocument, useDocumentStep } from '../salesDocuments'
import { isOffered, type Move, mayBePicked } from './salesOrders'

interface OrderStepsProps {
  order: { id: string; tenant_id: string; status: string }
  /**
   * Set for a row in a list; it also leaves out the Print button.
   */
  size?: 'sm'
  onMove: (move: Move) => void
}

/** What becomes of an order next. */
export function OrderSteps({ order, size, onMove }: OrderStepsProps) {
  const { id, status } = order
  const { mayManage: mayOverride } = useMayManage('manage_finance', order.tenant_id)
  // Confirming goes through withinCredit, as invoicing does in MoveGoods, and the override it
  // supplies is sent with the order.
  const { mutate: confirm, isPending } = useDocumentStep(
    () =>
      withinCredit(mayOverride, (override) => actOnDocument({ action: 'confirm', orderId: id, override })),
    {
      failure: 'Failed',
      // An empty result means nothing was confirmed, so no success is announced.
      onSaved: (done) => done && notify.success('Order confirmed', { description: 'Stock allocated.' }),
    },
  )
  // The Pick button needs both this company option and a status that allows picking.
  const hasSlips = useCompanyOption('docs.picking_slips')
  // The slip's id comes from attempt, under a name that holds the order's id, so the attempts of
  // two orders are kept apart.
  const { mutate: pick, isPending: isPicking } = useDocumentStep(
    () => attempt(`pick ${id}`, (slipId) => actOnDocument({ action: 'pick', orderId: id, slipId })),
    {
      success: ({ number }) => ({ title: 'Picking slip created', description: number }),
      failure: 'Failed',
    },
  )
  // Uses useSave rather than useDocumentStep, since printing takes the order no step further.
  const { mutate: print, isPending: isPrinting } = useSave(() => printSalesOrder(id), {
    failure: 'Print failed',
  })
  return (
    <>
      {/* A row has it in its menu. */}
      {size !== 'sm' && (
        <Button variant="outline" title="Print A4" disabled={isPrinting} onClick={() => print()}>
          Print
        </Button>
      )}
      {status === 'draft' && (
        <Button
          size={size}
          variant="outline"
          title="Confirm — allocates stock"
          disabled={isPending}
          onClick={() => confirm()}
        >
          Confirm
        </Button>
      )}
      {hasSlips && mayBePicked(status) && (
        <Button
          size={size}
          variant="outline"
          title="Create picking slip"
          disabled={isPicking}
          onClick={() => pick()}
        >
          Pick
        </Button>
      )}
      {isOffered(status, 'deliver') && (
        <Button size={size} variant="outline" title="Create delivery note" onClick={() => onMove('deliver')}>
          Deliver
        </Button>
      )}
      {isOffered(status, 'invoice') && (
        <Button size={size} variant="outline" title="Invoice this order" onClick={() => onMove('invoice')}>
          Invoice
        </Button>
      )}
    </>
  )
}
