/*
 * Lists the stock issues of a tenant, newest first, and opens one in a dialog when its row is
 * clicked. The same dialog holds the empty form for a new issue. Which record is open is kept by
 * the hook shared with the dialog, so the table merely asks for it to change. Drafts can also be
 * issued straight from their row.
 */
import { Plus } from 'lucide-react'
import { useMemo } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { day } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { IssueStock } from './IssueStock'
import { StockIssueForm } from './StockIssueForm'
import { readStockIssue, STOCK_ISSUE_REASONS, stockIssuesOf, typeLabel } from './stockIssues'

/**
 * Derived from the query, so a column can read a field only if the query selects it.
 */
type Issue = RowOf<ReturnType<typeof stockIssuesOf>>

const COLUMNS: DataColumn<Issue>[] = [
  { key: 'issue_number', header: 'Issue #', searchable: true, sortable: false },
  {
    key: 'issue_type',
    header: 'Type',
    sortable: false,
    hideOnPhone: true,
    // A type that is not among the known reasons is shown as it is stored.
    cell: ({ issue_type }) => typeLabel(issue_type),
  },
  {
    key: 'created_at',
    header: 'Date',
    width: 140,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{status}</State>,
  },
  {
    key: 'actions',
    header: 'Actions',
    width: 140,
    sortable: false,
    csv: false,
    // Rows past the draft stage leave this cell empty, since issuing expects a draft.
    cell: (issue) => issue.status === 'draft' && <IssueStock issue={issue} size="sm" variant="outline" />,
  },
]

/** Said before somebody has typed an issue that belongs nowhere. */
const NO_BRANCH = 'No branch selected. Open the branch whose stock is issued.'

export default function StockIssuesPage() {
  // The tenant alone narrows the list; the branch is needed just for creating, so the list works
  // without one and the button for a new issue reports an error instead of opening the form.
  const { tenantId = '', branchId } = usePortalContext().context
  // The source below is memoised on the tenant, which keeps it the same function between renders
  // and changes it when the tenant does.
  const { open, openNew } = useOpenRecord()
  return (
    <>
      <DataTable
        title="Stock Issues"
        source={useMemo(() => stockIssuesOf(tenantId), [tenantId])}
        columns={COLUMNS}
        filters={[
          { key: 'issue_type', label: 'Type', kind: 'choice', options: STOCK_ISSUE_REASONS },
          { key: 'created_at', label: 'Date', kind: 'days' },
        ]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
        empty={{ title: 'No stock issues recorded.' }}
        actions={
          <Button onClick={() => (branchId ? openNew() : notify.error(NO_BRANCH))}>
            <Plus />
            New Issue
          </Button>
        }
      />
      <RecordDialog
        name="stock issue"
        queryKey={['stock_issues', tenantId]}
        read={readStockIssue}
        className="sm:max-w-3xl"
      >
        {(issue) => <StockIssueForm issue={issue} />}
      </RecordDialog>
    </>
  )
}
