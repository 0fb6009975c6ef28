import { backendClient } from '@/core/backendClient'
import { saveRow } from '@/core/writes'
import { addDays } from '@/shared/tradingDay'
import { z } from '@/shared/zod'
import type { RowOf } from '@/ui/dataTable/DataTable'
import type { RecordChange } from '@/ui/record/useRecordForm'
import type { BookProps } from '../ledger/books'
import { type AgeBucket, UNALLOCATED } from './ageing'

interface DebtorTotals {
  outstanding: number
  overdue: number
  clients: number
}

/** Asked again whenever an invoice changes: what is owed follows from it. */
export const totalsOf = (bookId: string) => ({
  queryKey: ['sales_invoices', 'totals', bookId],
  async queryFn(): Promise<DebtorTotals> {
    const { data } = await backendClient.rpc('debtor_totals', { p_book_id: bookId }).throwOnError()
    return data as unknown as DebtorTotals
  },
})

export const clientsOf =
  ({ tenantId, bookId }: BookProps) =>
  () =>
    backendClient
      .from('fin_customers')
      .select('id, name, client_code, email, phone, vat_number, payment_terms_days, is_on_hold')
      .eq('customer_id', tenantId)
      .eq('is_active', true)
      .or(`book_id.is.null,book_id.eq.${bookId}`)

export type Debtor = RowOf<ReturnType<typeof clientsOf>>

/** By days since an invoice was due, all that isn't due yet in the first. */
export type InvoiceAge = 'current' | 'days30' | 'days60' | 'over90'

export interface InvoiceFilter {
  /** A client, or `UNALLOCATED` for invoices without one. */
  clientId?: string
  age?: InvoiceAge
  /** The day on which they had that age. */
  asOf?: string
  isOverdue?: boolean
}

/** Where the ageing report leads: its youngest two columns are one here. */
export const AGE_OF_BUCKET: Record<AgeBucket, InvoiceAge> = {
  current: 'current',
  days30: 'current',
  days60: 'days30',
  days90: 'days60',
  days120: 'over90',
}

/** The youngest and the oldest age of each, in days. */
const AGES: Record<InvoiceAge, [from: number | null, to: number | null]> = {
  current: [null, 30],
  days30: [31, 60],
  days60: [61, 90],
  over90: [91, null],
}

export const AGE_LABELS: Record<InvoiceAge, string> = {
  current: 'Up to 30 days overdue',
  days30: '31-60 days overdue',
  days60: '61-90 days overdue',
  over90: 'Over 90 days overdue',
}

function dueWithin([from, to]: [number | null, number | null], today: string): string {
  const within = (column: string) =>
    [
      from !== null && `${column}.lte.${addDays(today, -from)}`,
      to !== null && `${column}.gte.${addDays(today, -to)}`,
    ]
      .filter(Boolean)
      .join()
  return `and(due_date.not.is.null,${within('due_date')}),and(due_date.is.null,${within('invoice_date')})`
}

const OPEN = ['issued', 'partial']

export const invoicesOf = (bookId: string, filter: InvoiceFilter, today: string) => () => {
  const { clientId, age, asOf = today, isOverdue } = filter
  let query = backendClient
    .from('sales_invoices')
    .select(
      'id, invoice_number, customer_id, client_sale_id, invoice_date, due_date, delivery_date, delivery_address, void_reason, subtotal, vat_amount, total_amount, amount_paid, status, created_at, client:fin_customers(name, email)',
    )
    .eq('book_id', bookId)
  if (clientId === UNALLOCATED) query = query.is('customer_id', null)
  else if (clientId) query = query.eq('customer_id', clientId)
  // What was owed on an earlier day may have been paid since.
  if (asOf < today) query = query.lte('invoice_date', asOf)
  else if (age || isOverdue) query = query.in('status', OPEN)
  if (age) query = query.or(dueWithin(AGES[age], asOf))
  if (isOverdue) query = query.lt('due_date', today)
  return query
}

export type Invoice = RowOf<ReturnType<typeof invoicesOf>>

/** What somebody has written on it. */
export const invoiceNotes = (id: string) => ({
  queryKey: ['sales_invoices', 'notes', id],
  async queryFn() {
    const { data } = await backendClient
      .from('sales_invoices')
      .select('client_reference, notes')
      .eq('id', id)
      .single()
      .throwOnError()
    return data
  },
})

/** Nobody owes an invoice that was cancelled. */
export const balanceOf = ({
  total_amount,
  amount_paid,
  status,
}: Pick<Invoice, 'total_amount' | 'amount_paid' | 'status'>) =>
  status === 'cancelled' ? 0 : Number(total_amount) - Number(amount_paid ?? 0)

export const paymentsOf = (bookId: string) => () =>
  backendClient
    .from('payments_received')
    .select('id, payment_date, method, reference, amount, client:fin_customers(name)')
    .eq('book_id', bookId)

export type Payment = RowOf<ReturnType<typeof paymentsOf>>

/** What a number field means that is empty or says 0. */
export const USUAL_TERMS = 30

export const clientSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  email: z.string(),
  phone: z.string(),
  address: z.string(),
  vat_number: z.string(),
  payment_terms_days: z.nullable(z.number()),
})

/** The backend fills in the company, from the book. */
export const createClient = (bookId: string) => (change: RecordChange<z.output<typeof clientSchema>>) => {
  const payment_terms_days = change.values.payment_terms_days || USUAL_TERMS
  return saveRow('fin_customers', { book_id: bookId })({
    ...change,
    changes: { ...change.changes, payment_terms_days },
  })
}
