import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { ReportActions } from '@/frame/output/ReportActions'
import { MenuTabs } from '@/ui/page/MenuTabs'
import { Section } from '@/ui/page/Section'
import { useAddress } from '@/ui/useAddress'
import { type KeptBook, keptBooksOf } from '../ledger/books'
import BudgetVsActualReport from './BudgetVsActualReport'
import CashFlowForecastReport from './CashFlowForecastReport'
import DimensionalPlReport from './DimensionalPlReport'
import InventoryValuationReport from './InventoryValuationReport'
import { LedgerStatement } from './LedgerStatement'
import { STATEMENT_PAPER, STATEMENT_TITLE } from './statementPaper'
import { openStatement, STATEMENT_TABS, type StatementTab } from './statementTabs'

function scopeText({ scope_type, branch_name, stores }: KeptBook): string {
  if (scope_type === 'branch') return `Branch — ${branch_name || 'this store'}`
  if (scope_type === 'franchisee') return 'Franchisee (consolidated)'
  return `Client-wide (${stores.length} ${stores.length === 1 ? 'branch' : 'branches'})`
}

interface ContentProps {
  tab: StatementTab
  bookId: string
  isOfStore: boolean
}

function Content({ tab: { value, label }, bookId, isOfStore }: ContentProps) {
  if (value === 'forecast') return <CashFlowForecastReport bookId={bookId} />
  if (value === 'inventory') return <InventoryValuationReport bookId={bookId} />
  if (value === 'by-dimension') return <DimensionalPlReport bookId={bookId} />
  if (value === 'budget') return <BudgetVsActualReport bookId={bookId} />
  return <LedgerStatement key={value} bookId={bookId} kind={value} title={label} isOfStore={isOfStore} />
}

interface FinancialReportsProps {
  bookId: string
  /** What leads from one to the next, where the page around them has nothing for it. */
  children?: ReactNode
}

/** The statements of a book, and what else is reported of it: the one that the address names. */
export function FinancialReports({ bookId, children }: FinancialReportsProps) {
  const open = openStatement(useAddress()[0])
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
        {children}
        <div id={STATEMENT_PAPER}>
          <Content tab={open} bookId={bookId} isOfStore={book?.scope_type === 'branch'} />
        </div>
      </div>
    </Section>
  )
}

export default function FinancialReportsPage({ bookId }: { bookId: string }) {
  const [params, change] = useAddress()
  return (
    <FinancialReports bookId={bookId}>
      <MenuTabs
        label={STATEMENT_TITLE}
        groups={STATEMENT_TABS.map((tab) => ({ label: tab.label, tabs: [tab] }))}
        value={openStatement(params).value}
        onValueChange={(value) => change((now) => now.set('statement', value))}
      />
    </FinancialReports>
  )
}
