import { CircleCheck } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { count } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import { ErrorDetails } from './ErrorDetails'
import { ErrorSeverity } from './ErrorSeverity'
import { deleteErrors, type ErrorRow, errorsOf, resolveError } from './errorLog'
import { metAt } from './metAt'

const DEMO_COLUMN: DataColumn<ErrorRow> = {
  key: 'tenant_name',
  header: 'Tenant / Phase',
  width: 150,
  sortable: false,
  hideOnPhone: true,
  cell: ({ tenant_name, business_type, failed_phase }) =>
    [tenant_name, business_type, failed_phase && `Phase: ${failed_phase}`].filter(Boolean).join(' · '),
}

const columnsWith = (...own: DataColumn<ErrorRow>[]): DataColumn<ErrorRow>[] => [
  {
    key: 'error_message',
    header: 'Message',
    searchable: true,
    sortable: false,
    cell: ({ error_message }) => <span className="truncate">{error_message}</span>,
  },
  ...own,
  {
    key: 'error_type',
    header: 'Type',
    width: 120,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'severity',
    header: 'Severity',
    width: 96,
    sortable: false,
    hideOnPhone: true,
    cell: (error) => <ErrorSeverity {...error} />,
  },
  {
    key: 'occurrences',
    header: 'Times',
    hint: 'How often it was reported that day. One row stands for all reports of the same cause.',
    numeric: true,
    width: 66,
    sortable: false,
    hideOnPhone: true,
    cell: ({ occurrences }) => count(occurrences),
  },
  {
    key: 'user_email',
    header: 'User',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ user_email }) => user_email ?? 'System',
  },
  {
    key: 'is_resolved',
    header: 'Status',
    width: 108,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ is_resolved }) => <State>{is_resolved ? 'Resolved' : 'Unresolved'}</State>,
  },
  {
    key: 'timestamp',
    header: 'Last Seen',
    width: 140,
    hideOnPhone: true,
    // The year takes room from the message, and the newest stand on top.
    cell: ({ timestamp }) => metAt(timestamp).replace(/ \d{4}/, ''),
  },
]

const EVERY = columnsWith()
/** Whose demonstration it was takes the room of how often. */
const OF_DEMO = columnsWith(DEMO_COLUMN).filter(({ key }) => key !== 'occurrences')

/** What "Delete All" asks about. */
const WHAT: Record<keyof typeof errorsOf, string> = {
  all: 'all visible error logs',
  demo: 'all demo seeding errors',
  user: 'all visible user-triggered errors',
  system: 'all visible system errors',
}

const FILTERS: DataFilter<ErrorRow>[] = [
  {
    key: 'severity',
    label: 'Severity',
    kind: 'choice',
    options: [
      { value: 'low', label: 'Low' },
      { value: 'medium', label: 'Medium' },
      { value: 'high', label: 'High' },
      { value: 'critical', label: 'Critical' },
    ],
  },
  {
    key: 'is_resolved',
    label: 'Status',
    kind: 'choice',
    options: [
      { value: 'false', label: 'Unresolved' },
      { value: 'true', label: 'Resolved' },
    ],
  },
]

/** Names the open list and what it is narrowed to in the address. */
export const TABLE = 'errors'

interface ErrorListProps {
  list: keyof typeof errorsOf
  label: string
  toolbar: ReactNode
}

export function ErrorList({ list, label, toolbar }: ErrorListProps) {
  const [opened, open] = useState<string | null>(null)
  const resolving = useSave(resolveError, {
    success: 'Error marked as resolved',
    failure: 'Failed to update',
    refresh: ['error_logs'],
  })
  const deleting = useSave(deleteErrors, {
    success: (gone) => `${count(gone)} error log${gone === 1 ? '' : 's'} deleted`,
    failure: 'Failed to delete',
    refresh: ['error_logs'],
  })
  async function askToDelete(rows: readonly ErrorRow[]) {
    const agreed = await confirm({
      title: rows.length === 1 ? 'Delete this error log entry?' : `Delete ${count(rows.length)} error logs?`,
      consequence: 'This cannot be undone.',
      action: 'Delete',
      destructive: true,
    })
    return agreed && deleting.attempt(rows.map(({ id }) => id))
  }
  async function askToDeleteAll(rows: readonly ErrorRow[]) {
    if (rows.length === 0) return void notify.info('Nothing to delete in this tab.')
    const agreed = await confirm({
      title: `Delete ${WHAT[list]}?`,
      consequence: `${count(rows.length)} found. This cannot be undone.`,
      action: 'Delete All',
      destructive: true,
    })
    if (agreed) deleting.mutate(rows.map(({ id }) => id))
  }
  return (
    <>
      <DataTable
        // Each list has marks of its own, and all share what they are narrowed to.
        key={list}
        name={TABLE}
        label={label}
        source={errorsOf[list]}
        columns={list === 'demo' ? OF_DEMO : EVERY}
        filters={FILTERS}
        defaultSort={{ key: 'timestamp', direction: 'desc' }}
        searchPlaceholder="Search errors…"
        toolbar={toolbar}
        foundActions={[{ label: 'Delete All', disabled: deleting.isPending, onSelect: askToDeleteAll }]}
        empty={{ icon: CircleCheck, title: 'No records found.' }}
        onRowClick={({ id }) => open(id)}
        rowButtons={['View']}
        rowMenu={(error) => [
          { label: 'View', inRow: true, onSelect: () => open(error.id) },
          !error.is_resolved && { label: 'Mark as Resolved', onSelect: () => resolving.mutate(error.id) },
          { label: 'Delete', destructive: true, onSelect: () => askToDelete([error]) },
        ]}
        markedActions={[{ label: 'Delete', destructive: true, onSelect: askToDelete }]}
      />
      {opened && (
        <ErrorDetails
          id={opened}
          onClose={() => open(null)}
          onResolve={resolving.attempt}
          isResolving={resolving.isPending}
        />
      )}
    </>
  )
}
