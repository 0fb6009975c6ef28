import { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'
import { renderA4DocumentHtml } from '@/sales-documents/paper/a4Page'
import { printHtmlInHiddenFrame } from '@/shared/printPage'
import { z } from '@/shared/zod'
import type { RowSource } from '@/ui/dataTable/backendRows'

/** A paper of what a company pays the platform. */
export interface Invoice {
  id: string
  tenant_id: string
  client: string | null
  invoice_number: string | null
  document_type: string
  issued_at: string
  due_date: string | null
  subtotal: number
  discount_amount: number
  tax_amount: number
  amount: number
  status: string
  payment_link: string | null
  created_at: string
}

export const invoices = (() =>
  backendClient
    .from('subscription_papers')
    .select(
      'id, tenant_id, client, invoice_number, document_type, issued_at, due_date, subtotal, discount_amount, tax_amount, amount, status, payment_link, created_at',
    )) as unknown as RowSource<Invoice>

export const DOCUMENT_TYPES = [
  { value: 'proforma', label: 'Pro Formas', one: 'Proforma' },
  { value: 'tax_invoice', label: 'Tax Invoices', one: 'Tax Invoice' },
  { value: 'credit_note', label: 'Credit Notes', one: 'Credit Note' },
] as const

/** Its period is paid with it. False when it was before. */
export async function markPaid({ id }: Pick<Invoice, 'id'>): Promise<boolean> {
  const { data } = await backendClient
    .rpc('mark_subscription_invoice_paid', { p_invoice_id: id })
    .throwOnError()
  return data
}

export async function printInvoice({ id }: Pick<Invoice, 'id'>): Promise<void> {
  const { paper } = await callServerFunction('subscription-paper', { invoice_id: id })
  printHtmlInHiddenFrame(renderA4DocumentHtml(paper))
}

export const issueSchema = z.object({
  tenant_subscription_id: z.string().check(z.minLength(1, 'Choose a subscription')),
  document_type: z.enum(['proforma', 'tax_invoice']),
})

export const issueInvoice = (order: z.output<typeof issueSchema>) =>
  callServerFunction('generate-subscription-invoice', order)
