import { Mail, Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { useTableNews } from '@/core/useTableNews'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { SegmentedToggle } from '@/ui/SegmentedToggle'
import { State } from '@/ui/State'
import { useAddress } from '@/ui/useAddress'
import { NewTicketDialog } from './NewTicketDialog'
import { TicketSheet } from './TicketSheet'
import { isPressing, type SupportTicket, ticketsOf, writerOf } from './tickets'

const COLUMNS: DataColumn<SupportTicket>[] = [
  {
    key: 'subject',
    header: 'Subject',
    searchable: true,
    sortable: false,
    cell: ({ subject, source }) => (
      <span className="inline-flex items-center gap-1.5">
        {source === 'email' && <Mail aria-label="Email" className="size-4 text-muted-foreground" />}
        {subject || '(no subject)'}
      </span>
    ),
  },
  {
    key: 'ticket_number',
    header: 'Ticket',
    searchable: true,
    sortable: false,
    width: 190,
    hideOnPhone: true,
  },
  {
    key: 'creator',
    header: 'From',
    value: writerOf,
    sortable: false,
    width: 180,
    hideOnPhone: 'entirely',
  },
  {
    key: 'priority',
    header: 'Priority',
    sortable: false,
    width: 100,
    hideOnPhone: true,
    cell: (ticket) => <State needs={isPressing(ticket) ? 'now' : undefined}>{ticket.priority}</State>,
  },
  {
    key: 'status',
    header: 'Status',
    sortable: false,
    width: 150,
    hideOnPhone: 'entirely',
    cell: ({ status }) => status?.replace('_', ' '),
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 160,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

/** The work list of the support desk: whoever has asked for help, and what was said since. */
export default function SupportTicketsConsole() {
  const [address, change] = useAddress()
  const isDone = address.get('show') === 'resolved'
  const source = useMemo(() => ticketsOf(isDone), [isDone])
  const [isCreating, setCreating] = useState(false)
  const openedId = address.get('ticket')
  useTableNews('tickets-changes', [{ table: 'support_tickets' }])
  return (
    <>
      <DataTable
        title="Support Tickets"
        source={source}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => change((params) => params.set('ticket', id))}
        toolbar={
          <SegmentedToggle
            options={[
              { value: 'active', label: 'Active' },
              { value: 'resolved', label: 'Resolved' },
            ]}
            value={isDone ? 'resolved' : 'active'}
            onChange={(shown) =>
              change((params) => (shown === 'resolved' ? params.set('show', shown) : params.delete('show')))
            }
          />
        }
        actions={
          <Button onClick={() => setCreating(true)}>
            <Plus /> Create Ticket
          </Button>
        }
        searchPlaceholder="Search subject or number…"
        empty={{ title: isDone ? 'No resolved tickets' : 'No active tickets' }}
      />
      {isCreating && <NewTicketDialog onClose={() => setCreating(false)} />}
      {openedId && (
        <TicketSheet
          key={openedId}
          id={openedId}
          onClose={() => change((params) => params.delete('ticket'))}
        />
      )}
    </>
  )
}
