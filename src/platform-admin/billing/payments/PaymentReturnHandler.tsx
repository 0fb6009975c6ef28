import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent } from 'react'
import { useSearchParams } from 'react-router'
import { notify } from '@/ui/layers/toast'
import { outcomeOf } from './payments'

/** Long enough for a reload to say the same. */
const TIDY_AFTER_MS = 2000

const NOTICES: Record<string, () => unknown> = {
  complete: () => notify.success('Payment completed successfully!'),
  pending: () => notify.info('Payment not confirmed yet'),
  cancelled: () => notify.info('Payment was cancelled.'),
}
const failed = () => notify.error('Payment failed. Please try again.')

/** Says how a payment went once the browser is back from the payment page. */
export function PaymentReturnHandler() {
  const [params, setParams] = useSearchParams()
  const client = useQueryClient()
  const word = params.get('payment')
  const reference = params.get('ref')

  const tell = useEffectEvent(async () => {
    try {
      const outcome = await outcomeOf(word!, reference)
      if (!outcome) return
      ;(NOTICES[outcome] ?? failed)()
      await client.invalidateQueries({ queryKey: ['online_payments'] })
    } catch (error) {
      notify.error(error)
    }
  })
  const tidy = useEffectEvent(() =>
    setParams(
      (now) => new URLSearchParams([...now].filter(([name]) => name !== 'payment' && name !== 'ref')),
      { replace: true },
    ),
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: another reference is another payment
  useEffect(() => {
    if (word === null) return
    void tell()
    const timer = setTimeout(tidy, TIDY_AFTER_MS)
    return () => clearTimeout(timer)
  }, [word, reference])
  return null
}
