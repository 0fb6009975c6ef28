import { CreditCard, LoaderCircle } from 'lucide-react'
import { openPaymentPage } from '@/core/openPaymentPage'
import { Button } from '@/ui/Button'
import { useSave } from '@/ui/record/useSave'
import { readPaymentForm } from './payments'

/** Goes to the payment page for the next period of an agreement. */
export const usePayNow = () =>
  useSave(readPaymentForm, {
    onSaved: openPaymentPage,
    refresh: ['client_agreements', 'online_payments'],
  })

export function PayNowButton({ subscriptionId }: { subscriptionId: string }) {
  const paying = usePayNow()
  // It stays busy until the browser has left.
  const isBusy = paying.isPending || paying.isSuccess
  return (
    <Button size="sm" variant="outline" disabled={isBusy} onClick={() => paying.mutate(subscriptionId)}>
      {isBusy ? <LoaderCircle aria-hidden className="animate-spin" /> : <CreditCard />}
      Pay Now
    </Button>
  )
}
