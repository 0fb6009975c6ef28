/*
 * Shows a client's statements of account above the running list of his transactions, or a notice
 * if his balance is withheld. The two sections read separately and share no state. Generating,
 * mailing and the refresh button concern the queries under 'client_statements', while the activity
 * is kept under another key and isn't read again by them. A statement opens in a dialog by its id,
 * from a click on the row or from its menu.
 */
import { useIsFetching, useQuery, useQueryClient } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import { useMemo, useState } from 'react'
import { StatementOfAccountDialog } from '@/finance/debtors/StatementOfAccountDialog'
import { STATEMENT_FIGURES } from '@/finance/debtors/statementColumns'
import { generateStatement, mailStatement, type Statement, statementsOf } from '@/finance/debtors/statements'
import { capitalised } from '@/shared/capitals'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { EmptyState } from '@/ui/page/EmptyState'
import { Section } from '@/ui/page/Section'
import { useSave } from '@/ui/record/useSave'
import type { ClientPanelProps } from '../cards/clientCards'
import { type ActivityEntry, activityOf } from './clientActivity'

/** What a client has bought and paid, and the statements that he got of it. */
export function ClientStatementsPanel({ clientId, tenantId, client }: ClientPanelProps) {
  // Null means withheld, whereas 0 is a known balance and shows both sections. Returning here also
  // keeps the sections from mounting, so their queries aren't started for somebody who may not see
  // the figures.
  if (client.balance === null) {
    return (
      <EmptyState
        title="What clients owe is not shown to you"
        description="It is for people with the right “Manage Finance” at every store of the company."
      />
    )
  }
  return (
    <div className="grid grid-cols-1 gap-4">
      <Statements clientId={clientId} tenantId={tenantId} email={client.email} />
      <Activity clientId={clientId} />
    </div>
  )
}

/** No client's name leads them here, so their day does. */
const STATEMENTS = STATEMENT_FIGURES.map((column) =>
  column.key === 'statement_date' ? { ...column, hideOnPhone: false } : column,
)

interface StatementsProps {
  clientId: string
  tenantId: string
  email: string | null
}

function Statements({ clientId, tenantId, email }: StatementsProps) {
  const [opened, open] = useState<string | null>(null)
  const queries = useQueryClient()
  // The table does its own reading from `source`, so the button learns of it by counting the
  // running fetches whose key begins with 'client_statements'.
  const isReading = useIsFetching({ queryKey: ['client_statements'] }) > 0
  // The day is taken at the click and not when the panel opens, so a page left open overnight
  // passes the new day.
  const generation = useSave(() => generateStatement(tenantId, clientId, sastDateString()), {
    success: 'Statement generated',
    refresh: ['client_statements'],
  })
  // The row menu and the dialog share this one mutation, so a mail under way from either holds up
  // both.
  const mail = useSave(mailStatement, {
    success: 'Statement emailed',
    failure: 'Send failed',
    refresh: ['client_statements'],
  })
  // The source is memoised because a function written inline would be a new one on each render;
  // this one changes only with the company or the client. It narrows the company's statements to
  // the client's own. The hook may stand inside the markup because no condition or early return
  // comes before it.
  return (
    <Section
      title="Statements"
      note="Snapshot statements of account. Click a row to view or print."
      action={
        <div className="flex gap-2">
          <Button
            size="sm"
            variant="outline"
            disabled={isReading}
            onClick={() => queries.invalidateQueries({ queryKey: ['client_statements'] })}
          >
            <RefreshCw />
            Refresh
          </Button>
          <Button
            size="sm"
            variant="outline"
            disabled={generation.isPending}
            onClick={() => generation.mutate()}
          >
            Generate now
          </Button>
        </div>
      }
    >
      <DataTable
        label="Statements"
        name="statements"
        source={useMemo(() => () => statementsOf(tenantId)().eq('debtor_id', clientId), [tenantId, clientId])}
        columns={STATEMENTS}
        defaultSort={{ key: 'statement_date', direction: 'desc' }}
        onRowClick={({ id }: Statement) => open(id)}
        rowMenu={({ id }: Statement) => [
          { label: 'View & print', onSelect: () => open(id) },
          {
            label: email ? `Email to ${email}` : 'No email on file',
            disabled: !email || mail.isPending,
            // Only the statement's id is handed over. The address in the label tells the user
            // where it should go and isn't passed along.
            onSelect: () => mail.mutate(id),
          },
        ]}
        empty={{ title: 'No statements yet.' }}
      />
      <StatementOfAccountDialog
        statementId={opened}
        onClose={() => open(null)}
        onEmail={(id) => mail.mutate(id)}
        isMailing={mail.isPending}
      />
    </Section>
  )
}

/**
 * No column can be sorted: each balance is what was owed after its own entry, so the figures make
 * sense only in the order in which they come.
 */
const COLUMNS: DataColumn<ActivityEntry>[] = [
  { key: 'day', header: 'Date', width: 120, sortable: false, cell: (entry) => day(entry.day) },
  {
    key: 'type',
    header: 'Type',
    width: 120,
    sortable: false,
    hideOnPhone: true,
    cell: ({ type }) => <State>{capitalised(type)}</State>,
  },
  {
    key: 'reference',
    header: 'Reference',
    sortable: false,
    hideOnPhone: true,
    // Covers an empty reference as well as null, so the cell isn't left blank.
    cell: ({ reference, type }) => reference || capitalised(type),
  },
  {
    key: 'debit',
    header: 'Debit',
    width: 120,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    // One signed amount feeds two columns. An amount of 250 shows as 250 under Debit and leaves
    // Credit blank; -100 leaves Debit blank and shows as 100 under Credit, its sign turned round.
    // Zero shows in neither.
    cell: ({ amount }) => amount > 0 && money(amount),
  },
  {
    key: 'credit',
    header: 'Credit',
    width: 120,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ amount }) => amount < 0 && money(-amount),
  },
  {
    key: 'balance',
    header: 'Balance',
    width: 130,
    numeric: true,
    sortable: false,
    cell: ({ balance }) => money(balance),
  },
]

function Activity({ clientId }: { clientId: string }) {
  // The latest entry comes first, so its balance is what is outstanding now: with balances of 150,
  // 250 and 0 from the top, that is 150. A client without entries owes 0, but until the data is
  // there no figure is shown, as a zero would look like an answer.
  const { data, error, refetch } = useQuery(activityOf(clientId))
  return (
    <Section
      title="Activity"
      note="Full transaction history — invoices, credit notes and payments in chronological order."
      action={
        data && (
          <p>
            <span className="text-muted-foreground">Outstanding </span>
            <span className="font-semibold tabular-nums">{money(data[0]?.balance ?? 0)}</span>
          </p>
        )
      }
    >
      <DataTable
        label="Activity"
        name="activity"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        empty={{ title: 'No transactions yet.' }}
      />
    </Section>
  )
}
