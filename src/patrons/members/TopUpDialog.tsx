import type { ComponentProps } from 'react'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { CreditFields, useCreditForm } from '../wallets/CreditFields'
import { MAX_ADMIN_CREDIT } from '../wallets/creditInput'

const WORDS: ComponentProps<typeof CreditFields>['words'] = {
  amount: ['Amount (R)', '100.00'],
  reason: ['Reason', 'Why is this credit being loaded?'],
  reference: ['Reference (optional)', 'EFT ref…'],
}

interface TopUpDialogProps {
  open: boolean
  onClose: () => void
  customerId: string
  profileId: string
  name: string | null
}

/** Credit by hand for the member who is open. What was typed and not sent stays until he is closed. */
export function TopUpDialog({ open, onClose, customerId, profileId, name }: TopUpDialogProps) {
  const { load, ...form } = useCreditForm({
    customerId,
    profileId,
    done: 'Wallet topped up',
    failure: 'Could not top up wallet',
    refusal: 'Could not top up wallet',
    refresh: ['app-operations'],
    onLoaded: onClose,
  })
  const { isPending } = form
  return (
    <Dialog open={open} onOpenChange={(isOpen) => isOpen || isPending || onClose()}>
      <DialogContent>
        <DialogHeader>
          <DialogTitle>Top up wallet</DialogTitle>
          <DialogDescription>
            Manual credit for {name || 'this member'}. No card, gateway or payment provider is charged — the
            credit is posted to the wallet ledger and fully audited. Max {money(MAX_ADMIN_CREDIT)} per
            operation.
          </DialogDescription>
        </DialogHeader>
        <DialogBody>
          <CreditFields {...form} words={WORDS} />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" disabled={isPending} onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={isPending} onClick={load}>
            {isPending ? 'Loading...' : 'Load credit'}
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
