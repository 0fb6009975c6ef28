import { Upload } from 'lucide-react'
import { useRef } from 'react'
import { useTableNews } from '@/core/useTableNews'
import { titled } from '@/shared/capitals'
import { count, dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { notify } from '@/ui/layers/toast'
import { PageHeader } from '@/ui/page/PageHeader'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { useSave } from '@/ui/record/useSave'
import { useAddress } from '@/ui/useAddress'
import { RefreshButton } from '../audits/RefreshButton'
import { ago } from '../support/ago'
import { placeColumns } from './columns'
import { type FleetTerminal, heardTerminals, NEWS_EVERY_MS, useFleetNews } from './fleet'
import { InvalidBundle, importBundle, type SyncRun, syncRunFile, syncRuns } from './syncRuns'

const TERMINAL_COLUMNS: DataColumn<FleetTerminal>[] = [
  ...placeColumns('Client'),
  {
    key: 'app_version',
    header: 'Version',
    width: 110,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ app_version }) => `v${app_version ?? '?'}`,
  },
  {
    key: 'sync_order',
    header: 'Status',
    width: 100,
    cell: ({ is_online, offline_since }) => (
      <State needs={offline_since ? 'now' : undefined}>{is_online ? 'online' : 'offline'}</State>
    ),
  },
  {
    key: 'queue_depth',
    header: 'Queue',
    hint: 'Operations that waited on the terminal when it last reported.',
    numeric: true,
    width: 100,
    cell: ({ queue_depth }) => count(queue_depth),
  },
  {
    key: 'last_sync_at',
    header: 'Last sync',
    width: 140,
    hideOnPhone: 'entirely',
    cell: ({ last_sync_at }) => (last_sync_at ? ago(last_sync_at) : '—'),
  },
  {
    key: 'last_seen',
    header: 'Last seen',
    width: 140,
    hideOnPhone: true,
    cell: ({ last_seen }) => ago(last_seen!),
  },
]

const NEEDS: Record<string, 'now'> = { failed: 'now', conflict: 'now' }

const RUN_COLUMNS: DataColumn<SyncRun>[] = [
  { key: 'started_at', header: 'Time', width: 170, cell: ({ started_at }) => dateTime(started_at) },
  {
    key: 'terminal_code',
    header: 'Terminal',
    width: 150,
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ terminal_code }) => terminal_code ?? '—',
  },
  {
    key: 'direction',
    header: 'Direction',
    width: 110,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  { key: 'entity', header: 'Entity', width: 150, searchable: true, sortable: false, hideOnPhone: true },
  {
    key: 'row_count',
    header: 'Rows',
    numeric: true,
    width: 90,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ row_count }) => count(row_count),
  },
  {
    key: 'status',
    header: 'Status',
    width: 120,
    searchable: true,
    sortable: false,
    cell: ({ status }) => <State needs={NEEDS[status ?? '']}>{titled(status)}</State>,
  },
  {
    key: 'error',
    header: 'Error',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ error }) => <span className="truncate">{error}</span>,
  },
]

const RUN_FILTERS: DataFilter<SyncRun>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: ['success', 'failed', 'conflict', 'queued', 'in_progress'].map((value) => ({
      value,
      label: titled(value),
    })),
  },
  { key: 'started_at', label: 'Date', kind: 'days' },
]

const PART = 'part'

export default function SyncMonitor() {
  const [params, change] = useAddress()
  useFleetNews()
  useTableNews('sync-log', [{ table: 'sync_events' }], ['sync_runs'], NEWS_EVERY_MS)
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      <PageHeader
        title="Sync Log"
        actions={
          <>
            <RefreshButton tables={['fleet_terminals', 'sync_runs']} />
            <ImportButton />
          </>
        }
      />
      <TabbedSections
        value={params.get(PART) ?? 'terminals'}
        onValueChange={(part) => change((now) => now.set(PART, part))}
        tabs={[
          {
            value: 'terminals',
            label: 'Terminals & Heartbeats',
            content: (
              <DataTable
                fill
                name="terminals"
                label="Terminals & Heartbeats"
                source={heardTerminals}
                columns={TERMINAL_COLUMNS}
                defaultSort={{ key: 'sync_order', direction: 'desc' }}
                searchPlaceholder="Search terminal, branch or client…"
                empty={{ title: 'No terminals reporting yet.' }}
              />
            ),
          },
          {
            value: 'events',
            label: 'Sync Events',
            content: (
              <DataTable
                fill
                name="events"
                label="Sync Events"
                source={syncRuns}
                columns={RUN_COLUMNS}
                filters={RUN_FILTERS}
                defaultSort={{ key: 'started_at', direction: 'desc' }}
                searchPlaceholder="Filter by entity, status, error, terminal…"
                empty={{ title: 'No sync events match.' }}
                file={syncRunFile}
              />
            ),
          },
        ]}
      />
    </div>
  )
}

function ImportButton() {
  const picker = useRef<HTMLInputElement>(null)
  const importing = useSave(importBundle, {
    success: (told) => told,
    failure: 'Bundle import failed',
    refresh: ['sync_runs'],
    onFailed(error) {
      if (error instanceof InvalidBundle) notify.error(error.message)
      return error instanceof InvalidBundle
    },
  })
  return (
    <>
      <Button
        size="sm"
        variant="outline"
        disabled={importing.isPending}
        onClick={() => picker.current?.click()}
      >
        <Upload /> Import sync file
      </Button>
      <input
        ref={picker}
        type="file"
        accept=".tqos-sync,.json"
        aria-label="Sync file"
        hidden
        onChange={({ target }) => {
          const file = target.files?.[0]
          if (file) importing.mutate(file)
          // The same file can be chosen again.
          target.value = ''
        }}
      />
    </>
  )
}
