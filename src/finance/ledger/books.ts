import { backendClient } from '@/core/backendClient'

/** Whose books are open. */
export interface BookProps {
  bookId: string
  tenantId: string
}

/** The books that whoever is signed in keeps. */
export const keptBooksOf = (tenantId: string | undefined) => ({
  queryKey: ['accounting_books', 'kept', tenantId],
  async queryFn() {
    const { data } = await backendClient.rpc('kept_books', { _customer_id: tenantId }).throwOnError()
    return data
  },
})

export type KeptBook = Awaited<ReturnType<ReturnType<typeof keptBooksOf>['queryFn']>>[number]

/** The one that was chosen, else the one that the branch sells into, else the first. */
export const bookFor = (
  books: readonly KeptBook[] | undefined,
  chosen: string | null,
  branchId: string | undefined,
) =>
  books?.find(({ id }) => id === chosen) ??
  books?.find(({ stores }) => branchId && stores.includes(branchId)) ??
  books?.[0]

export const bookLabel = ({ name, branch_name, scope_type }: KeptBook) =>
  branch_name ? `${name} — ${branch_name}` : `${name} (${scope_type})`
