import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Textarea } from '@/ui/fields/Textarea'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { useSave } from '@/ui/record/useSave'
import { cancelStocktake, type Stocktake } from './stocktakes'

const SHORTEST_REASON = 3

interface CancelStocktakeProps {
  stocktake: Stocktake
  onClose: () => void
  onCancelled: () => void
}

export function CancelStocktake({ stocktake, onClose, onCancelled }: CancelStocktakeProps) {
  const [reason, setReason] = useState('')
  const { mutate, isPending } = useSave(() => cancelStocktake(stocktake.id, reason.trim()), {
    success: { title: 'Stocktake cancelled', description: stocktake.stocktake_number },
    failure: 'Error',
    refresh: ['stocktakes'],
    onSaved: onCancelled,
  })
  return (
    <Dialog open onOpenChange={(open) => open || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Cancel Stocktake</DialogTitle>
          <DialogDescription>
            {`This will close ${stocktake.stocktake_number} without adjusting any stock. The reason is recorded in the audit log.`}
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <Field label="Reason (required)">
            {(aria) => <Textarea {...aria} rows={3} value={reason} onValueChange={setReason} />}
          </Field>
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={onClose}>
            Back
          </Button>
          <Button
            variant="destructive"
            disabled={isPending || reason.trim().length < SHORTEST_REASON}
            onClick={() => mutate()}
          >
            Confirm Cancel
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
