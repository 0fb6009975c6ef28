import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'
import { RECENT_ORDERS, RECENT_SUPPLIERS, USUAL_TERMS } from './usual'

/*
 * Suppliers, whom the books call creditors: one record, which is written down while somebody buys, at a till too, and
 * completed by whoever pays the invoices. Each asks for fields of his own (`SupplierForm`), under the same rules.
 */

export type SupplierRow = Row<'fin_suppliers'>

/** As it is offered to buyers. */
export type Supplier = SupplierRow & {
  /** Among those from whom the company has ordered last. */
  is_recent?: boolean
}

/** What people fill in. The compiler asks for a new column in the schema, in the form and in what tills may send. */
export type SupplierDetail = Exclude<
  keyof SupplierRow,
  'id' | 'tenant_id' | 'book_id' | 'is_active' | 'created_at'
>

const text = z.string()

const schemaOf = (nameIsMissing: string, storedEmail = '') =>
  z.object({
    name: text.check(z.trim(), z.minLength(1, nameIsMissing)),
    first_name: text,
    last_name: text,
    contact_person: text,
    contact_info: text,
    email: z.union([z.literal(['', storedEmail]), z.email('Enter an e-mail address')]),
    phone: text,
    website: text,
    address: text,
    address_line2: text,
    city: text,
    state: text,
    country: text,
    postal_code: text,
    vat_number: text,
    account_number: text,
    payment_terms: text.check(z.overwrite((terms) => terms.trim() || USUAL_TERMS)),
    notes: text,
  } satisfies Record<SupplierDetail, z.ZodMiniType>)

/** Whoever takes in a delivery knows a name and seldom more. */
export const supplierSchema = schemaOf('Supplier name is required')

/**
 * One that was added in this way is corrected all the same, with or without an address. So is one whose e-mail was never
 * checked: some hold two.
 */
export const creditorSchema = (stored?: Pick<SupplierRow, 'email'>) =>
  schemaOf('Name required', stored?.email ?? '')

/** Without these no letter reaches a creditor. */
export const ADDRESS = ['address', 'city', 'country', 'postal_code'] as const satisfies SupplierDetail[]

/** Said once, at the first of them that is missing. */
export const newCreditorSchema = creditorSchema().check(({ value, issues }) => {
  const missing = ADDRESS.find((field) => !value[field].trim())
  const message = 'Address, City, Country and Postal Code are required'
  if (missing) issues.push({ code: 'custom', input: value, path: [missing], message })
})

export type SupplierChange = RecordChange<z.output<typeof supplierSchema>>

/** To which a new one belongs. */
export interface SupplierBook {
  bookId: string
  tenantId: string
}

export const saveSupplier = ({ bookId, tenantId }: SupplierBook) =>
  saveRow('fin_suppliers', { book_id: bookId, tenant_id: tenantId })

export const readSupplier = async (id: string): Promise<SupplierRow | null> =>
  (await backendClient.from('fin_suppliers').select('*').eq('id', id).maybeSingle().throwOnError()).data

/** Also those from whom nobody buys any more. */
export const suppliersOfBook = (bookId: string) => () =>
  backendClient.from('fin_suppliers').select('*').eq('book_id', bookId)

/** Of all books: who is known to one of them also brings goods to stores that sell into another. */
export const activeSuppliers = (tenantId: string) => ({
  queryKey: ['fin_suppliers', tenantId, 'active'],
  queryFn: (): Promise<SupplierRow[]> =>
    readAllPages((from, to) =>
      backendClient
        .from('fin_suppliers')
        .select('*')
        .eq('tenant_id', tenantId)
        .eq('is_active', true)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

/** Where suppliers come from. Tills have nobody signed in, and ask in another way than the office. */
export interface SupplierSource {
  queryKey: readonly unknown[]
  read: () => Promise<Supplier[]>
  create: (supplier: SupplierChange) => Promise<Supplier>
}

async function readRecent(tenantId: string): Promise<ReadonlySet<string | null>> {
  const { data } = await backendClient
    .from('purchase_orders')
    .select('supplier_id')
    .eq('tenant_id', tenantId)
    .not('supplier_id', 'is', null)
    .order('created_at', { ascending: false })
    .limit(RECENT_ORDERS)
    .throwOnError()
  const suppliers = new Set(data.map(({ supplier_id }) => supplier_id))
  return new Set([...suppliers].slice(0, RECENT_SUPPLIERS))
}

/** One that is kept for the store: its tills pay no suppliers from the book of another one. The backend does the same for tills. */
async function bookOfBuyer(tenantId: string, branchId?: string | null): Promise<SupplierBook> {
  const { data: books } = await backendClient
    .from('accounting_books')
    .select('id, branch_id, scope_type, stores:branches!branches_book_id_fkey(id)')
    .eq('customer_id', tenantId)
    .eq('is_active', true)
    .order('created_at')
    .order('id')
    .throwOnError()
  const own = books.find(
    ({ branch_id, scope_type, stores }) =>
      (branch_id ? branch_id === branchId : scope_type === 'customer') ||
      stores.some(({ id }) => id === branchId),
  )
  const book = own ?? books[0]
  if (!book) throw new Error('No accounting book found')
  return { bookId: book.id, tenantId }
}

/** With the branch for which somebody buys, where that is known. */
export const suppliersOfCompany = (tenantId: string, branchId?: string | null): SupplierSource => ({
  queryKey: ['fin_suppliers', tenantId, 'recent'],
  async read() {
    const [suppliers, recent] = await Promise.all([activeSuppliers(tenantId).queryFn(), readRecent(tenantId)])
    return suppliers.map((supplier) => ({ ...supplier, is_recent: recent.has(supplier.id) }))
  },
  create: async (supplier) => saveSupplier(await bookOfBuyer(tenantId, branchId))(supplier),
})
