import { useMemo } from 'react'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { ago, useMinutes } from '../support/ago'
import { type DesktopTerminal, desktopTerminals } from './releases'

const COLUMNS: DataColumn<DesktopTerminal>[] = [
  { key: 'terminal_code', header: 'Terminal', searchable: true, width: 150 },
  { key: 'customer_name', header: 'Client', searchable: true, hideOnPhone: 'entirely' },
  { key: 'branch_name', header: 'Branch', searchable: true, hideOnPhone: true },
  {
    key: 'version_order',
    header: 'Version',
    width: 110,
    hideOnPhone: true,
    cell: ({ version }) => (version ? `v${version}` : '?'),
  },
  {
    key: 'is_online',
    header: 'Online',
    sortable: false,
    width: 100,
    hideOnPhone: 'entirely',
    // A closed shop has its tills switched off: that needs nobody.
    cell: ({ is_online }) => <State>{is_online ? 'online' : 'offline'}</State>,
  },
  {
    key: 'last_seen',
    header: 'Last seen',
    width: 150,
    hideOnPhone: true,
    cell: ({ last_seen }) => ago(last_seen),
  },
]

/** The oldest version first. */
export function InstalledVersions({ onForce }: { onForce: (terminal: DesktopTerminal) => void }) {
  useMinutes()
  const columns = useMemo(
    (): DataColumn<DesktopTerminal>[] => [
      ...COLUMNS,
      {
        key: 'action',
        header: 'Action',
        width: 160,
        sortable: false,
        csv: false,
        cell: (terminal) => (
          <Button
            size="sm"
            variant="outline"
            aria-label={`Force update of ${terminal.terminal_code}`}
            onClick={() => onForce(terminal)}
          >
            Force update
          </Button>
        ),
      },
    ],
    [onForce],
  )
  return (
    <DataTable
      label="Installed versions"
      name="versions"
      fill
      source={desktopTerminals}
      columns={columns}
      defaultSort={{ key: 'version_order', direction: 'asc' }}
      searchPlaceholder="Search terminal, client, branch…"
      empty={{ title: 'No terminals reporting.' }}
    />
  )
}
