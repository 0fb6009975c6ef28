import { useQuery } from '@tanstack/react-query'
import { Play } from 'lucide-react'
import { useNavigate } from 'react-router'
import { noteLaunch } from '@/backoffice/terminals/terminals'
import { TERMINAL_SIGN_IN } from '@/core/routes/routes'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { State } from '@/ui/State'
import { formatLastActivity, readTerminalsOfAll } from './activeTerminals'

type Terminal = Awaited<ReturnType<typeof readTerminalsOfAll>>[number]

const COLUMNS: DataColumn<Terminal>[] = [
  {
    key: 'terminal_code',
    header: 'Terminal',
    searchable: true,
    width: 160,
    cell: ({ terminal_code }) => <span className="font-mono">{terminal_code}</span>,
  },
  {
    key: 'customer',
    header: 'Customer',
    searchable: true,
    hideOnPhone: true,
    value: ({ branches }) => branches?.customers?.name,
  },
  {
    key: 'branch',
    header: 'Branch',
    searchable: true,
    hideOnPhone: true,
    value: ({ branches }) => branches?.name,
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    hideOnPhone: 'entirely',
    value: ({ is_active }) => (is_active ? 'Active' : 'Inactive'),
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

function Launch({ terminal }: { terminal: Terminal }) {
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
  const { data, error, refetch } = useQuery({
    queryKey: ['terminals', 'of-all-companies'],
    queryFn: readTerminalsOfAll,
  })
  return (
    <DataTable
      title="Active Terminals"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={COLUMNS}
      empty={{ title: 'No terminals registered yet.' }}
    />
  )
}
