import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { Suspense, useState } from 'react'
import { useSearchParams } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { MenuTabs } from '@/ui/page/MenuTabs'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormDialog } from '@/ui/record/FormDialog'
import { LEADS_AWAY } from '@/ui/useAddress'
import { BookForm } from './books/BookForm'
import { FINANCE_SECTIONS, FINANCE_TABS } from './financeSections'
import { BookSelect } from './ledger/BookSelect'
import { bookFor, booksOf, keptBooksOf } from './ledger/books'
import { JournalEntryDialog } from './ledger/JournalEntryDialog'
import { KeptByOthers } from './ledger/KeptByOthers'
import { openStatement } from './statements/statementTabs'

const SECTIONS = FINANCE_SECTIONS.map(({ load, ...section }) => ({
  ...section,
  Content: loadedOnDemand(load),
}))

const SETUP_STEPS = [
  'Create an accounting book',
  'Load chart of accounts',
  'Link stores to the book',
  'Enable VAT configuration',
]

const AccountStatement = loadedOnDemand(() => import('./ledger/AccountStatement'))

function scopeText({ branchId, branchName, franchiseeId, tenantId }: Record<string, unknown>): string {
  if (branchId) return `Reporting scope: Branch — ${branchName || 'current store'}`
  if (franchiseeId) return 'Reporting scope: Franchisee (consolidated)'
  if (tenantId)
    return 'Reporting scope: Client-wide (all branches consolidated, with per-branch split available in Reports)'
  return 'Double-entry accounting, reports & compliance'
}

/** The books of a company: which one and which of its sections is open stands in the address. */
export default function FinancePage() {
  const { context } = usePortalContext()
  const [params, setParams] = useSearchParams()
  const { data: books, error, refetch } = useQuery(keptBooksOf(context.tenantId))
  const { data: all } = useQuery({ ...booksOf(context.tenantId ?? ''), enabled: Boolean(context.tenantId) })
  const isKept = ({ id }: { id: string }) => books?.some((each) => each.id === id)
  // Who keeps them all manages the finances of the whole company.
  const mayCreate = context.tenantId && books && all?.every(isKept)
  const book = bookFor(books, params.get('book'), context.branchId)
  const [isCreating, setCreating] = useState(false)
  const account = params.get('account')
  const sub = SECTIONS.find((section) => section.sub === params.get('sub'))?.sub ?? SECTIONS[0]!.sub
  const open = SECTIONS.find((section) => section.sub === sub)!

  const tab = sub === 'reports' ? `sub=reports&statement=${openStatement(params).value}` : `sub=${sub}`

  /** What narrows one section means nothing to the next. */
  const go = (bookId?: string, next = tab) =>
    setParams(
      (now) => {
        const shown = new URLSearchParams(`tab=${now.get('tab') ?? 'finance'}&${next}`)
        if (bookId) shown.set('book', bookId)
        return shown
      },
      { replace: true, state: LEADS_AWAY },
    )

  return (
    <>
      <PageHeader
        title="Finance"
        subtitle={<span className="max-lg:hidden">{scopeText({ ...context })}</span>}
        actions={
          <>
            {book && books && <BookSelect books={books} bookId={book.id} onChoose={go} />}
            {mayCreate && (
              <Button variant="outline" onClick={() => setCreating(true)}>
                <Plus />
                <span className="max-sm:sr-only">New Book</span>
              </Button>
            )}
          </>
        }
      />
      {context.tenantId && (
        <FormDialog
          open={isCreating}
          onClose={() => setCreating(false)}
          onSaved={(id) => {
            setCreating(false)
            go(id)
          }}
        >
          <BookForm tenantId={context.tenantId} />
        </FormDialog>
      )}
      {book ? (
        <>
          <MenuTabs
            label="Finance"
            groups={FINANCE_TABS}
            value={account ? '' : tab}
            onValueChange={(next) => go(book.id, next)}
          />
          <Suspense fallback={<PageSkeleton />}>
            {account ? (
              <AccountStatement key={account} bookId={book.id} accountId={account} />
            ) : (
              <open.Content key={book.id} bookId={book.id} tenantId={book.customer_id} />
            )}
          </Suspense>
          <JournalEntryDialog />
        </>
      ) : error ? (
        <LoadError what="The accounting books" error={error} onRetry={refetch} />
      ) : books && (all || !context.tenantId) ? (
        all?.length && !mayCreate ? (
          <KeptByOthers />
        ) : (
          <EmptyState
            title="Let's set up your finance in 4 steps"
            description="Create or select an accounting book to manage your double-entry ledger, bank reconciliation, VAT returns and more."
            checklist={SETUP_STEPS}
            action={mayCreate ? { label: 'New Book', onClick: () => setCreating(true) } : undefined}
          />
        )
      ) : (
        <Skeleton className="h-96" />
      )}
    </>
  )
}
