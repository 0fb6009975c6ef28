import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { count, day } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { SegmentedToggle } from '@/ui/SegmentedToggle'
import { useAddress } from '@/ui/useAddress'
import { type Client, clientsWithin, newClientCounts, WINDOWS, type Window } from './clients'
import { MailHistory } from './MailHistory'
import { OutreachForm } from './OutreachForm'
import { type OutreachChannel, sendWelcome } from './outreach'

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
  /** Companies of which somebody is online. */
  live: ReadonlySet<string>
}

export function ClientList({ window, live }: ClientListProps) {
  const [, change] = useAddress()
  const counts = useQuery(newClientCounts)
  const source = useMemo(() => clientsWithin(window.days), [window])
  const columns = useMemo(() => withName(live), [live])
  const [opened, open] = useState<Client | null>(null)
  const [reached, reach] = useState<{ clients: readonly Client[]; done: (isSent: boolean) => void } | null>(
    null,
  )
  const [channel, setChannel] = useState<OutreachChannel>('inapp')
  const welcoming = useSave(sendWelcome, {
    success: (_, { contact_email }) => `Email sent to ${contact_email}`,
    failure: 'Failed to send email',
    refresh: ['email_audit_log'],
  })

  function endOutreach(isSent: boolean): void {
    reached?.done(isSent)
    reach(null)
  }
  return (
    <>
      <SegmentedToggle
        label="Signed up"
        className="max-w-full overflow-x-auto whitespace-nowrap"
        options={WINDOWS.map(({ days, short }) => ({
          value: days,
          label: `${short} · ${count(counts.data?.get(days))}`,
        }))}
        value={window.days}
        onChange={(days) => change((params) => params.set('window', String(days)))}
      />
      <DataTable
        fill
        label="Clients"
        name="clients"
        marksOf="clients"
        source={source}
        columns={columns}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search by name, email, type..."
        empty={{ title: window.days === 0 ? 'No clients found.' : 'No new clients in this window.' }}
        onRowClick={open}
        rowMenu={(client) => [
          { label: 'View email history', onSelect: () => open(client) },
          Boolean(client.contact_email) && {
            label: 'Send welcome email',
            disabled: welcoming.isPending,
            onSelect: () => welcoming.mutate(client),
          },
        ]}
        markedActions={[
          {
            label: 'Reach out',
            onSelect: (clients) => new Promise<boolean>((done) => reach({ clients, done })),
          },
        ]}
      />
      <FormDialog
        open={reached !== null}
        onClose={() => endOutreach(false)}
        onSaved={() => endOutreach(true)}
      >
        {reached && <OutreachForm clients={reached.clients} channel={channel} onChannel={setChannel} />}
      </FormDialog>
      {opened && <MailHistory client={opened} onClose={() => open(null)} />}
    </>
  )
}
