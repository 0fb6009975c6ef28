import { useQuery } from '@tanstack/react-query'
import { type ComponentType, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { CreditorsPanel } from '@/finance/creditors/CreditorsPanel'
import { CreditNotesPanel } from '@/finance/debtors/CreditNotesPanel'
import { DebtorsPanel } from '@/finance/debtors/DebtorsPanel'
import type { Book } from '@/finance/debtors/debtors'
import { BookSelect } from '@/finance/ledger/BookSelect'
import { bookFor, booksOf, keptBooksOf } from '@/finance/ledger/books'
import { EmptyState } from '@/ui/EmptyState'
import { LoadError } from '@/ui/LoadError'
import { PageHeader } from '@/ui/PageHeader'
import { Skeleton } from '@/ui/Skeleton'

const InvoicesPanel = (book: Book) => <DebtorsPanel {...book} firstTab="invoices" />

const MODULES: Record<string, { title: string; Panel: ComponentType<Book> }> = {
  debtors: { title: 'Debtors', Panel: DebtorsPanel },
  'sales-invoices': { title: 'Sales Invoices', Panel: InvoicesPanel },
  'credit-notes': { title: 'Credit Notes', Panel: CreditNotesPanel },
  creditors: { title: 'Creditors', Panel: CreditorsPanel },
}

/** One panel of the finances as a page of its own, for the book that the branch sells into, or else the company's first. */
export default function FinanceModulePage({ module }: { module: string }) {
  const { tenantId = '', branchId } = usePortalContext().context
  const [chosen, choose] = useState('')
  // What suppliers are owed is for those alone who keep the book.
  const offered = module === 'creditors' ? keptBooksOf(tenantId) : booksOf(tenantId)
  const { data: books, error, refetch } = useQuery({ ...offered, enabled: Boolean(tenantId) })
  const bookId = bookFor(books, chosen, branchId)?.id
  const { title, Panel } = MODULES[module]!
  return (
    <>
      <PageHeader
        className="mb-4"
        title={title}
        actions={books && books.length > 1 && <BookSelect books={books} bookId={bookId} onChoose={choose} />}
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
