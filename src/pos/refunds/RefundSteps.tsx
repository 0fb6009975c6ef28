/*
 * The building blocks of the refund screen: the reason, the tenders, the amount, and what is shown
 * when a request got no answer. None of them keeps state. Values come in as props and taps go back
 * through callbacks, so RefundSale alone decides what is sent and when.
 */
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { Input } from '@/ui/fields/Input'
import { Alert } from '@/ui/page/Alert'
import { PAYMENT_ICONS } from '../documents/PaymentMethod'
import { type RefundTender, TENDERS } from './giveRefund'
import { REFUND_REASONS } from './refundChoice'

interface RefundReasonProps {
  reason: string
  onChange: (reason: string) => void
}

export function RefundReason({ reason, onChange }: RefundReasonProps) {
  // One string serves both the buttons and the input. 'Quality issue' presses its button and
  // leaves the input blank, while 'Wrong size' presses none and stands in the input. Tapping the
  // pressed button sends '', which counts as no reason and holds back the next step.
  const isQuick = (REFUND_REASONS as readonly string[]).includes(reason)
  return (
    <section aria-label="Reason for refund" className="grid gap-2">
      <h3 className="font-medium">
        Reason for refund <span className="text-destructive">*</span>
      </h3>
      <div className="grid grid-cols-2 gap-1 low:grid-cols-3">
        {REFUND_REASONS.map((quick) => (
          <Button
            key={quick}
            variant="outline"
            className="h-12 whitespace-normal px-2 leading-4 low:h-11 low:px-1 low:text-sm"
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

interface RefundTendersProps {
  orderNumber: string | null
  amount: number
  isBusy: boolean
  onChoose: (tender: RefundTender) => void
}

/**
 * A tap on a tender starts the refund at once, with no further question in between. That is why
 * all the buttons go off together while isBusy is set.
 */
export function RefundTenders({ orderNumber, amount, isBusy, onChoose }: RefundTendersProps) {
  return (
    <section aria-labelledby="refund-tender" className="mt-auto grid gap-4 sm:w-[36rem]">
      <Amount amount={amount}>{isBusy ? 'Processing refund...' : `Refund for ${orderNumber ?? '—'}`}</Amount>
      <h3 id="refund-tender" className="font-medium text-lg">
        How would you like to refund?
      </h3>
      <div className="grid grid-cols-3 gap-2">
        {(Object.keys(TENDERS) as RefundTender[]).map((tender) => {
          // The buttons follow the keys of TENDERS, so a tender added there appears here by
          // itself. It needs an entry in PAYMENT_ICONS too, because an undefined Icon can't be
          // rendered.
          const Icon = PAYMENT_ICONS[tender]
          return (
            <Button
              key={tender}
              variant="outline"
              className="grid h-36 content-center justify-items-center gap-2 px-2 text-xl [&_svg]:size-8"
              disabled={isBusy}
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

/**
 * The status role makes this a live region, so screen readers can announce the change from the
 * refund's title to 'Processing refund...' without focus moving.
 */
export const Amount = ({ amount, children }: { amount: number; children: string }) => (
  <p role="status" className="flex flex-wrap items-baseline justify-between gap-x-3">
    <span className="font-medium">{children}</span>
    <span className="font-semibold text-5xl tabular-nums tracking-tighter">{money(amount)}</span>
  </p>
)

interface UnansweredProps {
  amount: number
  isBusy: boolean
  onAskAgain: () => void
}

/** It may have been made: another one would be a second. */
export function Unanswered({ amount, isBusy, onAskAgain }: UnansweredProps) {
  // It has no request of its own: onAskAgain sends the one that RefundSale kept, under the same
  // id. The button is off while that runs, and the panel stays if there is no answer again.
  return (
    <section aria-label="Refund" className="mt-auto grid gap-4 sm:w-[36rem]">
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
