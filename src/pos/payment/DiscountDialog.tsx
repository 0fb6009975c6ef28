import { useState } from 'react'
import { roundCents } from '@/shared/money'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { AmountInput } from './AmountInput'
import { DISCOUNT_REASONS } from './paymentChoices'
import { amountOf } from './tenderChoice'

type DiscountReason = (typeof DISCOUNT_REASONS)[number]
type DiscountType = 'percentage' | 'fixed'

const QUICK_PERCENTAGES = [5, 10, 15, 20]

interface DiscountDialogProps {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** The goods with VAT, before any discount. */
  subtotal: number
  onApply: (amount: number, type: DiscountType, value: number, reason: string) => void
}

export function discountAmount(subtotal: number, type: DiscountType, value: number): number {
  return type === 'percentage' ? (subtotal * Math.min(value, 100)) / 100 : Math.min(value, subtotal)
}

/** What was typed stays for the next time when the dialog is closed without applying it. */
export function DiscountDialog({ open, onOpenChange, subtotal, onApply }: DiscountDialogProps) {
  const [type, setType] = useState<DiscountType>('percentage')
  const [text, setText] = useState('')
  const [reason, setReason] = useState<DiscountReason | null>(null)
  const value = amountOf(text)
  const amount = discountAmount(subtotal, type, value)
  const isPercentage = type === 'percentage'

  function apply() {
    if (amount <= 0 || !reason) return
    onApply(amount, type, value, reason)
    setText('')
    setReason(null)
    onOpenChange(false)
  }
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent {...TAKES_NO_SCANS} aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Apply Discount</DialogTitle>
        </DialogHeader>
        <form
          className="contents"
          onSubmit={(event) => {
            event.preventDefault()
            apply()
          }}
        >
          <DialogBody className="grid gap-4">
            <div className="grid grid-cols-2 gap-2">
              <Button variant="outline" aria-pressed={isPercentage} onClick={() => setType('percentage')}>
                Percentage
              </Button>
              <Button variant="outline" aria-pressed={!isPercentage} onClick={() => setType('fixed')}>
                Fixed (R)
              </Button>
            </div>
            <Field label={isPercentage ? 'Discount %' : 'Discount Amount (R)'}>
              {(aria) => (
                <AmountInput
                  {...aria}
                  autoFocus
                  placeholder={isPercentage ? '10' : '25.00'}
                  value={text}
                  onChange={setText}
                />
              )}
            </Field>
            {isPercentage && (
              <div className="grid grid-cols-4 gap-2">
                {QUICK_PERCENTAGES.map((percentage) => (
                  <Button key={percentage} variant="outline" onClick={() => setText(String(percentage))}>
                    {percentage}%
                  </Button>
                ))}
              </div>
            )}
            <Field label="Reason">
              {(aria) => (
                <Select
                  {...aria}
                  placeholder="Select reason..."
                  options={DISCOUNT_REASONS.map((known) => ({ value: known, label: known }))}
                  value={reason}
                  onValueChange={setReason}
                />
              )}
            </Field>
            <div className="grid gap-1 rounded-lg bg-muted px-4 py-3" role="status">
              <span className="flex items-baseline justify-between">
                Discount Amount
                <span className="font-bold text-3xl tabular-nums">{money(-amount)}</span>
              </span>
              <span className="text-muted-foreground tabular-nums">
                New subtotal: {money(roundCents(subtotal - amount))}
              </span>
            </div>
          </DialogBody>
          <DialogFooter>
            <Button type="submit" size="lg" disabled={amount <= 0 || !reason}>
              Apply Discount
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
