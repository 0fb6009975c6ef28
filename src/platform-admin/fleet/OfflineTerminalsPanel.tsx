import { useQuery } from '@tanstack/react-query'
import { formatDistanceToNowStrict } from 'date-fns'
import { Clock, Siren, TriangleAlert, Wifi } from 'lucide-react'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { placeColumns } from './columns'
import { FleetPage } from './FleetPage'
import { type FleetTerminal, fleetFigures, narrowedTo, offlineTerminals, useFleetNews } from './fleet'

const OFFLINE_ALERT_LEVELS = {
  warn: { label: '4h+ offline', needs: 'soon', icon: Clock },
  alert: { label: '24h+ offline', needs: 'soon', icon: TriangleAlert },
  critical: { label: '72h+ CRITICAL', needs: 'now', icon: Siren },
} as const
type Level = keyof typeof OFFLINE_ALERT_LEVELS
const LEVELS = Object.keys(OFFLINE_ALERT_LEVELS) as Level[]

const COLUMNS: DataColumn<FleetTerminal>[] = [
  ...placeColumns('Client'),
  {
    key: 'offline_since',
    header: 'Offline for',
    width: 150,
    // Rounded up, two and a half days would stand beside "24h+".
    cell: ({ offline_since }) =>
      offline_since ? formatDistanceToNowStrict(offline_since, { roundingMethod: 'floor' }) : '—',
  },
  {
    key: 'offline_alert_level',
    header: 'Level',
    width: 150,
    sortable: false,
    hideOnPhone: true,
    cell: ({ offline_alert_level }) => {
      const { label, needs } = OFFLINE_ALERT_LEVELS[offline_alert_level as Level]
      return <State needs={needs}>{label}</State>
    },
  },
]

const FILTERS: DataFilter<FleetTerminal>[] = [
  {
    key: 'offline_alert_level',
    label: 'Level',
    kind: 'choice',
    options: LEVELS.map((value) => ({ value, label: OFFLINE_ALERT_LEVELS[value].label })),
  },
]

export default function OfflineTerminalsPanel() {
  useFleetNews()
  const { data: figures, isError } = useQuery(fleetFigures)
  return (
    <FleetPage
      title="Offline Terminals"
      about="Terminals trading offline. Alerts escalate at 4h → 24h → 72h."
      isWatched={figures?.is_watched}
    >
      <StatRow>
        {LEVELS.map((level) => (
          <CountCard
            key={level}
            failed={isError}
            label={OFFLINE_ALERT_LEVELS[level].label}
            icon={OFFLINE_ALERT_LEVELS[level].icon}
            color={OFFLINE_ALERT_LEVELS[level].needs === 'now' ? 'destructive' : 'warning'}
            count={figures?.offline[level]}
            sub="Terminals"
            to={narrowedTo('offline-terminals', 'offline_alert_level', [level])}
          />
        ))}
        <CountCard
          failed={isError}
          label="Recently online"
          icon={Wifi}
          color="success"
          count={figures?.online}
          sub={
            figures?.online === 0
              ? 'No recent heartbeats yet.'
              : 'Reporting healthy heartbeats in the last few minutes.'
          }
        />
      </StatRow>
      <DataTable
        fill
        label="Offline Now"
        named="counted"
        source={offlineTerminals}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'offline_since', direction: 'asc' }}
        searchPlaceholder="Search terminal, branch or client…"
        empty={{ icon: Wifi, title: 'All terminals online ✓' }}
      />
    </FleetPage>
  )
}
