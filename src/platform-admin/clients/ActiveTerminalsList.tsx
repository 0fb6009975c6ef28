import { Play } from 'lucide-react'
import { useNavigate } from 'react-router'
import { noteLaunch } from '@/backoffice/terminals/terminals'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { formatLastActivity, type PlacedTerminal, terminalsOfAll } from './activeTerminals'

const COLUMNS: DataColumn<PlacedTerminal>[] = [
  {
    key: 'terminal_code',
    header: 'Terminal',
    searchable: true,
    width: 160,
    cell: ({ terminal_code }) => <span className="font-mono">{terminal_code}</span>,
  },
  {
    key: 'customer_name',
    header: 'Customer',
    searchable: true,
    hideOnPhone: true,
  },
  {
    key: 'branch_name',
    header: 'Branch',
    searchable: true,
    hideOnPhone: true,
  },
  {
    key: 'is_active',
    header: 'Status',
    width: 100,
    hideOnPhone: 'entirely',
    cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Inactive'}</State>,
  },
  {
    key: 'last_activity',
    header: 'Last Activity',
    width: 130,
    hideOnPhone: true,
    cell: ({ last_activity }) => formatLastActivity(last_activity),
  },
  {
    key: 'actions',
    header: 'Actions',
    width: 140,
    sortable: false,
    csv: false,
    cell: (terminal) => <Launch terminal={terminal} />,
  },
]

function Launch({ terminal }: { terminal: PlacedTerminal }) {
  const navigate = useNavigate()
  const { id, terminal_code: terminalCode, branch_id: branchId, kind } = terminal

  /** An operator runs it in their own name, so that the shop's log tells them apart. What customers use has its own alone. */
  async function launch() {
    await noteLaunch(id)
    navigate(`${TERMINAL_SIGN_IN}?force=1`, { state: kind === 'kiosk' ? null : { terminalCode, branchId } })
  }

  return (
    <Button
      size="sm"
      variant="outline"
      aria-label={`Launch ${terminal.terminal_code}`}
      disabled={!terminal.is_active}
      onClick={launch}
    >
      <Play /> Launch
    </Button>
  )
}

/** The tills of all companies, for the platform's operator. */
export default function ActiveTerminalsList() {
  return (
    <DataTable
      title="Active Terminals"
      source={terminalsOfAll}
      // In use, and heard of last.
      defaultSort={{ key: 'use_order', direction: 'desc' }}
      columns={COLUMNS}
      empty={{ title: 'No terminals registered yet.' }}
    />
  )
}
