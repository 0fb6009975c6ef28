import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { ReportActions } from '@/reports/output/ReportActions'
import { Section } from '@/ui/Section'
import { Tabs, TabsList, TabsTrigger } from '@/ui/Tabs'
import { useAddress } from '@/ui/useAddress'
import { type KeptBook, keptBooksOf } from '../ledger/books'
import BudgetVsActualReport from './BudgetVsActualReport'
import CashFlowForecastReport from './CashFlowForecastReport'
import DimensionalPlReport from './DimensionalPlReport'
import InventoryValuationReport from './InventoryValuationReport'
import { LedgerStatement } from './LedgerStatement'
import { STATEMENT_PAPER, STATEMENT_TITLE } from './statementPaper'

interface Tab {
  value: string
  label: string
  content: (bookId: string, isOfStore: boolean) => ReactNode
}

const statement = (
  value: 'trial-balance' | 'income-statement' | 'balance-sheet' | 'cash-flow',
  label: string,
): Tab => ({
  value,
  label,
  content: (bookId, isOfStore) => (
    <LedgerStatement key={value} bookId={bookId} kind={value} title={label} isOfStore={isOfStore} />
  ),
})

const TABS: readonly Tab[] = [
  statement('trial-balance', 'Trial Balance'),
  statement('income-statement', 'Income Statement'),
  statement('balance-sheet', 'Balance Sheet'),
  statement('cash-flow', 'Cash Flow'),
  { value: 'forecast', label: 'Forecast', content: (bookId) => <CashFlowForecastReport bookId={bookId} /> },
  {
    value: 'inventory',
    label: 'Inventory',
    content: (bookId) => <InventoryValuationReport bookId={bookId} />,
  },
  {
    value: 'by-dimension',
    label: 'By Class/Project',
    content: (bookId) => <DimensionalPlReport bookId={bookId} />,
  },
  {
    value: 'budget',
    label: 'Budget vs Actual',
    content: (bookId) => <BudgetVsActualReport bookId={bookId} />,
  },
]

/** On a phone the later ones lie beside the screen. */
const bringIntoView = (tab: HTMLElement | null) => tab?.scrollIntoView({ block: 'nearest', inline: 'center' })

function scopeText({ scope_type, branch_name, stores }: KeptBook): string {
  if (scope_type === 'branch') return `Branch — ${branch_name || 'this store'}`
  if (scope_type === 'franchisee') return 'Franchisee (consolidated)'
  return `Client-wide (${stores.length} ${stores.length === 1 ? 'branch' : 'branches'})`
}

/** The statements of a book, and what else is reported of it. */
export default function FinancialReportsPage({ bookId }: { bookId: string }) {
  const [params, change] = useAddress()
  const open = TABS.find(({ value }) => value === params.get('statement')) ?? TABS[0]!
  const { data: books } = useQuery(keptBooksOf(undefined))
  const book = books?.find(({ id }) => id === bookId)
  return (
    <Section
      title={STATEMENT_TITLE}
      note={book && scopeText(book)}
      action={
        <div className="h-control">
          {/* The list of goods is longer than what stands on the screen, and prints itself. */}
          {open.value !== 'inventory' && (
            <ReportActions compact printContainerId={STATEMENT_PAPER} reportTitle={STATEMENT_TITLE} />
          )}
        </div>
      }
    >
      <div className="grid grid-cols-1 gap-4">
        <Tabs
          value={open.value}
          onValueChange={(value) => change((now) => now.set('statement', value))}
          className="print:hidden"
        >
          <TabsList className="max-sm:flex-nowrap max-sm:overflow-x-auto">
            {TABS.map(({ value, label }) => (
              <TabsTrigger key={value} value={value} ref={value === open.value ? bringIntoView : undefined}>
                {label}
              </TabsTrigger>
            ))}
          </TabsList>
        </Tabs>
        <div id={STATEMENT_PAPER}>{open.content(bookId, book?.scope_type === 'branch')}</div>
      </div>
    </Section>
  )
}
