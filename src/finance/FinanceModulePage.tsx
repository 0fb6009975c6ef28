import { useQuery } from '@tanstack/react-query'
import { type ComponentType, Suspense, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { DebtorsPanel } from '@/finance/debtors/DebtorsPanel'
import type { InvoiceFilter } from '@/finance/debtors/debtors'
import { InvoiceList } from '@/finance/debtors/InvoiceList'
import { BookSelect } from '@/finance/ledger/BookSelect'
import { bookFor, booksOf, keptBooksOf } from '@/finance/ledger/books'
import { KeptByOthers } from '@/finance/ledger/KeptByOthers'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import type { BookProps } from './ledger/books'

const CreditNotesPanel = loadedOnDemand<BookProps>(() =>
  import('./debtors/CreditNotesPanel').then((module) => ({ default: module.CreditNotesPanel })),
)

/** Whoever looks after clients doesn't wait for what suppliers need. */
const CreditorsPanel = loadedOnDemand<BookProps>(() =>
  import('./creditors/CreditorsPanel').then((module) => ({ default: module.CreditorsPanel })),
)

/** Nobody sees it before he has clicked on an entry. */
const JournalEntryDialog = loadedOnDemand<object>(() =>
  import('./ledger/JournalEntryDialog').then((module) => ({ default: module.JournalEntryDialog })),
)

const InvoicesPanel = (book: BookProps) => <DebtorsPanel {...book} firstTab="invoices" />

/** A store's own, without what the clients of the company owe. */
function StoreInvoices(book: BookProps) {
  const [filter, setFilter] = useState<InvoiceFilter>({})
  return <InvoiceList {...book} filter={filter} onFilterChange={setFilter} />
}

interface FinanceModule {
  title: string
  subtitle: string
  Panel: ComponentType<BookProps>
  /** For managers of a store, whose book is kept by others. Without it there is nothing for them. */
  ForStore?: ComponentType<BookProps>
}

const MODULES: Record<string, FinanceModule> = {
  debtors: { title: 'Debtors', subtitle: 'Customer accounts receivable', Panel: DebtorsPanel },
  'sales-invoices': {
    title: 'Sales Invoices',
    subtitle: 'Customer invoices (Debtors view)',
    Panel: InvoicesPanel,
    ForStore: StoreInvoices,
  },
  'credit-notes': {
    title: 'Credit Notes',
    subtitle: 'Customer credit notes',
    Panel: CreditNotesPanel,
    ForStore: CreditNotesPanel,
  },
  creditors: { title: 'Creditors', subtitle: 'Supplier accounts payable', Panel: CreditorsPanel },
}

/** One panel of the finances as a page of its own, for the book that the branch sells into, or else the company's first. */
export default function FinanceModulePage({ module }: { module: string }) {
  const { tenantId = '', branchId } = usePortalContext().context
  const [chosen, choose] = useState('')
  const enabled = Boolean(tenantId)
  const all = useQuery({ ...booksOf(tenantId), enabled })
  const kept = useQuery({ ...keptBooksOf(tenantId), enabled })
  const { title, subtitle, Panel, ForStore } = MODULES[module]!
  const books = kept.data && (ForStore ? all.data : kept.data)
  const bookId = bookFor(books, chosen, branchId)?.id
  const Shown = kept.data?.some(({ id }) => id === bookId) ? Panel : ForStore
  const error = kept.error ?? all.error
  return (
    <>
      <PageHeader
        title={title}
        subtitle={subtitle}
        actions={books && books.length > 1 && <BookSelect books={books} bookId={bookId} onChoose={choose} />}
      />
      {bookId && Shown ? (
        <>
          <Suspense fallback={<Skeleton className="h-96" />}>
            <Shown key={bookId} bookId={bookId} tenantId={tenantId} />
          </Suspense>
          <Suspense fallback={null}>
            <JournalEntryDialog />
          </Suspense>
        </>
      ) : error ? (
        <LoadError
          what="The accounting books"
          error={error}
          onRetry={() => Promise.all([kept.refetch(), all.refetch()])}
        />
      ) : books && all.data?.length ? (
        <KeptByOthers />
      ) : all.data || !tenantId ? (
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
