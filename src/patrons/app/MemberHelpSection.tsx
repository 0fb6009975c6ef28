import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { tabPath } from '@/frame/tabs/officePage'
import { dateTime, day, money } from '@/shared/officeText'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { Dialog, DialogBody, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { SheetContent } from '@/ui/layers/Sheet'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { MEMBER_TICKET_STATUSES } from '../wallets/walletOperations'
import { type CentreReply, centreKey, centreList, invokeAppOperations } from './appOperations'
import type { CentreProps } from './centreSections'
import { inWords } from './walletText'

type Ticket = CentreReply<'support_tickets'>['tickets'][number]
type Request = CentreReply<'account_deletion_requests'>['requests'][number]

const TICKETS: DataColumn<Ticket>[] = [
  {
    key: 'ticket_number',
    header: 'Ticket',
    width: 140,
    sortable: false,
    searchable: true,
    cell: ({ ticket_number }) => <span className="font-mono">{ticket_number ?? '—'}</span>,
  },
  {
    key: 'category',
    header: 'Category',
    width: 140,
    sortable: false,
    searchable: true,
    hideOnPhone: 'entirely',
    cell: ({ category }) => (category ? inWords(category) : '—'),
  },
  {
    key: 'context_type',
    header: 'Context',
    width: 140,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ context_type }) => inWords(context_type ?? 'general'),
  },
  { key: 'subject', header: 'Subject', sortable: false, searchable: true },
  {
    key: 'status',
    header: 'Status',
    width: 150,
    hideOnPhone: true,
    cell: ({ status }) => <State needs={status === 'open' ? 'soon' : undefined}>{inWords(status)}</State>,
  },
  {
    key: 'created_at',
    header: 'Raised',
    width: 180,
    hideOnPhone: 'entirely',
    cell: ({ created_at }) => dateTime(created_at),
  },
]

const TICKET_FILTERS: DataFilter<Ticket>[] = [
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: MEMBER_TICKET_STATUSES.map((value) => ({
      value,
      label: inWords(value),
    })),
  },
]

const REQUESTS: DataColumn<Request>[] = [
  {
    key: 'member_code',
    header: 'Member',
    sortable: false,
    searchable: true,
    cell: ({ member_code, patron_id }) => <span className="font-mono">{member_code ?? patron_id}</span>,
  },
  {
    key: 'status',
    header: 'Status',
    width: 130,
    hideOnPhone: true,
    cell: ({ status }) => <State needs={status === 'pending' ? 'soon' : undefined}>{inWords(status)}</State>,
  },
  {
    key: 'wallet',
    header: 'Wallet',
    width: 150,
    sortable: false,
    cell: ({ requires_wallet_resolution, wallet_balance_cents }) =>
      requires_wallet_resolution ? (
        <State needs="now">Settle {money(wallet_balance_cents / 100)}</State>
      ) : (
        <State>None</State>
      ),
  },
  {
    key: 'requested_at',
    header: 'Requested',
    width: 180,
    hideOnPhone: true,
    cell: ({ requested_at }) => dateTime(requested_at),
  },
  {
    key: 'estimated_completion_at',
    header: 'Complete by',
    width: 140,
    hideOnPhone: true,
    cell: ({ estimated_completion_at }) => day(estimated_completion_at),
  },
]

export default function MemberHelpSection({ customerId }: CentreProps) {
  const navigate = useNavigate()
  const [opened, setOpened] = useState<Ticket | null>(null)
  return (
    <div className="grid grid-cols-1 gap-4">
      <Section
        title="Member help requests"
        note="Help requests raised inside the member mobile app. Separate from the internal store helpdesk."
      >
        <DataTable
          label="Member help requests"
          name="tickets"
          source={centreList('support_tickets', customerId, ({ tickets }) => tickets)}
          columns={TICKETS}
          filters={TICKET_FILTERS}
          defaultSort={{ key: 'created_at', direction: 'desc' }}
          onRowClick={setOpened}
          searchPlaceholder="Search requests…"
          empty={{ title: 'No member help requests.' }}
          file={false}
        />
      </Section>
      <Section
        title="Account deletion requests"
        note="Raised by members inside the app. Sessions are revoked immediately and ordering is blocked. A positive wallet balance is never forfeited — settle it before completing the deletion."
      >
        <DataTable
          label="Account deletion requests"
          name="deletions"
          source={centreList('account_deletion_requests', customerId, ({ requests }) => requests)}
          columns={REQUESTS}
          defaultSort={{ key: 'requested_at', direction: 'desc' }}
          onRowClick={({ member_code }) =>
            navigate(`${tabPath('app-ops-patrons')}&q=${encodeURIComponent(member_code ?? '')}`)
          }
          searchPlaceholder="Search member code…"
          empty={{ title: 'No account deletion requests.' }}
          file={false}
        />
      </Section>
      <Dialog open={opened !== null} onOpenChange={(open) => open || setOpened(null)}>
        {opened && (
          <SheetContent aria-describedby={undefined}>
            <DialogHeader>
              <DialogTitle>{opened.subject || opened.ticket_number}</DialogTitle>
            </DialogHeader>
            <DialogBody>
              <TicketHistory customerId={customerId} ticket={opened} />
            </DialogBody>
          </SheetContent>
        )}
      </Dialog>
    </div>
  )
}

function TicketHistory({ customerId, ticket }: { customerId: string; ticket: Ticket }) {
  const { data, error, refetch } = useQuery({
    queryKey: centreKey('ticket_events', customerId, ticket.id),
    queryFn: () => invokeAppOperations('ticket_events', customerId, { ticketId: ticket.id }),
  })
  return (
    <div className="grid gap-4">
      {ticket.message && <p className="whitespace-pre-wrap">{ticket.message}</p>}
      <Section title="Ticket history">
        {error ? (
          <LoadError what="The history" error={error} onRetry={refetch} />
        ) : !data ? (
          <Skeleton className="h-24" />
        ) : data.events.length === 0 ? (
          <p className="text-muted-foreground">No history recorded for this ticket.</p>
        ) : (
          <ol className="divide-y divide-hairline">
            {data.events.map(({ id, event_type, created_at, from_status, to_status, note }) => (
              <li key={id} className="py-2">
                <p className="flex justify-between gap-4">
                  {inWords(event_type)}
                  <span className="text-muted-foreground">{dateTime(created_at)}</span>
                </p>
                {(from_status || to_status) && (
                  <p className="text-muted-foreground">
                    {statusText(from_status)} → {statusText(to_status)}
                  </p>
                )}
                {note && <p className="whitespace-pre-wrap">{note}</p>}
              </li>
            ))}
          </ol>
        )}
      </Section>
    </div>
  )
}

const statusText = (status: string | null) => (status ? inWords(status) : '—')
