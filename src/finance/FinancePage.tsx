import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { Suspense, useEffect, useRef, useState } from 'react'
import { useSearchParams } from 'react-router'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { loadedOnDemand } from '@/core/routes/loadedOnDemand'
import { PageSkeleton } from '@/core/routes/PageSkeleton'
import { Button } from '@/ui/Button'
import { EmptyState } from '@/ui/EmptyState'
import { LoadError } from '@/ui/LoadError'
import { PageHeader } from '@/ui/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { Skeleton } from '@/ui/Skeleton'
import { Tabs, TabsList, TabsTrigger } from '@/ui/Tabs'
import { LEADS_AWAY } from '@/ui/useAddress'
import { BookForm } from './books/BookForm'
import { FINANCE_SECTIONS } from './financeSections'
import { BookSelect } from './ledger/BookSelect'
import { bookFor, booksOf, keptBooksOf } from './ledger/books'
import { JournalEntryDialog } from './ledger/JournalEntryDialog'
import { KeptByOthers } from './ledger/KeptByOthers'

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

  // On a phone the later ones lie beside the screen.
  const openTab = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (sub && book) openTab.current?.scrollIntoView({ block: 'nearest', inline: 'center' })
  }, [sub, book])

  /** What narrows one section means nothing to the next. */
  const go = (next: { book?: string; sub?: string }) =>
    setParams(
      (now) => {
        const kept = { tab: now.get('tab') ?? 'finance', sub, ...(book && { book: book.id }) }
        return new URLSearchParams({ ...kept, ...next })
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
            {book && books && (
              <BookSelect books={books} bookId={book.id} onChoose={(id) => go({ book: id })} />
            )}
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
            go({ book: id })
          }}
        >
          <BookForm tenantId={context.tenantId} />
        </FormDialog>
      )}
      {book ? (
        <>
          <Tabs
            value={account ? '' : sub}
            onValueChange={(next) => go({ sub: next })}
            className="shrink-0 print:hidden"
          >
            <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
              {SECTIONS.map((section) => (
                <TabsTrigger
                  key={section.sub}
                  value={section.sub}
                  ref={section.sub === sub ? openTab : undefined}
                >
                  {section.label}
                </TabsTrigger>
              ))}
            </TabsList>
          </Tabs>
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
