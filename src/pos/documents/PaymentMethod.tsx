/*
 * Pairs payment types with icons and draws a sale's payment method as icon and label.
 */
import {
  Banknote,
  CircleEllipsis,
  CreditCard,
  Landmark,
  type LucideIcon,
  NotebookPen,
  Ticket,
} from 'lucide-react'
import { PAYMENT_TYPES, type PaymentType } from './paymentType'

/**
 * Being a Record over PaymentType, it won't compile when a type is added without an icon.
 */
export const PAYMENT_ICONS: Record<PaymentType, LucideIcon> = {
  cash: Banknote,
  card: CreditCard,
  eft: Landmark,
  voucher: Ticket,
  account: NotebookPen,
}

/** How a sale was paid, as lists of sales say it. */
export function PaymentMethod({ method }: { method: string | null }) {
  // The cast promises more than is known: method may be null or some other string. "gift_card"
  // gets the dots and reads "Gift card"; null gets the dots and a dash.
  const Icon = PAYMENT_ICONS[method as PaymentType] ?? CircleEllipsis
  return (
    <span className="inline-flex items-center gap-1 whitespace-nowrap">
      <Icon aria-hidden className="size-4" />
      <span className="inline-block first-letter:uppercase">
        {PAYMENT_TYPES[method as PaymentType] ?? method?.replaceAll('_', ' ') ?? '—'}
      </span>
    </span>
  )
}
