import { useState } from 'react'
import { deleteRow } from '@/core/writes'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { useSave } from '@/ui/record/useSave'
import {
  type ActivityReport,
  activityReports,
  copyActivityReport,
  downloadActivityReport,
  terminalOf,
} from './activityReports'
import { ReportDialog } from './ReportDialog'

const storeOf = ({ customers, branches }: ActivityReport) =>
  [customers?.name, branches?.name].filter(Boolean).join(' · ')

const COLUMNS: DataColumn<ActivityReport>[] = [
  {
    key: 'terminal_name',
    header: 'Terminal',
    searchable: true,
    cell: (report) => terminalOf(report) ?? 'Unknown terminal',
  },
  {
    // Many shops have a first till.
    key: 'store',
    header: 'Store',
    sortable: false,
    hideOnPhone: true,
    value: storeOf,
    cell: (report) => (
      <span className="truncate" title={storeOf(report)}>
        {storeOf(report)}
      </span>
    ),
  },
  {
    key: 'created_at',
    header: 'Uploaded',
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'uploaded_by_name',
    header: 'By',
    searchable: true,
    hideOnPhone: true,
    cell: ({ uploaded_by_name }) => uploaded_by_name ?? 'unknown user',
  },
  { key: 'entry_count', header: 'Events', numeric: true, width: 90, hideOnPhone: 'entirely' },
  {
    key: 'error_count',
    header: 'Errors',
    numeric: true,
    width: 90,
    hideOnPhone: true,
    cell: ({ error_count }) => (error_count ? <State needs="now">{error_count}</State> : 0),
  },
  { key: 'note', header: 'Note', searchable: true, sortable: false, hideOnPhone: true },
]

/** What tills have uploaded after a line was gone, for whoever finds out what happened there. */
export default function TerminalActivityReports() {
  const [opened, open] = useState<ActivityReport | null>(null)
  const removing = useSave(({ id }: ActivityReport) => deleteRow('terminal_activity_reports', id), {
    success: 'Report deleted',
    refresh: ['terminal_activity_reports'],
    onSaved: () => open(null),
  })
  const copy = (report: ActivityReport) =>
    copyActivityReport(report).then(
      () => notify.success('Copied'),
      () => notify.error('Clipboard unavailable'),
    )
  const download = (report: ActivityReport) =>
    downloadActivityReport(report).catch((error) => notify.error(error))

  async function remove(report: ActivityReport) {
    const isAgreed = await confirm({
      title: 'Delete this activity report?',
      consequence: 'The till keeps its own log for a while. What it has forgotten since is gone.',
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removing.mutate(report)
  }
  return (
    <>
      <DataTable
        title="Terminal Activity Reports"
        source={activityReports}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={open}
        rowMenu={(report) => [
          { label: 'Copy', onSelect: () => void copy(report) },
          { label: 'Download', onSelect: () => void download(report) },
          { label: 'Delete', destructive: true, onSelect: () => void remove(report) },
        ]}
        searchPlaceholder="Search terminal, user or note…"
        empty={{
          title: 'No activity reports yet.',
          description: 'Cashiers can sync from POS → Activity Log → Sync to Branch Support.',
        }}
      />
      {opened && (
        <ReportDialog
          report={opened}
          onCopy={() => void copy(opened)}
          onDownload={() => void download(opened)}
          onClose={() => open(null)}
        />
      )}
    </>
  )
}
