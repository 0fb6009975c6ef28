import { useQueryClient } from '@tanstack/react-query'
import { Copy, KeyRound } from 'lucide-react'
import { useState } from 'react'
import { getPublicOrigin } from '@/auth/publicOrigin'
import { backendClient } from '@/core/backendClient'
import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import { Button } from '@/ui/Button'
import type { RowSource } from '@/ui/dataTable/backendRows'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'

interface VaultTerminal {
  id: string
  terminal_code: string
  username: string | null
  is_active: boolean
  branch_id: string
  branch_code: string | null
  branch_name: string
  customer_name: string
}

const terminals = (() =>
  backendClient
    .from('terminal_places')
    .select(
      'id, terminal_code, username, is_active, branch_id, branch_code, branch_name, customer_name',
    )) as unknown as RowSource<VaultTerminal>

const HIDDEN = 'Hidden — use Reset to issue a new one'
const SHOWN_MS = 12_000

const agreesToReset = ({ customer_name, branch_name, terminal_code }: VaultTerminal) =>
  confirm({
    title: `Reset the password of ${terminal_code}?`,
    consequence: `${customer_name}, ${branch_name}. Devices that are signed in go on selling. At its next sign-in the terminal stays shut until somebody there types the new password: make sure that they get it.`,
    action: 'Reset password',
    destructive: true,
  })

/** Sign-ins of all terminals. A password is known to this page alone, and only until it is left. */
export default function CredentialVault({ embedded }: { embedded?: boolean }) {
  const name = 'Credential Vault'
  const client = useQueryClient()
  const [issued, setIssued] = useState<Readonly<Record<string, string>>>({})
  const [isResetting, setResetting] = useState(false)

  async function reset(terminal: VaultTerminal) {
    if (!(await agreesToReset(terminal))) return
    setResetting(true)
    try {
      // Not through the page's cache of changes, which would keep the password.
      const reply = await callServerFunction(
        'reset-terminal-password',
        { terminalId: terminal.id },
        { fallback: 'Failed to reset password', mustConfirm: true },
      )
      setIssued((known) => ({ ...known, [terminal.id]: reply.terminal.password }))
      notify.success('Password reset — shown once, copy it now.', { duration: SHOWN_MS })
      void client.invalidateQueries({ queryKey: ['terminal_places'] })
    } catch (error) {
      const mayBeReset = error instanceof ServerFunctionError && error.kind === 'connection'
      if (mayBeReset) {
        notify.error('No answer. The password may have changed: reset it again.')
      } else notify.error(error)
    }
    setResetting(false)
  }

  async function copy({ id, terminal_code, username }: VaultTerminal) {
    const lines = [
      `Terminal: ${terminal_code}`,
      `Username: ${username ?? '—'}`,
      `Password: ${issued[id] ?? HIDDEN}`,
      `Login: ${getPublicOrigin()}/terminal-login`,
    ]
    try {
      await navigator.clipboard.writeText(lines.join('\n'))
      notify.success('Credentials copied')
    } catch (error) {
      notify.error(error)
    }
  }

  const columns: DataColumn<VaultTerminal>[] = [
    { key: 'customer_name', header: 'Client', searchable: true },
    {
      key: 'branch_name',
      header: 'Store',
      searchable: true,
      // What its terminals are called says it, and the new password needs the room.
      hideOnPhone: 'entirely',
    },
    { key: 'branch_code', header: 'Store code', searchable: true, hideOnPhone: 'entirely', width: 92 },
    {
      key: 'terminal_code',
      header: 'Terminal',
      searchable: true,
      hideOnPhone: true,
      width: 112,
      cell: ({ terminal_code }) => <span className="font-mono">{terminal_code}</span>,
    },
    {
      key: 'username',
      header: 'Username',
      searchable: true,
      hideOnPhone: true,
      width: 104,
      cell: ({ username }) => <span className="font-mono">{username ?? '—'}</span>,
    },
    {
      key: 'password',
      header: 'Password',
      width: 204,
      hideOnPhone: true,
      sortable: false,
      csv: false,
      cell: ({ id }) =>
        issued[id] ? (
          <span className="select-all font-mono">{issued[id]}</span>
        ) : (
          <span className="text-muted-foreground">{HIDDEN}</span>
        ),
    },
    {
      key: 'is_active',
      header: 'Status',
      width: 90,
      hideOnPhone: 'entirely',
      cell: ({ is_active }) => <State>{is_active ? 'Active' : 'Inactive'}</State>,
    },
    {
      key: 'actions',
      header: 'Actions',
      width: 100,
      sortable: false,
      csv: false,
      cell: (terminal) => (
        <span className="flex gap-1">
          <Button
            variant="ghost"
            size="icon"
            aria-label={`Copy credentials of ${terminal.terminal_code}`}
            onClick={() => void copy(terminal)}
          >
            <Copy aria-hidden />
          </Button>
          <Button
            variant="ghost"
            size="icon"
            aria-label={`Reset password of ${terminal.terminal_code}`}
            disabled={isResetting}
            onClick={() => void reset(terminal)}
          >
            <KeyRound aria-hidden />
          </Button>
        </span>
      ),
    },
  ]
  return (
    <DataTable
      {...(embedded ? {} : { title: name })}
      label="Terminal Credentials"
      named="counted"
      noMatch="No terminals match your search"
      source={terminals}
      columns={columns}
      defaultSort={{ key: 'terminal_code', direction: 'asc' }}
      searchPlaceholder="Search terminal, store, client..."
      empty={{ title: 'No terminals found' }}
      file={false}
    />
  )
}
