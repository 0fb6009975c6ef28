import { useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useMemo, useState } from 'react'
import { PeriodDay } from '@/frame/output/PeriodDay'
import { day } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Progress } from '@/ui/figures/Progress'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { StatementOfAccountDialog } from './StatementOfAccountDialog'
import { STATEMENT_FIGURES } from './statementColumns'
import {
  mailStatement,
  runStatements,
  type Statement,
  type StatementResult,
  statementsOf,
} from './statements'
import { useClientCard } from './useClientCard'

const COLUMNS: DataColumn<Statement>[] = [
  { key: 'client', header: 'Customer', sortable: false, cell: ({ client }) => client?.name ?? '—' },
  ...STATEMENT_FIGURES,
]

export function StatementList({ tenantId }: { tenantId: string }) {
  const [asOf, setAsOf] = useState(() => sastDateString())
  const [opened, open] = useState<string | null>(null)
  const [progress, setProgress] = useState<{ done: readonly StatementResult[]; clients: number } | null>(null)
  const client = useQueryClient()
  const openCard = useClientCard()
  const mail = useSave(mailStatement, {
    success: 'Statement emailed',
    failure: 'Send failed',
    refresh: ['client_statements'],
  })
  const run = useSave(
    (byMail: boolean) => {
      setProgress(null)
      return runStatements({
        tenantId,
        asOf,
        byMail,
        onProgress: (done, clients) => setProgress({ done, clients }),
      })
    },
    {
      failure: 'Statement run failed',
      refresh: ['client_statements'],
      onSaved(results) {
        if (results.length === 0)
          notify('Nothing to do', { description: 'No client activity in this period.' })
        else {
          const succeeded = results.filter(({ ok }) => ok).length
          notify.success('Statement run complete', {
            description: `${succeeded} of ${results.length} succeeded.`,
          })
        }
      },
    },
  )

  async function mailAll() {
    const agreed = await confirm({
      title: 'Email every client their statement?',
      consequence: `Whoever has something to settle as at ${day(asOf)} gets one, unless they had it before.`,
      action: 'Run & email all',
    })
    if (agreed) run.mutate(true)
  }

  return (
    <>
      <div className="mb-4 flex flex-wrap items-center gap-2">
        <PeriodDay label="Statement as at" value={asOf} onChange={setAsOf} />
        <Button
          size="sm"
          variant="outline"
          onClick={() => void client.invalidateQueries({ queryKey: ['client_statements'] })}
        >
          <RefreshCw />
          Refresh
        </Button>
        <Button size="sm" variant="outline" disabled={run.isPending} onClick={() => run.mutate(false)}>
          Statement run
        </Button>
        <Button size="sm" disabled={run.isPending} onClick={mailAll}>
          Run & email all
        </Button>
      </div>
      {run.isPending && (
        <Progress
          label="Statement run"
          className="mb-4"
          value={progress?.done.length ?? null}
          max={progress?.clients}
        />
      )}
      {run.data && progress && <RunResults results={run.data} />}
      <DataTable
        label="Customer Statements"
        named
        note="Generate and email statements of account."
        name="statements"
        source={useMemo(() => statementsOf(tenantId), [tenantId])}
        columns={COLUMNS}
        defaultSort={{ key: 'statement_date', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        rowMenu={({ id, debtor_id, client: debtor }) => [
          { label: 'View & print', onSelect: () => open(id) },
          {
            label: debtor?.email ? `Email to ${debtor.email}` : 'No email on file',
            disabled: !debtor?.email || mail.isPending,
            onSelect: () => mail.mutate(id),
          },
          openCard && { label: 'Open client card', onSelect: () => openCard(debtor_id) },
        ]}
        empty={{
          title: 'No statements yet',
          description: 'A statement run writes one for every client who has something to settle.',
        }}
      />
      <StatementOfAccountDialog
        statementId={opened}
        onClose={() => open(null)}
        onEmail={(id) => mail.mutate(id)}
        isMailing={mail.isPending}
      />
    </>
  )
}

function RunResults({ results }: { results: readonly StatementResult[] }) {
  const failed = results.filter(({ ok }) => !ok).length
  return (
    <section aria-label="Last run" className="mb-4 border-y py-3">
      <p className="font-semibold">
        Last run: {results.length - failed} succeeded, {failed} failed
      </p>
      <ul className="mt-1 max-h-40 overflow-y-auto">
        {results.map(({ clientId, client, ok, detail }) => (
          <li key={clientId} className="flex justify-between gap-4">
            <span>{client}</span>
            <span className={ok ? 'text-muted-foreground' : 'text-destructive'}>{detail}</span>
          </li>
        ))}
      </ul>
    </section>
  )
}
