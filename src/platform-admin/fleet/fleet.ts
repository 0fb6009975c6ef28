import { supportsEdgeRefund } from '@/core/appVersion'
import { backendClient } from '@/core/backendClient'
import { useTableNews } from '@/core/useTableNews'
import { tabPath } from '@/frame/tabs/officePage'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { useMinutes } from '../support/ago'

/** A terminal in service, with what it last said of itself. */
export interface FleetTerminal {
  id: string
  terminal_code: string
  branch_name: string
  customer_name: string
  platform: string
  /** Null for one that was never heard of, as all that it could have said. */
  last_seen: string | null
  status: string | null
  is_online: boolean
  offline_since: string | null
  offline_alert_level: string
  queue_depth: number
  last_sync_at: string | null
  app_version: string | null
  shell_version: string | null
  is_desktop: boolean | null
  refund_flow: string | null
  printer_status: string
  network_latency: number | null
  /** These put first who needs help. */
  version_order: string
  health_order: number
  sync_order: number
}

const fleet = () => backendClient.from('fleet_terminals').select()
const heardOf = () => fleet().not('last_seen', 'is', null)
const missed = () => fleet().neq('offline_alert_level', 'none')

export const terminals = fleet as unknown as RowSource<FleetTerminal>
export const heardTerminals = heardOf as unknown as RowSource<FleetTerminal>
export const offlineTerminals = missed as unknown as RowSource<FleetTerminal>

interface FleetFigures {
  /** Whether somebody has looked lately for terminals that are silent. */
  is_watched: boolean
  terminals: number
  heard: number
  online: number
  offline: Record<'warn' | 'alert' | 'critical', number>
  grades: { status: string | null; terminals: number; silent: number }[]
  versions: VersionCount[]
}
export type VersionCount = { app_version: string | null; terminals: number }

/** Under the list's name, so that they are read again with it. */
export const fleetFigures = {
  queryKey: ['fleet_terminals', 'figures'],
  async queryFn() {
    const { data } = await backendClient.rpc('fleet_figures').throwOnError()
    return data as unknown as FleetFigures
  },
  refetchInterval: 60_000,
}

/** Terminals by how new their version is: with those versions, as a list can be narrowed to them. */
export function countVersions(versions: readonly VersionCount[]) {
  const group = (belongs: (version: string) => boolean) => {
    const found = versions.filter(({ app_version }) => belongs(app_version ?? ''))
    return {
      terminals: found.reduce((sum, { terminals }) => sum + terminals, 0),
      versions: found.map(({ app_version }) => app_version ?? ''),
    }
  }
  return {
    upToDate: group((version) => version !== '' && supportsEdgeRefund(version)),
    below: group((version) => version !== '' && !supportsEdgeRefund(version)),
    unknown: group((version) => version === ''),
  }
}

/** A page of the fleet, its list narrowed to what a figure has counted. */
export const narrowedTo = (tab: string, filter: string, values: readonly string[]): string =>
  `${tabPath(tab)}&${new URLSearchParams(values.map((value) => [`filter.${filter}`, value]))}`

/** Two thousand terminals report more often than once a second. */
export const NEWS_EVERY_MS = 5_000

/** Keeps the lists and figures of terminals up to date, and the times in them. */
export function useFleetNews(): void {
  useMinutes()
  useTableNews('fleet-changes', [{ table: 'terminal_heartbeats' }], ['fleet_terminals'], NEWS_EVERY_MS)
}
