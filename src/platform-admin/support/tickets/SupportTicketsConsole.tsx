import { Mail, Plus } from 'lucide-react'
import { useMemo } from 'react'
import { useTableNews } from '@/core/useTableNews'
import { dateTime } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { RecordDialog } from '@/ui/record/OpenedRecord'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { SegmentedToggle } from '@/ui/SegmentedToggle'
import { State } from '@/ui/State'
import { useAddress } from '@/ui/useAddress'
import { NewTicketForm } from './NewTicketForm'
import { OpenedTicket } from './OpenedTicket'
import { isPressing, readTicket, type SupportTicket, ticketsOf, writerOf } from './tickets'

const COLUMNS: DataColumn<SupportTicket>[] = [
  {
    key: 'subject',
    header: 'Subject',
    searchable: true,
    sortable: false,
    cell: ({ subject, source }) => (
      <span className="flex min-w-0 items-center gap-1.5">
        {source === 'email' && <Mail aria-label="Email" className="size-4 shrink-0 text-muted-foreground" />}
        <span className="truncate">{subject || '(no subject)'}</span>
      </span>
    ),
  },
  {
    key: 'ticket_number',
    header: 'Ticket',
    searchable: true,
    sortable: false,
    width: 180,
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
    width: 170,
    hideOnPhone: true,
    cell: ({ created_at }) => dateTime(created_at),
  },
]

/** The work list of the support desk: whoever has asked for help, and what was said since. */
export default function SupportTicketsConsole() {
  const [address, change] = useAddress()
  const isDone = address.get('show') === 'resolved'
  const source = useMemo(() => ticketsOf(isDone), [isDone])
  const { open, openNew } = useOpenRecord()
  useTableNews('tickets-changes', [{ table: 'support_tickets' }])
  return (
    <>
      <DataTable
        title="Support Tickets"
        source={source}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={({ id }) => open(id)}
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
          <Button onClick={openNew}>
            <Plus /> Create Ticket
          </Button>
        }
        searchPlaceholder="Search subject or number…"
        empty={{ title: isDone ? 'No resolved tickets' : 'No active tickets' }}
      />
      <RecordDialog
        name="ticket"
        as="sheet"
        className="sm:max-w-2xl"
        queryKey={['support_tickets']}
        read={readTicket}
      >
        {(ticket) => (ticket ? <OpenedTicket ticket={ticket} /> : <NewTicketForm />)}
      </RecordDialog>
    </>
  )
}
