/*
 * Reads the invoices a client still has to pay and divides an amount of money among them.
 * `openInvoicesOf` fixes the order, and `autoAllocatePayment` relies on it, since it takes the
 * invoices as they come.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { roundCents } from '@/shared/money'
import { balanceOf } from './debtors'

export const PAYMENT_METHODS = [
  { value: 'cash', label: 'Cash' },
  { value: 'eft', label: 'EFT' },
  { value: 'card', label: 'Card' },
  { value: 'cheque', label: 'Cheque' },
] as const

export type PaymentMethod = (typeof PAYMENT_METHODS)[number]['value']

/** What a client can pay into, the oldest first. */
export const openInvoicesOf = (bookId: string, clientId: string) => ({
  queryKey: ['sales_invoices', 'open', bookId, clientId],
  async queryFn() {
    // Invoices of one day are ordered by id as well; without that, a row could be repeated or
    // missed between two pages.
    const invoices = await readAllPages((from, to) =>
      backendClient
        .from('sales_invoices')
        .select('id, invoice_number, invoice_date, total_amount, amount_paid, status')
        .eq('book_id', bookId)
        .eq('customer_id', clientId)
        .in('status', ['issued', 'partial'])
        .order('invoice_date')
        .order('id')
        .range(from, to),
    )
    // Less than half a cent is a rounding remainder, not a debt.
    return invoices.filter((invoice) => balanceOf(invoice) > 0.005)
  },
})

export type OpenInvoice = Awaited<ReturnType<ReturnType<typeof openInvoicesOf>['queryFn']>>[number]

/** By invoice id, in rand. */
export type Allocations = Record<string, number | null>

/** Spreads money over invoices, the oldest first. */
export function autoAllocatePayment(money: number, invoices: readonly OpenInvoice[]): Allocations {
  const parts: Allocations = {}
  let left = money
  for (const invoice of invoices) {
    if (left <= 0.005) break
    // With 250 left and a balance of 400, the part is 250 and `left` becomes 0, which ends the
    // loop.
    const part = roundCents(Math.min(balanceOf(invoice), left))
    parts[invoice.id] = part
    left = roundCents(left - part)
  }
  return parts
}
