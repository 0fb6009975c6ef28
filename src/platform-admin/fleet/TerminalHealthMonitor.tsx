import { useQuery } from '@tanstack/react-query'
import { Activity } from 'lucide-react'
import { capitalised } from '@/shared/capitals'
import { count } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { ago } from '../support/ago'
import { placeColumns } from './columns'
import { FleetPage } from './FleetPage'
import { type FleetTerminal, fleetFigures, heardTerminals, narrowedTo, useFleetNews } from './fleet'

const GRADES = ['healthy', 'warning', 'critical'] as const
const NEEDS: Record<string, 'soon' | 'now'> = { warning: 'soon', critical: 'now' }

const COLUMNS: DataColumn<FleetTerminal>[] = [
  {
    key: 'health_order',
    header: 'Status',
    width: 110,
    scrollsAway: true,
    hideOnPhone: true,
    cell: ({ status, is_online, offline_since }) =>
      offline_since ? (
        <State needs="now">Offline</State>
      ) : (
        // What a terminal said before it was switched off needs nobody.
        <State needs={is_online ? NEEDS[status ?? ''] : undefined}>{capitalised(status ?? 'unknown')}</State>
      ),
  },
  ...placeColumns('Client'),
  {
    key: 'last_seen',
    header: 'Last Seen',
    width: 150,
    hideOnPhone: 'entirely',
    // By the clock alone, every closed shop would be red by morning.
    cell: ({ last_seen, offline_since }) => (
      <State needs={offline_since ? 'now' : undefined}>{ago(last_seen!)}</State>
    ),
  },
  {
    key: 'printer_status',
    header: 'Printer',
    width: 110,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ printer_status, is_online }) => (
      <State needs={is_online && printer_status === 'error' ? 'soon' : undefined}>{printer_status}</State>
    ),
  },
  {
    key: 'network_latency',
    header: 'Network',
    width: 110,
    numeric: true,
    hideOnPhone: 'entirely',
    cell: ({ network_latency }) => (network_latency ? `${count(network_latency)} ms` : '—'),
  },
]

const FILTERS: DataFilter<FleetTerminal>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: GRADES.map((value) => ({ value, label: capitalised(value) })),
  },
  {
    key: 'is_online',
    label: 'Reporting',
    kind: 'choice',
    options: [
      { value: 'true', label: 'Reports' },
      { value: 'false', label: 'Silent' },
    ],
  },
]

export default function TerminalHealthMonitor() {
  useFleetNews()
  const { data: figures, isError } = useQuery(fleetFigures)
  const gradeOf = (grade: string) =>
    figures && (figures.grades.find(({ status }) => status === grade) ?? { terminals: 0, silent: 0 })
  return (
    <FleetPage
      title="Terminal Health Monitor"
      about="Real-time health status of all POS terminals across branches"
      isWatched={figures?.is_watched}
    >
      <StatRow>
        {GRADES.map((grade) => (
          <CountCard
            key={grade}
            failed={isError}
            label={capitalised(grade)}
            count={gradeOf(grade)?.terminals}
            sub={figures && `${count(gradeOf(grade)?.silent)} of them silent now`}
            to={narrowedTo('terminal-monitor', 'status', [grade])}
          />
        ))}
      </StatRow>
      <DataTable
        fill
        label="Terminal health"
        source={heardTerminals}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'health_order', direction: 'desc' }}
        searchPlaceholder="Search terminal, branch or client…"
        empty={{
          icon: Activity,
          title: 'No terminal heartbeats received yet.',
          description: 'Terminals will appear here once they start reporting.',
        }}
      />
    </FleetPage>
  )
}
