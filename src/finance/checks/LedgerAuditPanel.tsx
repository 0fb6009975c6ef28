import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { counted } from '@/shared/counted'
import { count, monthName } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { ExportButtons } from '@/ui/dataTable/ExportButtons'
import { type ListFormat, saveList } from '@/ui/dataTable/saveList'
import { Select } from '@/ui/fields/Select'
import { StatCard, StatRow } from '@/ui/figures/StatCard'
import { notify } from '@/ui/layers/toast'
import { LoadError } from '@/ui/page/LoadError'
import { Skeleton } from '@/ui/page/Skeleton'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { LedgerFindings } from './LedgerFindings'
import { isHealthy, type LedgerAudit, ledgerAuditOf, rebuildBalances } from './ledgerAudit'
import { readGlDetail, readTrialBalance } from './ledgerFiles'

function tell(audit: LedgerAudit) {
  const { orphaned, unbalanced, unposted, equations } = audit
  if (isHealthy(audit)) return notify.success('Ledger is healthy — no issues found')
  const others = [
    [unposted, 'posting', 'missing'],
    [equations.filter(({ is_equal }) => !is_equal).length, 'account', 'out of step'],
  ] as const
  notify.warning(
    [
      `Found ${orphaned} orphaned lines and ${unbalanced} unbalanced entries`,
      ...others
        .filter(([number]) => number > 0)
        .map(([number, what, state]) => `${counted(number, what)} ${state}`),
    ].join(', '),
  )
}

/** The whole book, as an auditor wants it. */
const ALL = 'all'

/** Whether a book agrees with itself and with what it was posted from, and its files. */
export function LedgerAuditPanel({ bookId }: BookProps) {
  const { data: audit, error, refetch, isFetching } = useQuery(ledgerAuditOf(bookId))
  const [chosen, choose] = useState<string>()
  const month = chosen ?? audit?.months[0]
  const rebuild = useSave(() => rebuildBalances(bookId), {
    success: 'All account balances rebuilt from journal lines',
    failure: 'Rebuild failed',
    refresh: ['accounts', 'journal_entries'],
  })
  const trialBalance = useSave((_: ListFormat) => readTrialBalance(bookId), {
    success: 'Trial Balance exported',
    failure: 'Export failed',
    onSaved: (csv, format) => saveList({ name: `trial-balance-${sastDateString()}.csv`, csv }, format),
  })
  const detail = useSave(
    ({ of }: { of: string; format: ListFormat }) => readGlDetail(bookId, of === ALL ? audit!.months : [of]),
    {
      success: 'GL Detail exported',
      failure: 'Export failed',
      onSaved: (csv, { of, format }) => saveList({ name: `gl-detail-${of}.csv`, csv }, format),
    },
  )
  async function run() {
    const { data, error } = await refetch()
    if (error) notify.error(`Audit failed: ${error.message}`)
    else if (data) tell(data)
  }
  return (
    <div className="grid grid-cols-1 gap-4">
      <StatRow>
        <StatCard label="Accounts" value={count(audit?.accounts)} sub="Active or not" />
        <StatCard label="Journal Entries" value={count(audit?.entries)} sub="Since the book began" />
        <StatCard label="Journal Lines" value={count(audit?.lines)} sub="Of these entries" />
        <StatCard
          label="Ledger Health"
          value={
            audit ? (
              isHealthy(audit) ? (
                'Healthy'
              ) : (
                <span className="text-destructive">Issues Found</span>
              )
            ) : (
              '—'
            )
          }
          sub="Of all that is checked below"
        />
      </StatRow>
      <div className="flex flex-wrap items-center gap-2 print:hidden">
        <Button disabled={isFetching} onClick={run}>
          {isFetching ? 'Auditing...' : 'Run Ledger Audit'}
        </Button>
        <Button variant="outline" disabled={rebuild.isPending} onClick={() => rebuild.mutate()}>
          {rebuild.isPending ? 'Rebuilding...' : 'Rebuild Balances'}
        </Button>
        <ExportButtons disabled={trialBalance.isPending} onExport={trialBalance.mutate}>
          Export Trial Balance
        </ExportButtons>
        {month && (
          <div className="flex flex-wrap items-center gap-2">
            <ExportButtons
              disabled={detail.isPending}
              onExport={(format) => detail.mutate({ of: month, format })}
            >
              {detail.isPending ? 'Exporting...' : 'Export GL Detail'}
            </ExportButtons>
            <Select
              aria-label="Month of the GL detail"
              className="w-44"
              options={[
                { value: ALL, label: 'All months' },
                ...audit!.months.map((value) => ({ value, label: monthName(value) })),
              ]}
              value={month}
              onValueChange={choose}
            />
          </div>
        )}
      </div>
      {audit ? (
        <LedgerFindings audit={audit} bookId={bookId} />
      ) : error ? (
        <LoadError what="The audit" error={error} onRetry={refetch} />
      ) : (
        <Skeleton className="h-96" />
      )}
    </div>
  )
}
