import { useMemo, useState } from 'react'
import { day } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { useSave } from '@/ui/record/useSave'
import { type Client, clientsWithin, WINDOWS, type Window } from './clients'
import { MailHistory } from './MailHistory'
import { sendWelcome } from './outreach'

const COLUMNS: DataColumn<Client>[] = [
  {
    key: 'contact_email',
    header: 'Email',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ contact_email }) => contact_email || '—',
  },
  {
    key: 'contact_phone',
    header: 'Phone',
    sortable: false,
    width: 150,
    hideOnPhone: 'entirely',
    cell: ({ contact_phone }) => contact_phone || '—',
  },
  {
    key: 'business_type',
    header: 'Type',
    searchable: true,
    sortable: false,
    width: 130,
    hideOnPhone: 'entirely',
    cell: ({ business_type }) => business_type || 'general',
  },
  {
    key: 'created_at',
    header: 'Signed up',
    width: 120,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
  {
    key: 'is_active',
    header: 'Status',
    sortable: false,
    width: 90,
    hideOnPhone: 'entirely',
    cell: ({ is_active }) => <State>{is_active ? 'active' : 'inactive'}</State>,
  },
]

function withName(live: ReadonlySet<string>): DataColumn<Client>[] {
  return [
    {
      key: 'name',
      header: 'Client',
      searchable: true,
      cell: ({ id, name }) => (
        <span className="flex min-w-0 items-center gap-2">
          {live.has(id) && (
            <span
              role="img"
              aria-label="Live now"
              title="Live now"
              className="size-2 shrink-0 rounded-full bg-success"
            />
          )}
          <span className="truncate">{name}</span>
        </span>
      ),
    },
    ...COLUMNS,
  ]
}

interface ClientListProps {
  window: Window
  /** Chooses another one, where the list is narrowed to new clients. */
  onWindow?: (days: number) => void
  /** Companies of which somebody is online. */
  live: ReadonlySet<string>
  /** Hears who is marked. */
  onMarked: (clients: readonly Client[], unmark: () => void) => void
}

export function ClientList({ window, onWindow, live, onMarked }: ClientListProps) {
  const source = useMemo(() => clientsWithin(window.days), [window])
  const columns = useMemo(() => withName(live), [live])
  const [opened, open] = useState<Client | null>(null)
  const welcoming = useSave(sendWelcome, {
    success: (_, { contact_email }) => `Email sent to ${contact_email}`,
    failure: 'Failed to send email',
    refresh: ['email_audit_log'],
  })
  return (
    <>
      <DataTable
        fill
        label="Clients"
        name="clients"
        marksOf="clients"
        source={source}
        columns={columns}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search by name, email, type..."
        toolbar={
          onWindow && (
            <div className="flex items-center gap-2">
              Window:
              <Select
                aria-label="Window"
                className="h-control-sm w-36"
                options={WINDOWS.map(({ days, label }) => ({ value: String(days), label }))}
                value={String(window.days)}
                onValueChange={(days) => onWindow(Number(days))}
              />
            </div>
          )
        }
        empty={{ title: onWindow ? 'No new clients in this window.' : 'No clients found.' }}
        onRowClick={open}
        rowMenu={(client) => [
          { label: 'View email history', onSelect: () => open(client) },
          Boolean(client.contact_email) && {
            label: 'Send welcome email',
            disabled: welcoming.isPending,
            onSelect: () => welcoming.mutate(client),
          },
        ]}
        markedActions={[]}
        onMarked={onMarked}
      />
      {opened && <MailHistory client={opened} onClose={() => open(null)} />}
    </>
  )
}
