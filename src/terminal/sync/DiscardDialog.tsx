/*
 * Asks before a pending item is discarded and says what would be lost. It removes nothing itself:
 * the decision goes to the parent through onDiscard or onCancel, and the parent closes the dialog
 * by setting the item to null.
 */
import { buttonVariants } from '@/ui/Button'
import {
  AlertDialog,
  AlertDialogAction,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import type { PendingItemView } from '../queue/queueRepair'
import { lossOf } from './plainWords'

interface DiscardDialogProps {
  /**
   * Doubles as the open state: null means closed, so there can't be an open dialog without an item
   * to name.
   */
  item: PendingItemView | null
  onCancel: () => void
  /**
   * Only reports the choice. For a sale the PIN of somebody who may void it is still to come, so
   * nothing may be taken as discarded yet.
   */
  onDiscard: (item: PendingItemView) => void
}

/** The one step in the sync centre that can lose anything. */
export function DiscardDialog({ item, onCancel, onDiscard }: DiscardDialogProps) {
  // Only closing is passed on, as opening is up to the parent.
  return (
    <AlertDialog open={item !== null} onOpenChange={(open) => !open && onCancel()}>
      {item && (
        <AlertDialogContent>
          <AlertDialogHeader>
            <AlertDialogTitle>Discard this pending item?</AlertDialogTitle>
            <p className="font-medium">{item.summary}</p>
            <AlertDialogDescription>
              {item.kind === 'sale'
                ? 'Somebody who may void sales has to allow it. If the server has the sale already, it stands there.'
                : 'This only removes the LOCAL queue entry. If the server actually missed it, the data is gone.'}
            </AlertDialogDescription>
            <p className="rounded-md border border-destructive/30 bg-destructive/8 p-3">{lossOf(item)}</p>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel>Keep it</AlertDialogCancel>
            <AlertDialogAction
              className={buttonVariants({ variant: 'destructive' })}
              onClick={() => onDiscard(item)}
            >
              Discard
            </AlertDialogAction>
          </AlertDialogFooter>
        </AlertDialogContent>
      )}
    </AlertDialog>
  )
}
