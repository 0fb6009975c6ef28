/*
 * Shows the refunds of a sale that still need something from the till, each with one button to
 * resume it. The list is filtered from the sale's refunds on each render, and the tap goes to the
 * caller with the refund's id and whether money is owed.
 */
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import type { RefundableSale } from './refundChoice'

interface WaitingRefundsProps {
  refunds: RefundableSale['refunds']
  isBusy: boolean
  onResume: (refundId: string, isOwed: boolean) => void
}

/** What earlier refunds of the sale still owe the customer, and vouchers whose slip he may have lost. */
export function WaitingRefunds({ refunds, isBusy, onResume }: WaitingRefundsProps) {
  // A refund that was paid out and has no active voucher drops out, as nothing is left to do for
  // it.
  const waiting = refunds.filter(
    ({ paidSaleId, voucher }) => paidSaleId === null || voucher?.status === 'active',
  )
  if (waiting.length === 0) return null
  return (
    <ul aria-label="Refunds of this sale" className="mb-3">
      {waiting.map(({ refundId, refundNumber, totalAmount, paidSaleId, voucher }) => {
        // Decides the whole row: an owed refund of R50 shows R50 and 'Pay out', while one settled
        // by a voucher with R20 left shows R20 and 'Print again'.
        const isOwed = paidSaleId === null
        return (
          <li key={refundId} className="flex items-center gap-3 border-hairline border-b py-2">
            <span className="min-w-0 flex-1 tabular-nums">
              <span className="font-semibold text-lg">
                {money(isOwed ? totalAmount : (voucher?.left ?? 0))}
              </span>{' '}
              {refundNumber}
              <span className="block text-sm">
                {isOwed ? <State needs="soon">Never paid out</State> : <State>Left on a voucher</State>}
              </span>
            </span>
            <Button
              variant="outline"
              className="h-14 w-30"
              disabled={isBusy}
              onClick={() => onResume(refundId, isOwed)}
            >
              {isOwed ? 'Pay out' : 'Print again'}
            </Button>
          </li>
        )
      })}
    </ul>
  )
}
