import { useEffect, useRef, useState } from 'react'
import type { PaymentChoice } from '@/sale/tender'
import { typedNumber } from '@/ui/fields/numberText'
import type { CustomerDisplayTender } from '../customer-display/messages'

/** Takes the customer's payment. Rejects when the sale could not be accepted; whoever rejects has told the cashier. */
export type OnComplete = (choice: PaymentChoice) => unknown

/** What the steps of the payment have in common. */
export interface StepProps {
  total: number
  isBusy: boolean
  complete: OnComplete
  back: () => void
  /** Hears of each amount that is typed: the customer reads along. */
  onTender?: (tender: CustomerDisplayTender) => void
}

export function useTenderShown(
  { total, onTender }: Pick<StepProps, 'total' | 'onTender'>,
  typed: Partial<CustomerDisplayTender>,
): void {
  useEffect(() => onTender?.({ method: null, total, tendered: 0, change: 0, ...typed }))
}

/** An empty field counts as nothing. */
export const amountOf = (text: string): number => typedNumber(text) ?? 0

/** Most payments are through by then, and drawing the dialog once more would only delay the next customer. */
const SHOWN_AFTER_MS = 150

/**
 * Reports one payment however often its button is pressed. The buttons stay locked until the till has answered: a
 * charge may take a while, and every call behind it has a time limit of its own.
 */
export function useSubmitOnce(onComplete: OnComplete) {
  const isRunning = useRef(false)
  const isShown = useRef(true)
  const pressed = useRef<Element | null>(null)
  const [isSubmitting, setIsSubmitting] = useState(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  // A locked button loses the focus, and Enter could not try again.
  useEffect(() => {
    const isLost = !isSubmitting && document.activeElement === document.body
    if (isLost && pressed.current instanceof HTMLElement) pressed.current.focus()
  }, [isSubmitting])

  const complete: OnComplete = async (choice) => {
    if (isRunning.current) return
    isRunning.current = true
    pressed.current = document.activeElement
    const showing = setTimeout(setIsSubmitting, SHOWN_AFTER_MS, true)
    try {
      await onComplete(choice)
    } catch (error) {
      console.error('Payment submit failed:', error)
    } finally {
      clearTimeout(showing)
      isRunning.current = false
      if (isShown.current) setIsSubmitting(false)
    }
  }
  return { isSubmitting, complete }
}
