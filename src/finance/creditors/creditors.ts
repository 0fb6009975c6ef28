import { backendClient } from '@/core/backendClient'
import type { Json } from '@/core/database.types'
import { saveRow } from '@/core/writes'
import { roundCents } from '@/shared/money'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'

/** What a supplier is owed, by the age of his invoices in days. */
export interface OwedSupplier {
  supplier_id: string
  name: string
  total: number
  current: number
  days60: number
  days90: number
  older: number
}

export interface Balances {
  invoices: number
  paid: number
  /** Suppliers from whom somebody may buy. */
  active: number
  suppliers: OwedSupplier[]
}

export const AGES = [
  { key: 'current', label: 'Current', title: 'Current (0-30d)' },
  { key: 'days60', label: '31-60d', title: '31-60 days' },
  { key: 'days90', label: '61-90d', title: '61-90 days' },
  { key: 'older', label: '90+d', title: '90+ days' },
] as const

export const balancesOf = (bookId: string) => ({
  queryKey: ['purchase_invoices', 'balances', bookId],
  async queryFn() {
    const { data } = await backendClient.rpc('creditor_balances', { _book_id: bookId }).throwOnError()
    return data as unknown as Balances
  },
})

interface CreditorTrade {
  purchases: number
  invoices: number
  payments: number
}

export const tradeOf = (bookId: string, supplierId: string) => ({
  queryKey: ['purchase_invoices', 'trade', bookId, supplierId],
  async queryFn() {
    const { data } = await backendClient
      .rpc('creditor_trade', { _supplier_id: supplierId, _book_id: bookId })
      .throwOnError()
    return data as unknown as CreditorTrade
  },
})

export const sumOf = (suppliers: readonly OwedSupplier[], key: 'total' | (typeof AGES)[number]['key']) =>
  roundCents(suppliers.reduce((sum, supplier) => sum + supplier[key], 0))

const ofSupplier = <Query extends { eq(column: 'supplier_id', value: string): Query }>(
  query: Query,
  supplierId?: string,
) => (supplierId ? query.eq('supplier_id', supplierId) : query)

export const purchaseInvoicesOf = (bookId: string, supplierId?: string) => () =>
  ofSupplier(
    backendClient.from('purchase_invoices').select('*, supplier:fin_suppliers(name)').eq('book_id', bookId),
    supplierId,
  )
export type PurchaseInvoice = RowOf<ReturnType<typeof purchaseInvoicesOf>>

export const creditorPaymentsOf = (bookId: string, supplierId?: string) => () =>
  ofSupplier(
    backendClient.from('creditor_payments').select('*, supplier:fin_suppliers(name)').eq('book_id', bookId),
    supplierId,
  )
export type CreditorPayment = RowOf<ReturnType<typeof creditorPaymentsOf>>

export const balanceOf = ({ total_cost, amount_paid }: Pick<PurchaseInvoice, 'total_cost' | 'amount_paid'>) =>
  roundCents(total_cost - amount_paid)

export type Delivery = {
  id: string
  grv_number: string | null
  reference: string | null
  received_at: string | null
  amount: number
}

export const deliveriesOf = (bookId: string, supplierId: string) => ({
  queryKey: ['grv_headers', 'uninvoiced', bookId, supplierId],
  async queryFn() {
    const { data } = await backendClient
      .rpc('uninvoiced_deliveries', { _supplier_id: supplierId, _book_id: bookId })
      .throwOnError()
    return data as Delivery[]
  },
})

export const purchaseInvoiceSchema = z.object({
  supplier_id: z.string().check(z.minLength(1, 'Select the supplier')),
  invoice_number: z.string(),
  invoice_date: z.string().check(z.minLength(1, 'Enter the date on the invoice')),
  total_cost: z.nullable(z.number().check(z.positive('Enter the total'))),
  vat_amount: z.nullable(z.number()),
  shipping_cost: z.nullable(z.number()),
  deliveries: z.array(z.string()),
  expense_account_id: z.string(),
})

export const savePurchaseInvoice =
  (bookId: string) =>
  async ({ id, values }: RecordChange<z.output<typeof purchaseInvoiceSchema>>) => {
    const { deliveries, expense_account_id, ...invoice } = values
    await backendClient
      .rpc('record_purchase_invoice', {
        _invoice: { id, book_id: bookId, ...invoice } as Json,
        _deliveries: deliveries,
        ...(expense_account_id && { _expense_account_id: expense_account_id }),
      })
      .throwOnError()
  }

export const PAYMENT_METHODS = ['EFT', 'Cash', 'Card', 'Cheque'].map((value) => ({ value, label: value }))

/** Not all who write them down write them alike. */
export const methodLabel = (method: string | null) =>
  PAYMENT_METHODS.find(({ value }) => value.toLowerCase() === method?.toLowerCase())?.label ?? method

export const creditorPaymentSchema = z.object({
  supplier_id: z.string().check(z.minLength(1, 'Select the supplier')),
  amount: z.number('Enter the amount').check(z.positive('Enter the amount')),
  method: z.string(),
  payment_date: z.string().check(z.minLength(1, 'Enter the day')),
  reference: z.string(),
})

export const saveCreditorPayment = (bookId: string) => saveRow('creditor_payments', { book_id: bookId })

type Paid = Pick<CreditorPayment, 'supplier_id' | 'amount' | 'payment_date'>

/** One that looks the same: two people may have the same pile of papers. */
export async function samePayment(bookId: string, { supplier_id, amount, payment_date }: Paid) {
  const { data } = await backendClient
    .from('creditor_payments')
    .select('reference, created_at, supplier:fin_suppliers(name), author:profiles(full_name)')
    .match({ book_id: bookId, supplier_id, amount, payment_date })
    .order('created_at', { ascending: false })
    .limit(1)
    .throwOnError()
  return data[0] ?? null
}
