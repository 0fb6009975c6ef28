import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { callServerFunction } from '@/core/serverFunctions'
import { z } from '@/shared/zod'
import type { RecordChange } from '@/ui/record/useRecordForm'

export const BOOK_SCOPES = [
  { value: 'branch', label: 'Branch (isolated)' },
  { value: 'franchisee', label: 'Franchisee (consolidated)' },
  { value: 'customer', label: 'Client (all stores)' },
] as const

export const bookSchema = z
  .object({
    name: z.string().check(z.trim(), z.minLength(1, 'Enter a name'), z.maxLength(100)),
    scope_type: z.enum(['branch', 'franchisee', 'customer']),
    branch_id: z.string(),
    franchisee_id: z.string(),
  })
  .check(
    z.refine(({ scope_type, branch_id }) => scope_type !== 'branch' || branch_id, {
      path: ['branch_id'],
      error: 'Select the store',
    }),
    z.refine(({ scope_type, franchisee_id }) => scope_type !== 'franchisee' || franchisee_id, {
      path: ['franchisee_id'],
      error: 'Select the franchisee',
    }),
  )

export const createBook =
  (tenantId: string) =>
  async ({ id, values }: RecordChange<z.output<typeof bookSchema>>) => {
    await callServerFunction(
      'create-accounting-book',
      {
        id,
        customerId: tenantId,
        name: values.name,
        scopeType: values.scope_type,
        branchId: values.branch_id || null,
        franchiseeId: values.franchisee_id || null,
      },
      { fallback: 'Failed to create accounting book' },
    )
  }

/** The stores of a company, each with the book that it sells into. */
export const storesOf = (tenantId: string) => ({
  queryKey: ['branches', 'books', tenantId],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('branches')
        .select('id, name, book_id, franchisee:franchisees(id, name)')
        .eq('customer_id', tenantId)
        .order('name')
        .order('id')
        .range(from, to),
    ),
})

export async function linkStore({ bookId, branchId }: { bookId: string; branchId: string }) {
  await backendClient.rpc('link_store', { _book_id: bookId, _branch_id: branchId }).throwOnError()
}
