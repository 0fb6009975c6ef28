import { useQuery } from '@tanstack/react-query'
import { Beaker } from 'lucide-react'
import { useState } from 'react'
import { useLocation } from 'react-router'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { PageHeader } from '@/ui/page/PageHeader'
import { useAddress } from '@/ui/useAddress'
import { DemoRunDetails } from './DemoRunDetails'
import { DemoRunState } from './DemoRunState'
import { DEMO_STATES, type DemoRun, demoRunFigures, demoRuns, seconds } from './demoRuns'
import { RefreshButton } from './RefreshButton'

const TABLE = 'attempts'

const COLUMNS: DataColumn<DemoRun>[] = [
  {
    key: 'created_at',
    header: 'When',
    width: 150,
    scrollsAway: true,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
  {
    key: 'company_text',
    header: 'Tenant',
    searchable: true,
    sortable: false,
    cell: ({ company }) => company ?? 'Deleted company',
  },
  {
    key: 'status',
    header: 'Status',
    width: 150,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <DemoRunState status={status} />,
  },
  {
    key: 'error_message',
    header: 'Error',
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  { key: 'mode', header: 'Mode', width: 90, sortable: false, hideOnPhone: 'entirely' },
  {
    key: 'phase',
    header: 'Phase',
    width: 130,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ phase }) => <span className="truncate font-mono text-xs">{phase ?? '—'}</span>,
  },
  {
    key: 'duration_ms',
    header: 'Duration',
    numeric: true,
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ duration_ms }) => seconds(duration_ms, 1),
  },
]

const FILTERS: DataFilter<DemoRun>[] = [
  { key: 'status', label: 'Status', kind: 'choice', options: DEMO_STATES },
  { key: 'created_at', label: 'When', kind: 'days' },
]

/** Every attempt to fill a company with demo data. Embedded, it stands under another page's heading. */
export default function DemoRunList({ embedded }: { embedded?: boolean }) {
  const [params] = useAddress()
  const { pathname } = useLocation()
  const { data: figures, isError } = useQuery(demoRunFigures)
  const [opened, open] = useState<DemoRun | null>(null)
  /** The list, narrowed to what a figure counts. */
  const listed = (...states: string[]) => {
    const kept = [...params].filter(([name]) => !name.startsWith(`${TABLE}.`))
    const narrowed = states.map((state) => [`${TABLE}.filter.status`, state])
    return `${pathname}?${new URLSearchParams([...kept, ...narrowed] as string[][])}`
  }
  const figure = { failed: isError, sub: 'All time' }
  return (
    <div className="flex min-h-0 grow flex-col gap-4">
      {!embedded && (
        <PageHeader
          title="Demo Seeding Audit Log"
          subtitle="Every demo creation attempt across all tenants"
        />
      )}
      <StatRow>
        <CountCard {...figure} label="Total attempts" count={figures?.attempts} to={listed()} />
        <CountCard
          {...figure}
          label="Successful"
          count={figures?.successful}
          to={listed('success', 'success_with_warnings')}
        />
        <CountCard {...figure} label="Failed" count={figures?.failed} to={listed('failed')} />
        <CountCard
          {...figure}
          label="Skipped (locked)"
          count={figures?.skipped}
          to={listed('skipped_locked')}
        />
      </StatRow>
      <DataTable
        fill
        name={TABLE}
        label="Recent attempts"
        named
        noMatch="No attempts match these filters."
        source={demoRuns}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search tenant, error, or phase…"
        toolbar={<RefreshButton tables={['demo_runs']} />}
        onRowClick={open}
        empty={{ icon: Beaker, title: 'No demo was created yet.' }}
      />
      {opened && <DemoRunDetails run={opened} onClose={() => open(null)} />}
    </div>
  )
}
