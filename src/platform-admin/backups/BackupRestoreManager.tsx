import { useQuery } from '@tanstack/react-query'
import { Lock, Shield } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { isAdministratorRole } from '@/frame/permissions/rightsWatch'
import { NoticeCard } from '@/frame/tabs/NoticeCard'
import { capitalised } from '@/shared/capitals'
import { count, dateTime } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { PageHeader } from '@/ui/page/PageHeader'
import { RecordFacts } from '@/ui/page/RecordFacts'
import { useSave } from '@/ui/record/useSave'
import { RefreshButton } from '../audits/RefreshButton'
import {
  deleteBackups,
  downloadBackup,
  type RestorePoint,
  restorePoints,
  type ScopeCounts,
  scopeCounts,
  sizeText,
} from './backups'
import { CreateBackups } from './CreateBackups'
import { RestoreDialog } from './RestoreDialog'
import { SCOPES } from './scopes'

const NEEDS: Record<string, 'soon' | 'now' | undefined> = {
  completed: undefined,
  restored: undefined,
  partial: 'soon',
}
const stateOf = ({ status }: RestorePoint) => (
  <State needs={status && status in NEEDS ? NEEDS[status] : 'now'}>{capitalised(status ?? 'unknown')}</State>
)
const scopeOf = ({ backup_scope }: RestorePoint) => SCOPES[backup_scope ?? ''] ?? backup_scope

/** All of a company's tills may have one name. */
const placeOf = ({ place, company }: RestorePoint) =>
  company && company !== place ? `${place}, ${company}` : place

const COLUMNS: DataColumn<RestorePoint>[] = [
  {
    key: 'place',
    header: 'Restore Point',
    searchable: ['place', 'company'],
    sortable: false,
    cell: placeOf,
  },
  { key: 'backup_name', header: 'Label', searchable: true, sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'backup_scope',
    header: 'Scope',
    sortable: false,
    width: 98,
    hideOnPhone: 'entirely',
    cell: (point) => <State>{scopeOf(point)}</State>,
  },
  {
    key: 'table_count',
    header: 'Tables',
    numeric: true,
    sortable: false,
    width: 60,
    hideOnPhone: 'entirely',
    cell: ({ table_count }) => count(table_count),
  },
  {
    key: 'records',
    header: 'Records',
    numeric: true,
    sortable: false,
    width: 78,
    hideOnPhone: 'entirely',
    cell: ({ records }) => count(records),
  },
  {
    key: 'size_bytes',
    header: 'Size',
    numeric: true,
    sortable: false,
    width: 90,
    hideOnPhone: 'entirely',
    cell: ({ size_bytes }) => sizeText(size_bytes),
  },
  { key: 'status', header: 'Status', sortable: false, width: 106, cell: stateOf },
  {
    key: 'created_at',
    header: 'Date',
    width: 142,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

/** How many there are of each scope stands on its button. */
const scopeFilter = (counts: ScopeCounts | undefined): DataFilter<RestorePoint> => {
  const named = (label: string, scope: string) => (counts ? `${label} (${count(counts[scope] ?? 0)})` : label)
  return {
    key: 'backup_scope',
    label: 'Scope',
    kind: 'choice',
    asButtons: named('All', 'all'),
    options: Object.entries(SCOPES).map(([value, label]) => ({ value, label: named(label, value) })),
  }
}

export default function BackupRestoreManager() {
  const { userRole } = useAuth()
  if (!isAdministratorRole(userRole)) {
    return (
      <NoticeCard icon={Lock} title="Restricted" text="Backups are made and restored by administrators." />
    )
  }
  return <Backups />
}

function Backups() {
  const counts = useQuery(scopeCounts).data
  const [restore, setRestore] = useState<{ point: RestorePoint; restores: boolean } | null>(null)
  const [opened, open] = useState<RestorePoint | null>(null)
  const downloading = useSave(downloadBackup, { failure: 'Download failed' })
  const deleting = useSave(deleteBackups, {
    success: (gone) => (gone === 1 ? 'Backup deleted' : `${count(gone)} backups deleted`),
    failure: 'Failed to delete',
    refresh: ['system_backups'],
  })
  async function askToDelete(points: readonly RestorePoint[]) {
    const isOne = points.length === 1
    const agreed = await confirm({
      title: isOne ? 'Delete Backup?' : `Delete ${count(points.length)} backups?`,
      consequence: `${isOne ? 'This backup' : 'These backups'} will be permanently deleted.`,
      action: 'Delete',
      destructive: true,
    })
    return agreed && deleting.attempt(points)
  }
  return (
    <div className="grid min-w-0 gap-4">
      <PageHeader title="System Backup & Restore" actions={<RefreshButton tables={['system_backups']} />} />
      <CreateBackups />
      <DataTable
        label="Restore Point Selection"
        named
        source={restorePoints}
        columns={COLUMNS}
        filters={[scopeFilter(counts)]}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search place or label..."
        empty={{
          icon: Shield,
          title: 'No backups yet',
          description: 'Click "Backup Everything" to create your first full backup.',
        }}
        onRowClick={open}
        rowButtons={['Restore']}
        rowMenu={(point) => [
          Boolean(point.storage_path) && {
            label: 'Download',
            onSelect: () => downloading.mutate(point),
          },
          Boolean(point.storage_path) && {
            label: 'Dry Run',
            onSelect: () => setRestore({ point, restores: false }),
          },
          Boolean(point.storage_path) && {
            label: 'Restore',
            inRow: true,
            onSelect: () => setRestore({ point, restores: true }),
          },
          { label: 'Delete', destructive: true, onSelect: () => askToDelete([point]) },
        ]}
        markedActions={[{ label: 'Delete', destructive: true, onSelect: askToDelete }]}
      />
      {restore && <RestoreDialog {...restore} onClose={() => setRestore(null)} />}
      {opened && (
        <RecordFacts
          title={placeOf(opened)}
          text={opened.notes?.replace(/^FAILED — /, '') ?? null}
          onClose={() => open(null)}
          facts={[
            { label: 'Label', value: opened.backup_name },
            { label: 'Scope', value: scopeOf(opened) },
            { label: 'Status', value: stateOf(opened) },
            { label: 'Date', value: dateTime(opened.created_at) },
            { label: 'Tables', value: count(opened.table_count) },
            { label: 'Records', value: count(opened.records) },
            { label: 'Size', value: sizeText(opened.size_bytes) },
            {
              label: 'Stored as',
              value: opened.storage_path ? sizeText(opened.compressed_bytes) : 'No file',
            },
          ]}
        />
      )}
    </div>
  )
}
