import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Download } from 'lucide-react'
import { BackwardPeriod } from '@/frame/output/BackwardPeriod'
import { PeriodDay } from '@/frame/output/PeriodDay'
import { PeriodPresetPicker } from '@/frame/output/PeriodPresetPicker'
import { periodPresetRange } from '@/frame/output/periodPresets'
import { ReportLoading } from '@/frame/output/ReportLoading'
import { sastDateString } from '@/shared/tradingDay'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { saveList } from '@/ui/dataTable/saveList'
import { Select } from '@/ui/fields/Select'
import { LoadError } from '@/ui/page/LoadError'
import { useAddress } from '@/ui/useAddress'
import { CashFlowStatementTab } from './CashFlowStatementTab'
import { StatementTable } from './StatementTable'
import { useStatementPaper } from './statementPaper'
import {
  balanceSheet,
  columnsOf,
  incomeStatement,
  readLedger,
  statementFile,
  storeColumns,
  trialBalance,
  trialBalanceFile,
  VIEWS,
} from './statements'

const LINES = {
  'trial-balance': trialBalance,
  'income-statement': incomeStatement,
  'balance-sheet': balanceSheet,
}

interface LedgerStatementProps {
  bookId: string
  kind: keyof typeof LINES | 'cash-flow'
  title: string
  /** There is nothing to split. */
  isOfStore: boolean
}

/**
 * What the accounts of a book say of a period, or as at a day. Both stand in the address, and the stores too: each amount
 * leads to its account, and Back to the same statement.
 */
export function LedgerStatement({ bookId, kind, title, isOfStore }: LedgerStatementProps) {
  const [params, change] = useAddress()
  const show = (next: Record<string, string>) =>
    change((now) => {
      for (const [name, value] of Object.entries(next)) now.set(name, value)
    })
  const view = VIEWS.find(({ value }) => value === params.get('view'))?.value ?? 'combined'
  const from = params.get('from')
  const to = params.get('to') ?? sastDateString()
  const {
    data: ledger,
    error,
    refetch,
  } = useQuery({
    queryKey: ['journal_entries', 'balances', bookId, from, to],
    queryFn: () => readLedger(bookId, from, to),
    placeholderData: keepPreviousData,
  })
  const isOfPeriod = kind === 'income-statement' || kind === 'cash-flow'
  const since = from ?? ledger?.from ?? periodPresetRange('this-fy').from
  useStatementPaper(bookId, title, to, isOfPeriod ? since : undefined)

  const stores = ledger ? storeColumns(ledger) : []
  const columns = ledger ? columnsOf(ledger, isOfStore ? 'balance' : view, params.get('store')) : []

  function content() {
    if (isOfPeriod && since > to) {
      return <BackwardPeriod />
    }
    if (!ledger) {
      return error ? (
        <LoadError what="The statement" error={error} onRetry={refetch} />
      ) : (
        <ReportLoading compact />
      )
    }
    if (kind === 'cash-flow') return <CashFlowStatementTab bookId={bookId} from={since} to={to} />
    return (
      <StatementTable
        bookId={bookId}
        columns={columns}
        lines={LINES[kind]({ ledger, columns })}
        from={isOfPeriod ? ledger.from : ledger.year_start}
        to={ledger.to}
      />
    )
  }

  return (
    <div className="grid grid-cols-1 gap-4">
      <div className="flex flex-wrap items-center gap-2 print:hidden">
        {isOfPeriod ? (
          <PeriodPresetPicker compact from={since} to={to} onChange={(from, to) => show({ from, to })} />
        ) : (
          <PeriodDay label="As at" value={to} onChange={(to) => show({ to })} />
        )}
        {kind !== 'cash-flow' && !isOfStore && (
          <Select
            aria-label="Stores"
            className="w-44"
            options={VIEWS}
            value={view}
            onValueChange={(view) => show({ view })}
          />
        )}
        {kind !== 'cash-flow' && !isOfStore && view === 'single' && (
          <Select
            aria-label="Branch"
            className="w-52"
            options={[
              { value: '', label: 'All branches' },
              ...stores.map(({ key, label }) => ({ value: key, label })),
            ]}
            value={params.get('store') ?? ''}
            onValueChange={(store) => show({ store })}
          />
        )}
        {kind === 'trial-balance' && (
          <ExportButtons
            className="ml-auto"
            disabled={!ledger}
            onExport={(format) => {
              if (!ledger) return
              return saveList(statementFile('Trial_Balance', trialBalanceFile({ ledger, columns })), format)
            }}
          >
            <Download /> Export CSV
          </ExportButtons>
        )}
      </div>
      {content()}
    </div>
  )
}
