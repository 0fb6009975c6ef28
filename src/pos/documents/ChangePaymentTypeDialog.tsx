/*
 * Changes the payment type of a sale that is already paid. The sale comes in as the input of the
 * till's 'paymentType' dialog, which RecallDocumentRow opens with till.ask. The form inside keeps
 * the chosen type and the reason and hands both to changePaymentType. A change that went through
 * answers the dialog with true; Cancel closes it through onOpenChange and gives no answer of its
 * own.
 */
import { useState } from 'react'
import { money } from '@/shared/officeText'
import { ReasonField } from '@/terminal/capturePastDay/ReasonField'
import { Button } from '@/ui/Button'
import { Badge } from '@/ui/figures/Badge'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { useTill, useTillDialog } from '../till/useTill'
import { PAYMENT_ICONS } from './PaymentMethod'
import {
  changePaymentType,
  isAccountChange,
  PAYMENT_TYPES,
  type PaidSale,
  type PaymentType,
} from './paymentType'

/** Corrects how a sale was paid, for a drawer that would else be counted wrong. */
export function ChangePaymentTypeDialog() {
  const { open, onOpenChange, input: sale, answer } = useTillDialog('paymentType')
  // The hook above runs before this return, so the order of hooks stays the same with and without
  // a sale. Further down, the sale's id is the form's key: another sale mounts a fresh form, and
  // no type or reason is carried over from the one before.
  if (!sale) return null
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent className="max-w-2xl">
        <DialogHeader>
          <DialogTitle>Correct Payment Type</DialogTitle>
          <DialogDescription>
            Sale {sale.order_number} · {money(sale.total_amount)}
          </DialogDescription>
        </DialogHeader>
        <Correction
          key={sale.id}
          sale={sale}
          onDone={() => answer(true)}
          onCancel={() => onOpenChange(false)}
        />
      </DialogContent>
    </Dialog>
  )
}

interface CorrectionProps {
  sale: PaidSale
  onDone: () => void
  onCancel: () => void
}

function Correction({ sale, onDone, onCancel }: CorrectionProps) {
  const till = useTill()
  const { payment_method: was } = sale
  // Starts on a type that differs from the present one: a cash sale starts at card, while a card
  // sale, or one whose method is null, starts at cash. The present type gets no button below, so
  // starting on it would leave no button pressed.
  const [method, setMethod] = useState<PaymentType>(was === 'cash' ? 'card' : 'cash')
  const [reason, setReason] = useState('')
  // Disables both footer buttons while the change runs, so a second tap can't send it twice and
  // Cancel can't close the dialog halfway.
  const [isBusy, setBusy] = useState(false)

  async function apply() {
    setBusy(true)
    // The finally frees the buttons even when the call throws. A result that isn't truthy leaves
    // the dialog open with type and reason as they were, ready for another try.
    const isDone = await changePaymentType(till, sale, method, reason).finally(() => setBusy(false))
    if (isDone) onDone()
  }

  return (
    <>
      <DialogBody className="grid gap-4">
        <p className="flex items-center gap-2">
          Originally captured as
          <Badge variant="secondary" className="text-sm uppercase">
            {was ?? '—'}
          </Badge>
        </p>
        <fieldset className="grid gap-1.5">
          <legend className="contents text-sm">Change to</legend>
          <div className="flex gap-1">
            {(Object.keys(PAYMENT_TYPES) as PaymentType[])
              .filter((type) => type !== was)
              .map((type) => {
                // Needs its capital letter, since JSX takes a lower-case name for an HTML element.
                const Icon = PAYMENT_ICONS[type]
                return (
                  <Button
                    key={type}
                    variant="outline"
                    aria-pressed={type === method}
                    className="h-16 min-w-0 flex-1 flex-col gap-1 px-1"
                    onClick={() => setMethod(type)}
                  >
                    <Icon aria-hidden className="size-5!" />
                    {PAYMENT_TYPES[type]}
                  </Button>
                )
              })}
          </div>
        </fieldset>
        <ReasonField
          label="Reason (required)"
          keyboardTitle="Reason for the Correction"
          placeholder="e.g. Customer paid cash but rung as card by mistake"
          reason={reason}
          onReasonChange={setReason}
        />
        {/* Its place stays free, so that no button moves under a finger. */}
        <Alert variant="info" className={isAccountChange(was, method) ? undefined : 'invisible'}>
          This change converts to/from an account sale. The customer's account and the ledger follow by
          themselves.
        </Alert>
      </DialogBody>
      <DialogFooter>
        <Button variant="outline" size="lg" disabled={isBusy} onClick={onCancel}>
          Cancel
        </Button>
        <Button size="lg" disabled={isBusy} onClick={() => void apply()}>
          Apply Correction
        </Button>
      </DialogFooter>
    </>
  )
}
