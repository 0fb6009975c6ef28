import { useMemo } from 'react'
import { capitalised } from '@/shared/capitals'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { auditLogOf, type UserAuditEntry } from './directory'

const actionText = (action: string) => capitalised(action.replaceAll('_', ' '))

const ACTIONS = [
  'verify_email',
  'reset_password',
  'block_user',
  'unblock_user',
  'reassign_user',
  'hard_delete_user',
  'delete_orphan',
].map((value) => ({ value, label: actionText(value) }))

const LABELS: Record<string, string> = { reason: 'Reason', to: 'To', type: 'Kind' }

/** What an entry says beside its action. The id under which somebody goes on is for the server. */
const detailsText = ({ details }: UserAuditEntry) =>
  Object.entries(details ?? {})
    .flatMap(([key, value]) => (LABELS[key] ? `${LABELS[key]}: ${value}` : []))
    .join(', ') || '—'

const COLUMNS: DataColumn<UserAuditEntry>[] = [
  { key: 'created_at', header: 'Time', width: 180, cell: ({ created_at }) => dateTime(created_at) },
  { key: 'action', header: 'Action', width: 150, cell: ({ action }) => actionText(action) },
  {
    key: 'target',
    header: 'Target User',
    searchable: true,
    sortable: false,
    cell: ({ target, target_user_id }) => target ?? target_user_id.slice(0, 8),
  },
  {
    key: 'performer',
    header: 'Performed By',
    width: 190,
    sortable: false,
    hideOnPhone: true,
    cell: ({ performer }) => performer ?? '—',
  },
  {
    key: 'details',
    header: 'Details',
    sortable: false,
    hideOnPhone: true,
    cell: (entry) => (
      <span className="truncate" title={detailsText(entry)}>
        {detailsText(entry)}
      </span>
    ),
  },
]

const FILTERS: DataFilter<UserAuditEntry>[] = [
  { key: 'action', label: 'Action', kind: 'choice', options: ACTIONS },
  { key: 'created_at', label: 'Time', kind: 'days' },
]

interface AuditLogProps {
  /** Null shows everybody's. */
  userId: string | null
  onShowAll: () => void
}

export function AuditLog({ userId, onShowAll }: AuditLogProps) {
  const source = useMemo(() => auditLogOf(userId), [userId])
  return (
    <DataTable
      fill
      name="log"
      label="User Audit Log"
      named
      note={userId ? undefined : 'Full audit history of user management actions'}
      source={source}
      columns={COLUMNS}
      filters={FILTERS}
      defaultSort={{ key: 'created_at', direction: 'desc' }}
      searchPlaceholder="Search action, user, or reason..."
      toolbar={
        userId && (
          <span className="flex items-center gap-2 text-muted-foreground">
            Showing history for selected user
            <Button size="sm" variant="outline" onClick={onShowAll}>
              Show All
            </Button>
          </span>
        )
      }
      empty={{ title: 'No audit logs yet' }}
    />
  )
}
