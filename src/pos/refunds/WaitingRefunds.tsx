import { formatMoney } from '@/shared/money'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import type { RefundableSale } from './refundChoice'

interface WaitingRefundsProps {
  refunds: RefundableSale['refunds']
  isBusy: boolean
  onResume: (refundId: string) => void
}

/** What earlier refunds of the sale still owe the customer, and vouchers whose slip he may have lost. */
export function WaitingRefunds({ refunds, isBusy, onResume }: WaitingRefundsProps) {
  return refunds.map(({ refundId, refundNumber, totalAmount, paidSaleId, voucher }) => {
    const isWaiting = paidSaleId === null
    if (!isWaiting && voucher?.status !== 'active') return null
    const amount = isWaiting ? totalAmount : (voucher?.left ?? 0)
    return (
      <Alert
        key={refundId}
        variant={isWaiting ? 'warning' : 'info'}
        className="mb-3"
        title={
          isWaiting
            ? `${formatMoney(amount)} was never paid out`
            : `${formatMoney(amount)} is left on a voucher`
        }
        actions={
          <Button variant="outline" disabled={isBusy} onClick={() => onResume(refundId)}>
            {isWaiting ? 'Pay out' : 'Print again'}
          </Button>
        }
      >
        {refundNumber}
      </Alert>
    )
  })
}
