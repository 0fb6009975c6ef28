import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { MIN_EDGE_REFUND_VERSION, supportsEdgeRefund } from '@/core/appVersion'
import { capitalised } from '@/shared/capitals'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { CountCard } from '@/ui/figures/CountCard'
import { StatRow } from '@/ui/figures/StatCard'
import { State } from '@/ui/figures/State'
import { ago } from '../support/ago'
import { placeColumns } from './columns'
import { FleetPage } from './FleetPage'
import { countVersions, type FleetTerminal, fleetFigures, narrowedTo, terminals, useFleetNews } from './fleet'

function RefundFlowBadge({ app_version, refund_flow }: FleetTerminal) {
  if (!app_version) return <State>No heartbeat</State>
  if (supportsEdgeRefund(app_version)) return <State>{refund_flow ? `Edge (${refund_flow})` : 'Edge'}</State>
  return <State needs="now">{`Legacy — update to ${MIN_EDGE_REFUND_VERSION}`}</State>
}

const COLUMNS: DataColumn<FleetTerminal>[] = [
  ...placeColumns('Tenant'),
  {
    key: 'platform',
    header: 'Platform',
    width: 76,
    hideOnPhone: 'entirely',
    cell: ({ platform }) => capitalised(platform ?? ''),
  },
  {
    key: 'version_order',
    header: 'Web app',
    width: 84,
    hideOnPhone: true,
    cell: ({ app_version }) => app_version ?? 'unknown',
  },
  {
    key: 'shell_version',
    header: 'Shell version',
    hint: 'The version of the desktop application.',
    width: 104,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ is_desktop, shell_version }) => (is_desktop ? (shell_version ?? '—') : 'n/a'),
  },
  {
    key: 'refund_flow',
    header: 'Refund flow',
    width: 204,
    sortable: false,
    cell: (terminal) => <RefundFlowBadge {...terminal} />,
  },
  {
    key: 'last_seen',
    header: 'Last heartbeat',
    width: 120,
    hideOnPhone: true,
    cell: ({ last_seen }) => (last_seen ? ago(last_seen) : 'Never'),
  },
]

export default function TerminalVersionsPanel() {
  useFleetNews()
  const { data: figures, isError } = useQuery(fleetFigures)
  const counted = useMemo(() => figures && countVersions(figures.versions), [figures])
  const filters = useMemo<DataFilter<FleetTerminal>[]>(
    () => [
      {
        key: 'app_version',
        label: 'Web app',
        kind: 'choice',
        options: (figures?.versions ?? []).map(({ app_version }) => ({
          value: app_version ?? '',
          label: app_version ?? 'No heartbeat',
        })),
      },
    ],
    [figures],
  )
  const figure = (label: string, group: keyof NonNullable<typeof counted>, note: string) => (
    <CountCard
      failed={isError}
      label={label}
      count={counted?.[group].terminals}
      sub={note}
      to={
        counted?.[group].versions.length
          ? narrowedTo('terminal-versions', 'app_version', counted[group].versions)
          : undefined
      }
    />
  )
  return (
    <FleetPage
      title="Terminal Versions"
      about="The web version updates itself from the hosted site with every release. The shell version changes only when the desktop application is installed anew (bridge shell 1.0.146 or newer)."
      isWatched={figures?.is_watched}
    >
      <StatRow>
        <CountCard failed={isError} label="Terminals" count={figures?.terminals} sub="In service" />
        {figure('Up to date', 'upToDate', `${MIN_EDGE_REFUND_VERSION} or newer`)}
        {figure('Below required', 'below', 'Refunds by the old way')}
        {figure('No heartbeat', 'unknown', 'No version known')}
      </StatRow>
      <DataTable
        fill
        label="Per-terminal status"
        named
        source={terminals}
        columns={COLUMNS}
        filters={filters}
        defaultSort={{ key: 'version_order', direction: 'asc' }}
        searchPlaceholder="Search terminal, branch or tenant…"
        empty={{ title: 'No active terminals found.' }}
      />
    </FleetPage>
  )
}
