/*
 * Reads the active suppliers of one company and creates new ones, behind an interface that leaves
 * open where the rows come from. suppliersOfCompany binds the tenant id into the cache key and
 * into both methods. A read puts the supplier list together with the suppliers of the latest
 * purchase orders to set is_recent. A create first looks up the accounting book that the new row
 * has to belong to.
 */
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { type Row, saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export type Supplier = Pick<
  Row<'fin_suppliers'>,
  | 'id'
  | 'name'
  | 'contact_person'
  | 'account_number'
  | 'email'
  | 'phone'
  | 'vat_number'
  | 'payment_terms'
  | 'address'
  | 'website'
  | 'notes'
> & {
  /** Among those from whom the company has ordered last. */
  is_recent?: boolean
}

/**
 * A name of blanks alone is trimmed to nothing and refused. The e-mail may be empty or must be
 * well formed; the other fields take any string, the empty one included.
 */
export const supplierSchema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Supplier name is required')),
  contact_person: z.string(),
  account_number: z.string(),
  email: z.union([z.literal(''), z.email('Enter an e-mail address')]),
  phone: z.string(),
  vat_number: z.string(),
  payment_terms: z.string(),
  address: z.string(),
  website: z.string(),
  notes: z.string(),
})

export type NewSupplier = RecordChange<z.output<typeof supplierSchema>>

/** Where suppliers come from. Tills have nobody signed in, and ask in another way than the office. */
export interface SupplierSource {
  queryKey: readonly unknown[]
  read: () => Promise<Supplier[]>
  create: (supplier: NewSupplier) => Promise<Supplier>
}

export const USUAL_TERMS = '30 days'

const COLUMNS =
  'id, name, contact_person, account_number, email, phone, vat_number, payment_terms, address, website, notes' as const

/** Tills hear the same from the backend. */
const RECENT_ORDERS = 5

/**
 * The limit counts orders, not suppliers: if the newest five name A, A, B, A and C, the set holds
 * three ids. Orders without a supplier are filtered out before the limit applies.
 */
async function readRecent(tenantId: string): Promise<ReadonlySet<string | null>> {
  const { data } = await backendClient
    .from('purchase_orders')
    .select('supplier_id')
    .eq('tenant_id', tenantId)
    .not('supplier_id', 'is', null)
    .order('created_at', { ascending: false })
    .limit(RECENT_ORDERS)
    .throwOnError()
  return new Set(data.map(({ supplier_id }) => supplier_id))
}

export const suppliersOfCompany = (tenantId: string): SupplierSource => ({
  queryKey: ['fin_suppliers', tenantId, 'active'],
  // Sorting by id after name gives suppliers of the same name a fixed order. Without it a row
  // could turn up on two pages or on none.
  async read() {
    const [suppliers, recent] = await Promise.all([
      readAllPages((from, to) =>
        backendClient
          .from('fin_suppliers')
          .select(COLUMNS)
          .eq('tenant_id', tenantId)
          .eq('is_active', true)
          .order('name')
          .order('id')
          .range(from, to),
      ),
      readRecent(tenantId),
    ])
    return suppliers.map((supplier) => ({ ...supplier, is_recent: recent.has(supplier.id) }))
  },
  async create(supplier) {
    // Takes the oldest active book. With none, maybeSingle yields null and the throw below comes
    // before anything is written.
    const { data: book } = await backendClient
      .from('accounting_books')
      .select('id')
      .eq('customer_id', tenantId)
      .eq('is_active', true)
      .order('created_at')
      .limit(1)
      .maybeSingle()
      .throwOnError()
    if (!book) throw new Error('No accounting book found')
    return saveRow('fin_suppliers', { tenant_id: tenantId, book_id: book.id })(supplier)
  },
})
