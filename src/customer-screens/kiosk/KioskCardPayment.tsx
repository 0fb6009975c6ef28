/*
 * Takes a guest through a pretended card payment: waiting, processing, then thanks. Confirming
 * builds the sale, records it and announces its order number; a failure shows the problem and
 * returns to waiting. The caller is told through onHold when the sale is under way, and through
 * onDone when the thanks have been up long enough.
 */
import { CircleCheck, CreditCard } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { clearProblem, showProblem } from '@/auth/problem'
import type { Cart } from '@/sale/cart/useCart'
import type { SaleTerminal } from '@/sale/saleSnapshot'
import { failureText } from '@/shared/failures/failures'
import { formatMoney } from '@/shared/money'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import { cardSale, recordCardSale } from './cardSale'
import type { KioskGuest } from './kioskOrder'

const THANKS_MS = 4000

interface KioskCardPaymentProps {
  session: SaleTerminal
  isSandbox: boolean
  cart: Cart
  guest: KioskGuest
  /** True while the sale is being written. */
  onHold: (isHeld: boolean) => void
  onCancel: () => void
  onDone: () => void
}

/** For branches that try things out: no card machine stands here, and the guest himself says that he has paid. */
export function KioskCardPayment(props: KioskCardPaymentProps) {
  const { session, isSandbox, cart, guest, onHold, onCancel, onDone } = props
  const [step, setStep] = useState<'waiting' | 'processing' | 'done'>('waiting')
  // Kept over failed attempts, in a ref since nothing on screen depends on it.
  const sale = useRef<ReturnType<typeof cardSale>>(undefined)

  async function pay() {
    clearProblem()
    setStep('processing')
    // Set before the first await, so that the caller knows of the sale before anything is sent.
    // Both buttons are disabled in this step, which keeps a second tap from paying again.
    onHold(true)
    try {
      // Built by the first attempt and used again by the next ones. If recording fails, a retry
      // therefore sends the same sale and not a second one.
      sale.current ??= cardSale({ session, guest, cart, isSandbox })
      const orderNumber = await recordCardSale(sale.current, cart.cart)
      notify.success(`Order ${orderNumber} sent to kitchen`)
      setStep('done')
    } catch (error) {
      console.error('[kiosk] card sale failed:', error)
      showProblem(`Payment failed: ${failureText(error)}`)
      // Back to the buttons, where the guest can try again or cancel. That is also why the hold is
      // released below.
      setStep('waiting')
      onHold(false)
    }
  }

  useEffect(() => {
    if (step !== 'done') return
    // Leaving the screen earlier stops the timer. A new onDone starts the four seconds over, so
    // the caller should pass one that stays the same between renders.
    const timer = setTimeout(onDone, THANKS_MS)
    return () => clearTimeout(timer)
  }, [step, onDone])

  return (
    <main className="mx-auto flex h-full max-w-2xl flex-col items-center justify-center gap-10 p-8 text-center">
      {step === 'done' ? (
        <>
          <CircleCheck aria-hidden strokeWidth={1.25} className="size-32" />
          <div className="grid gap-3">
            <h1 className="font-semibold text-5xl">Thank you!</h1>
            <p className="text-2xl">Your order is being prepared</p>
            <p className="text-muted-foreground text-xl">Please listen for your name</p>
          </div>
        </>
      ) : (
        <>
          <CreditCard aria-hidden strokeWidth={1.25} className="size-32" />
          <div className="grid gap-3">
            <h1 className="font-semibold text-4xl">
              {step === 'waiting' ? 'Tap, insert or swipe' : 'Processing payment…'}
            </h1>
            <p className="text-muted-foreground text-xl">on the card terminal</p>
          </div>
          <p className="font-semibold text-7xl tabular-nums">{formatMoney(cart.totals.total)}</p>
          <div className="grid w-full grid-cols-2 gap-3">
            <Button
              variant="outline"
              className="h-20 text-xl"
              disabled={step === 'processing'}
              onClick={onCancel}
            >
              Cancel
            </Button>
            <Button
              data-payment-confirm
              className="h-20 text-xl"
              disabled={step === 'processing'}
              onClick={() => void pay()}
            >
              Simulate Approval (Demo)
            </Button>
          </div>
        </>
      )}
    </main>
  )
}
