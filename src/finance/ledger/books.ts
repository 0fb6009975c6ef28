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

/** All of a company's books: invoices and credit notes are also for the managers of the stores that they come from. */
export const booksOf = (tenantId: string) => ({
  queryKey: ['accounting_books', 'active', tenantId],
  async queryFn(): Promise<KeptBook[]> {
    const { data } = await backendClient
      .from('accounting_books')
      .select(
        `id, customer_id, name, scope_type, branch_id, branch:branches!accounting_books_branch_id_fkey(name),
         stores:branches!branches_book_id_fkey(id)`,
      )
      .eq('customer_id', tenantId)
      .eq('is_active', true)
      .order('name')
      .order('id')
      .throwOnError()
    return data.map(({ branch, stores, ...book }) => ({
      ...book,
      branch_id: book.branch_id ?? '',
      branch_name: branch?.name ?? '',
      stores: stores.map(({ id }) => id),
    }))
  },
})

/** The stores that sell into a book. */
export const storesOfBook = (bookId: string) => ({
  queryKey: ['branches', 'of-book', bookId],
  async queryFn() {
    const { data } = await backendClient
      .from('branches')
      .select('id, name')
      .eq('book_id', bookId)
      .order('name')
      .throwOnError()
    return data
  },
})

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
