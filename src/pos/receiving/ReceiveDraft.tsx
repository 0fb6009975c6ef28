/*
 * Shows the lines of a draft GRV, collects the serials and batches that tracked goods need, and
 * then receives the draft. The query brings the lines, the captures are kept in local state, and
 * captureProblem compares the two to decide whether the goods can be received. Success leads to a
 * toast and closes the view; leaving earlier keeps the draft.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { askAtDesk, type DeliveryDesk } from '@/inventory/easy-grv/deliveryDesk'
import { type Captures, captureProblem, hasCaptured, isTracked } from '@/inventory/grv/capture'
import { TraceabilityCapture } from '@/inventory/grv/TraceabilityCapture'
import { useReceipt } from '@/inventory/grv/useReceipt'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import { DialogBody, DialogFooter } from '@/ui/layers/Dialog'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { type CloseGuard, useLeaveGuard } from '@/ui/record/useLeaveGuard'

interface ReceiveDraftProps {
  desk: DeliveryDesk
  grvId: string
  guard: CloseGuard
  onClose: () => void
}

/** Serials and batches are taken down here, and then the goods are in stock. */
export function ReceiveDraft({ desk, grvId, guard, onClose }: ReceiveDraftProps) {
  // The cache key names the draft but not the desk, so the same draft opened by another receiver
  // shares the entry.
  const { data, error, refetch } = useQuery({
    queryKey: ['grv_lines', grvId],
    queryFn: () => askAtDesk(desk, 'read_goods_draft', { grvId }),
  })
  // Held in this component alone until Receive sends them along with the lines; closing the view
  // loses them.
  const [captures, setCaptures] = useState<Captures>({})
  // The guard belongs to the dialog around this view, which consults it before closing. "Leave as
  // draft" asks through mayLeave, as it calls onClose directly.
  const { mayLeave } = useLeaveGuard(hasCaptured(captures), guard)
  // This hook stands above the early returns below, since React needs the same hooks in the same
  // order on each render. That is also why data may be undefined for its callback and the number
  // has a fallback.
  const receipt = useReceipt(() => {
    notify.success(`${data?.number ?? 'GRV'} received — stock updated`)
    onClose()
  })
  // Checked before data, so a failed reload shows the error even if older lines are at hand. The
  // captures survive it, because this component stays mounted.
  if (error) {
    return <LoadError what="The draft" title="Could not load the draft GRV" error={error} onRetry={refetch} />
  }
  if (!data) return <p role="status">Loading draft…</p>
  const { lines, number } = data
  // One value serves two places in the footer: its text tells what is still lacking, and anything
  // but null keeps Receive disabled.
  const problem = captureProblem(lines, captures)
  return (
    <>
      <DialogBody className="grid content-start gap-5">
        <p className="text-muted-foreground">{`Draft ${number}`}</p>
        {lines.length === 0 ? (
          <p>This draft has no receivable lines. It stays as a draft — finish it in the back office.</p>
        ) : (
          <ul className="divide-y divide-hairline border-y">
            {lines.map((line) => (
              <li key={line.id} className="flex min-h-row items-center justify-between gap-4 py-2">
                <span className="flex flex-wrap items-center gap-2">
                  {line.product_name ?? 'Item'}
                  {isTracked(line) && (
                    <Badge variant="warning">
                      {line.tracking_mode === 'serial' ? 'Serials required' : 'Batch required'}
                    </Badge>
                  )}
                </span>
                <span className="text-muted-foreground tabular-nums">
                  {`Qty ${line.quantity_received}${line.free_qty > 0 ? ` + ${line.free_qty} free` : ''} @ ${money(line.unit_cost)}`}
                </span>
              </li>
            ))}
          </ul>
        )}
        <TraceabilityCapture lines={lines} captures={captures} onChange={setCaptures} />
      </DialogBody>
      <DialogFooter className="sm:items-center">
        <p role="status" className="mr-auto text-muted-foreground">
          {problem?.text ?? 'Receiving posts stock and the ledger immediately.'}
        </p>
        <Button variant="outline" onClick={async () => (await mayLeave()) && onClose()}>
          Leave as draft
        </Button>
        <Button
          disabled={receipt.isPending || problem !== null}
          onClick={() => receipt.mutate({ desk, grvId, lines, captures })}
        >
          {receipt.isPending ? 'Receiving…' : 'Receive'}
        </Button>
      </DialogFooter>
    </>
  )
}
