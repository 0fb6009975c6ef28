import { useQuery } from '@tanstack/react-query'
import { type ComponentType, useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { CreditorsPanel } from '@/finance/creditors/CreditorsPanel'
import { CreditNotesPanel } from '@/finance/debtors/CreditNotesPanel'
import { DebtorsPanel } from '@/finance/debtors/DebtorsPanel'
import type { Book } from '@/finance/debtors/debtors'
import { EmptyState } from '@/ui/EmptyState'
import { LoadError } from '@/ui/LoadError'
import { PageHeader } from '@/ui/PageHeader'
import { Select } from '@/ui/Select'
import { Skeleton } from '@/ui/Skeleton'

const booksOf = (tenantId: string) => ({
  queryKey: ['accounting_books', 'active', tenantId],
  async queryFn() {
    const { data } = await backendClient
      .from('accounting_books')
      .select('id, name, branch_id')
      .eq('customer_id', tenantId)
      .eq('is_active', true)
      .order('created_at')
      .order('id')
      .throwOnError()
    return data
  },
})

const InvoicesPanel = (book: Book) => <DebtorsPanel {...book} firstTab="invoices" />

const MODULES: Record<string, { title: string; Panel: ComponentType<Book> }> = {
  debtors: { title: 'Debtors', Panel: DebtorsPanel },
  'sales-invoices': { title: 'Sales Invoices', Panel: InvoicesPanel },
  'credit-notes': { title: 'Credit Notes', Panel: CreditNotesPanel },
  creditors: { title: 'Creditors', Panel: CreditorsPanel },
}

/** One panel of the finances as a page of its own, for the book of the branch, or else the company's first. */
export default function FinanceModulePage({ module }: { module: string }) {
  const { tenantId = '', branchId } = usePortalContext().context
  const [chosen, choose] = useState('')
  const { data: books, error, refetch } = useQuery({ ...booksOf(tenantId), enabled: Boolean(tenantId) })
  const ofBranch = books?.find((book) => book.branch_id === branchId)
  const bookId = chosen || ((branchId && ofBranch) || books?.[0])?.id
  const { title, Panel } = MODULES[module]!
  return (
    <>
      <PageHeader
        className="mb-4"
        title={title}
        actions={
          books &&
          books.length > 1 && (
            <Select
              aria-label="Accounting book"
              className="w-48"
              options={books.map(({ id, name }) => ({ value: id, label: name }))}
              value={bookId}
              onValueChange={choose}
            />
          )
        }
      />
      {bookId ? (
        <Panel key={bookId} bookId={bookId} tenantId={tenantId} />
      ) : error ? (
        <LoadError what="The accounting books" error={error} onRetry={refetch} />
      ) : books || !tenantId ? (
        <EmptyState
          title="Finance setup needed"
          description="No accounting book is configured yet. Ask your admin to create one from Finance settings."
        />
      ) : (
        <Skeleton className="h-96" />
      )}
    </>
  )
}
