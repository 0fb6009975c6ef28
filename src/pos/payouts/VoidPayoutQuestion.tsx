/*
 * Asks for confirmation, then voids one pay-out through `voidDrawerPayout`. The parent opens the
 * dialog by passing a pay-out and closes it by passing null again. Success runs the toast,
 * `onVoided` and `onClose` in that order; a failure shows its message and leaves the question
 * there for another try.
 */
import { useState } from 'react'
import type { CachedPayout } from '@/device/drawerPayouts'
import { failureText } from '@/shared/failures/failures'
import { money } from '@/shared/officeText'
import { voidDrawerPayout } from '@/terminal/cashup/offlineDrawerPayouts'
import { Button } from '@/ui/Button'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { notify } from '@/ui/layers/toast'
import { useTill } from '../till/useTill'

interface VoidPayoutQuestionProps {
  /** Asked about while it is given. */
  payout: CachedPayout | null
  /**
   * Has to make `payout` null, as the dialog's `open` follows that alone.
   */
  onClose: () => void
  onVoided?: () => void
}

/** Stays open when the pay-out could not be voided. */
export function VoidPayoutQuestion({ payout, onClose, onVoided }: VoidPayoutQuestionProps) {
  const till = useTill()
  // While true, both buttons are disabled and requests to close are ignored, so a void is neither
  // sent twice nor left halfway.
  const [isVoiding, setVoiding] = useState(false)
  // It still says what it was about while it fades out.
  const [shown, show] = useState(payout)
  // Set during render, so React renders again with the new pay-out before anything is painted. A
  // null is skipped, which keeps the old text, and the comparison ends the loop.
  if (payout && payout !== shown) show(payout)

  async function voidIt({ branch_id, ...given }: CachedPayout) {
    setVoiding(true)
    try {
      await voidDrawerPayout(branch_id, given, till.read().staff.activeWaiter?.id)
      notify.success('Pay-out voided')
      onVoided?.()
      onClose()
    } catch (error) {
      notify.error(failureText(error, 'Could not void pay-out'))
    }
    // Needed after success as well: the component can stay mounted with a null pay-out, and the
    // next question would otherwise open with its buttons disabled.
    setVoiding(false)
  }
  return (
    <AlertDialog open={payout !== null} onOpenChange={() => !isVoiding && onClose()}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Void this pay-out?</AlertDialogTitle>
          <AlertDialogDescription>
            This will reverse {money(shown?.amount)} ({shown?.kind || 'payout'})
            {shown?.reason && ` — “${shown.reason}”`}. The petty cash balance or supplier payment created with
            this entry will also be reversed. This action is logged.
          </AlertDialogDescription>
        </AlertDialogHeader>
        <AlertDialogFooter>
          <AlertDialogCancel disabled={isVoiding}>Cancel</AlertDialogCancel>
          <Button variant="destructive" disabled={isVoiding} onClick={() => shown && void voidIt(shown)}>
            {isVoiding ? 'Voiding…' : 'Yes, void it'}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
