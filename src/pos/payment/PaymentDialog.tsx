import { useState } from 'react'
import type { PaymentChoice } from '@/sale/tender'
import { spaced } from '@/shared/money'
import { money } from '@/shared/officeText'
import { confirm } from '@/ui/layers/confirm'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Alert } from '@/ui/page/Alert'
import { TAKES_NO_SCANS } from '../grid/useScannerKeys'
import { CardPayment } from './CardPayment'
import { CashPayment } from './CashPayment'
import { PayingBack } from './PayingBack'
import { SplitPayment } from './SplitPayment'
import { SHEET } from './sheet'
import { type TenderProps, TenderStep } from './TenderStep'
import { type OnComplete, useSubmitOnce, useTenderShown } from './tenderChoice'

interface PaymentDialogProps extends Omit<TenderProps, 'isBusy' | 'complete' | 'choose'> {
  open: boolean
  onOpenChange: (open: boolean) => void
  onComplete: OnComplete
  /** Which of several people pays now. */
  bill?: { number: number; of: number } | null
  isPending?: boolean
  /** What the cashier must know before he takes any money. */
  warning?: string
}

/** Asks how the customer pays, and reports it once. It writes nothing itself. */
export function PaymentDialog({
  open,
  onOpenChange,
  onComplete,
  bill,
  isPending = false,
  warning,
  ...offer
}: PaymentDialogProps) {
  const { isSubmitting, complete } = useSubmitOnce((choice) =>
    isDoubtful(choice, offer.total)
      ? confirmTip(choice, offer.total).then((isMeant) => isMeant && onComplete(choice))
      : onComplete(choice),
  )
  const isBusy = isPending || isSubmitting
  // Gone at once: fading out, it would keep the next customer's first touch from the till.
  if (!open) return null
  return (
    // A charge that is under way can't be called back.
    <Dialog open onOpenChange={(next) => (next || !isBusy) && onOpenChange(next)}>
      <DialogContent
        {...TAKES_NO_SCANS}
        className={`tillora-payment ${SHEET}`}
        holdsPage={false}
        aria-describedby={undefined}
        aria-busy={isBusy}
        // A key that is held down would answer the next question too, and the sale would count as paid by card.
        onKeyDownCapture={(event) => event.repeat && event.key === 'Enter' && event.preventDefault()}
      >
        <DialogHeader className="tight:py-1">
          <DialogTitle className="text-4xl tabular-nums leading-11 max-sm:text-2xl tracking-tight">
            {spaced(titleOf(offer))}
          </DialogTitle>
          {bill && (
            <p className="text-lg text-muted-foreground" role="status">
              Bill {bill.number} of {bill.of}
            </p>
          )}
        </DialogHeader>
        <DialogBody className="flex flex-col sm:pr-2 sm:pb-2">
          {warning && (
            <Alert variant="destructive" className="mb-4">
              {warning}
            </Alert>
          )}
          {offer.paidOnline ? (
            <p className="text-lg" role="status">
              {money(offer.paidOnline)} was paid online.
            </p>
          ) : null}
          <PaymentSteps key={bill?.number} {...offer} isBusy={isBusy} complete={complete} />
        </DialogBody>
      </DialogContent>
    </Dialog>
  )
}

/** A waiter's code, typed while a field of the payment had the focus, is no tip. */
const isDoubtful = ({ tipAmount = 0 }: PaymentChoice, total: number) => tipAmount > Math.max(0, total)

const confirmTip = ({ tipAmount }: PaymentChoice, total: number) =>
  confirm({
    title: `A tip of ${money(tipAmount)}?`,
    consequence: `It is more than the bill of ${money(total)}.`,
    action: 'Take the Tip',
  })

function titleOf({ total, paidBack }: Pick<TenderProps, 'total' | 'paidBack'>): string {
  if (!paidBack) return `Payment — ${money(total)}`
  return paidBack.rest > 0 ? `Give back ${money(paidBack.rest)}` : 'Nothing to hand over'
}

const STEPS = { cash: CashPayment, card: CardPayment, split: SplitPayment }

export type PaymentStep = keyof typeof STEPS

/** Shown only while the dialog is open, so every payment begins with nothing typed. */
function PaymentSteps(props: Omit<TenderProps, 'choose'>) {
  const [step, setStep] = useState<PaymentStep | null>(null)
  const { paidBack, isBusy, complete } = props
  if (paidBack || !step) {
    return (
      <>
        <TotalShown {...props} />
        {paidBack ? (
          <PayingBack {...paidBack} isBusy={isBusy} complete={complete} />
        ) : (
          <TenderStep {...props} choose={setStep} />
        )}
      </>
    )
  }
  const Step = STEPS[step]
  return <Step {...props} back={() => setStep(null)} />
}

/** Until the customer has said how he pays. */
function TotalShown(props: Pick<TenderProps, 'total' | 'onTender'>) {
  useTenderShown(props, {})
  return null
}
