import { useState } from 'react'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Textarea } from '@/ui/fields/Textarea'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
} from '@/ui/layers/AlertDialog'
import { useSave } from '@/ui/record/useSave'
import { cancelSubscription } from './subscription'

interface CancelSubscriptionProps {
  subscriptionId: string
  open: boolean
  onOpenChange: (open: boolean) => void
}

/** Asks before the service is given up, and why. */
export function CancelSubscription({ subscriptionId, open, onOpenChange }: CancelSubscriptionProps) {
  const [reason, setReason] = useState('')
  const { mutate, isPending } = useSave(cancelSubscription, {
    success: ({ cancellation_effective_date: lastDay }) =>
      `Cancellation scheduled. Service ends ${day(lastDay)}.`,
    failure: 'Cancellation failed',
    refresh: ['tenant_subscriptions'],
    onSaved() {
      setReason('')
      onOpenChange(false)
    },
  })
  return (
    <AlertDialog open={open} onOpenChange={onOpenChange}>
      <AlertDialogContent>
        <AlertDialogHeader>
          <AlertDialogTitle>Cancel your subscription?</AlertDialogTitle>
          <AlertDialogDescription>
            Under the Consumer Protection Act (s14), your cancellation takes effect after{' '}
            <b>20 business days</b>. Service continues until then. Tell us why you're leaving (optional):
          </AlertDialogDescription>
        </AlertDialogHeader>
        <Textarea
          aria-label="Reason for cancelling"
          placeholder="Reason for cancelling (optional)"
          rows={3}
          maxLength={2000}
          value={reason}
          onChange={(event) => setReason(event.target.value)}
        />
        <AlertDialogFooter className="gap-2">
          <AlertDialogCancel disabled={isPending}>Keep subscription</AlertDialogCancel>
          <Button
            variant="destructive"
            disabled={isPending}
            onClick={() => mutate({ id: subscriptionId, reason })}
          >
            {isPending ? 'Submitting…' : 'Confirm cancellation'}
          </Button>
        </AlertDialogFooter>
      </AlertDialogContent>
    </AlertDialog>
  )
}
