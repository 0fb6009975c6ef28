import { Banknote, CreditCard, Ticket } from 'lucide-react'
import { formatMoney } from '@/shared/money'
import { Alert } from '@/ui/Alert'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/Input'
import { type RefundTender, TENDERS } from './giveRefund'
import { REFUND_REASONS } from './refundChoice'

interface RefundReasonProps {
  reason: string
  onChange: (reason: string) => void
}

export function RefundReason({ reason, onChange }: RefundReasonProps) {
  const isQuick = (REFUND_REASONS as readonly string[]).includes(reason)
  return (
    <section aria-label="Reason for refund" className="grid gap-2">
      <h3 className="font-medium">
        Reason for refund <span className="text-destructive">*</span>
      </h3>
      <div className="grid grid-cols-2 gap-1">
        {REFUND_REASONS.map((quick) => (
          <Button
            key={quick}
            variant="outline"
            className="h-12 whitespace-normal px-2 leading-4"
            aria-pressed={quick === reason}
            onClick={() => onChange(quick === reason ? '' : quick)}
          >
            {quick}
          </Button>
        ))}
      </div>
      <Input
        aria-label="Custom reason"
        placeholder="Or type a custom reason..."
        autoComplete="off"
        value={isQuick ? '' : reason}
        onValueChange={onChange}
      />
    </section>
  )
}

const ICONS: Record<RefundTender, typeof Banknote> = { cash: Banknote, card: CreditCard, voucher: Ticket }

interface RefundTendersProps {
  amount: number
  canRefund: boolean
  isBusy: boolean
  onChoose: (tender: RefundTender) => void
}

export function RefundTenders({ amount, canRefund, isBusy, onChoose }: RefundTendersProps) {
  return (
    <section aria-label="Refund" className="mt-auto grid gap-2">
      <Amount amount={amount}>{isBusy ? 'Processing refund...' : 'Refund'}</Amount>
      {/* One bar: three ways to do the same. */}
      <div className="flex gap-px">
        {(Object.keys(TENDERS) as RefundTender[]).map((tender, at, all) => {
          const Icon = ICONS[tender]
          return (
            <Button
              key={tender}
              className={cn(
                'h-18 flex-1 px-2 text-xl [&_svg]:size-6',
                at > 0 && 'rounded-l-none',
                at < all.length - 1 && 'rounded-r-none',
              )}
              disabled={isBusy || !canRefund}
              onClick={() => onChoose(tender)}
            >
              <Icon aria-hidden />
              {TENDERS[tender]}
            </Button>
          )
        })}
      </div>
    </section>
  )
}

const Amount = ({ amount, children }: { amount: number; children: string }) => (
  <p role="status" className="flex items-baseline justify-between gap-3">
    <span className="font-medium">{children}</span>
    <span className="font-semibold text-5xl tabular-nums tracking-tighter">{formatMoney(amount)}</span>
  </p>
)

interface UnansweredProps {
  amount: number
  isBusy: boolean
  onAskAgain: () => void
}

/** It may have been made: another one would be a second. */
export function Unanswered({ amount, isBusy, onAskAgain }: UnansweredProps) {
  return (
    <section aria-label="Refund" className="mt-auto grid gap-4">
      <Alert variant="warning" title="The server did not answer">
        The refund may have been made. Ask again: it is only given once. If you leave now, this sale will say
        whether a refund waits for the customer.
      </Alert>
      <Amount amount={amount}>{isBusy ? 'Processing refund...' : 'Refund'}</Amount>
      <Button className="h-18 text-2xl" disabled={isBusy} onClick={onAskAgain}>
        Ask again
      </Button>
    </section>
  )
}
