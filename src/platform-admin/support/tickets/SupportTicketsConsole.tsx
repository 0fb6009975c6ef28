import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { Mail, Plus, Ticket } from 'lucide-react'
import { useRef, useState } from 'react'
import { useTableNews } from '@/core/useTableNews'
import { count } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { SearchField } from '@/ui/dataTable/DataTableToolbar'
import { State } from '@/ui/figures/State'
import { Card } from '@/ui/page/Card'
import { EmptyState } from '@/ui/page/EmptyState'
import { LoadError } from '@/ui/page/LoadError'
import { PageHeader } from '@/ui/page/PageHeader'
import { Skeleton } from '@/ui/page/Skeleton'
import { TabbedSections } from '@/ui/page/TabbedSections'
import { FormDialog } from '@/ui/record/FormDialog'
import { FormPart } from '@/ui/record/FormPart'
import { type CloseGuard, mayClose } from '@/ui/record/useLeaveGuard'
import { useOpenRecord } from '@/ui/record/useOpenRecord'
import { useSettled } from '@/ui/useSettled'
import { ago, useMinutes } from '../ago'
import { NewTicketForm } from './NewTicketForm'
import { OpenedTicket } from './OpenedTicket'
import { Priority, TicketStatus } from './TicketStates'
import { readTicket, readTickets, type SupportTicket } from './tickets'

const SHOWN_AT_ONCE = 50
const REFRESH = ['support_tickets']

/** The work list of the support desk: whoever has asked for help, and beside it what was said since. */
export default function SupportTicketsConsole() {
  const { id: openedId, open, settle, close } = useOpenRecord()
  const [isWriting, setWriting] = useState(false)
  const guard: CloseGuard = useRef(null)
  // Back leads to the list, and not through all that was looked at.
  async function choose(id: string) {
    if (!openedId) open(id)
    else if (id !== openedId && (await mayClose(guard))) settle(id)
  }
  useTableNews('tickets-changes', [{ table: 'support_tickets' }])
  useMinutes()
  return (
    <div data-fills-page className="flex h-full min-h-0 grow flex-col gap-3">
      <PageHeader
        title="Support Tickets"
        actions={
          <Button onClick={() => setWriting(true)}>
            <Plus /> Create Ticket
          </Button>
        }
      />
      <div className="grid min-h-0 grow grid-cols-1 gap-3 pb-4 md:grid-cols-[minmax(18rem,24rem)_minmax(0,1fr)]">
        <Tickets openedId={openedId} onOpen={choose} />
        <Opened key={openedId} id={openedId} guard={guard} onClose={close} />
      </div>
      <FormDialog open={isWriting} onClose={() => setWriting(false)} refresh={REFRESH}>
        <NewTicketForm />
      </FormDialog>
    </div>
  )
}

interface TicketsProps {
  openedId: string | null
  onOpen: (id: string) => void
}

function Tickets({ openedId, onOpen }: TicketsProps) {
  const [typed, type] = useState('')
  const search = useSettled(typed)
  const active = useTickets(false, search)
  const resolved = useTickets(true, search)
  const found = active.data && resolved.data && active.data.found + resolved.data.found
  const list = { openedId, onOpen, isSearched: search !== '' }
  return (
    <Card className={cn('flex min-h-0 flex-col gap-2 pt-3', openedId && 'max-md:hidden')}>
      <div className="flex items-center justify-between gap-4 px-3">
        <h2 className="shrink-0 font-semibold">Tickets{found !== undefined && ` (${count(found)})`}</h2>
        <SearchField text={typed} onType={type} placeholder="Subject or number" />
      </div>
      <TabbedSections
        className="min-h-0 grow gap-2 *:[[role=tablist]]:mx-3 *:[[role=tabpanel]]:min-h-0 *:[[role=tabpanel]]:rounded-none *:[[role=tabpanel]]:overflow-y-auto"
        tabs={[
          {
            value: 'active',
            label: 'Active',
            badge: active.data && count(active.data.found),
            content: <TicketList {...list} tickets={active} empty="No active tickets 🎉" />,
          },
          {
            value: 'resolved',
            label: 'Resolved',
            badge: resolved.data && count(resolved.data.found),
            content: <TicketList {...list} tickets={resolved} empty="No resolved tickets" />,
          },
        ]}
      />
    </Card>
  )
}

function useTickets(isDone: boolean, search: string) {
  const [shown, setShown] = useState(SHOWN_AT_ONCE)
  const { data, error, refetch } = useQuery({
    queryKey: ['support_tickets', 'desk', isDone, search, shown],
    queryFn: () => readTickets({ isDone, search, shown }),
    placeholderData: keepPreviousData,
  })
  return { data, error, refetch, showMore: () => setShown(shown + SHOWN_AT_ONCE) }
}

interface TicketListProps extends TicketsProps {
  tickets: ReturnType<typeof useTickets>
  isSearched: boolean
  empty: string
}

function TicketList({ tickets, isSearched, empty, openedId, onOpen }: TicketListProps) {
  const { data, error, refetch, showMore } = tickets
  if (error && !data) return <LoadError what="The tickets" error={error} onRetry={refetch} />
  if (!data) return <Skeleton className="m-3 h-40" />
  if (data.found === 0) {
    return (
      <p className="px-3 py-10 text-center text-muted-foreground">
        {isSearched ? 'No ticket matches your search' : empty}
      </p>
    )
  }
  return (
    <ul className="border-t">
      {data.tickets.map((ticket) => (
        <li key={ticket.id} className="border-hairline border-b last:border-0">
          <TicketRow ticket={ticket} isOpened={ticket.id === openedId} onOpen={() => onOpen(ticket.id)} />
        </li>
      ))}
      {data.found > data.tickets.length && (
        <li className="p-3 text-center">
          <Button variant="outline" size="sm" onClick={showMore}>
            Show older tickets
          </Button>
        </li>
      )}
    </ul>
  )
}

interface TicketRowProps {
  ticket: SupportTicket
  isOpened: boolean
  onOpen: () => void
}

function TicketRow({ ticket, isOpened, onOpen }: TicketRowProps) {
  const { subject, ticket_number, source, created_at } = ticket
  return (
    <button
      type="button"
      aria-current={isOpened}
      onClick={onOpen}
      className={cn(
        'grid w-full gap-1 px-3 py-2.5 text-left -outline-offset-2 hover:bg-muted focus-visible:outline-2 focus-visible:outline-ring',
        isOpened && 'bg-primary/6 shadow-[inset_3px_0_0_var(--primary-fill)] hover:bg-primary/8',
      )}
    >
      <span className="truncate font-medium">{subject || '(no subject)'}</span>
      <span className="flex flex-wrap items-center gap-x-1.5 gap-y-1 text-muted-foreground text-xs">
        <span className="tabular-nums">{ticket_number}</span>
        <Priority ticket={ticket} />
        <TicketStatus ticket={ticket} />
        {source === 'email' && (
          <State>
            <Mail aria-hidden className="-mt-0.5 mr-1 inline size-3" />
            Email
          </State>
        )}
        <span>· {ago(created_at)}</span>
      </span>
    </button>
  )
}

interface OpenedProps {
  id: string | null
  guard: CloseGuard
  onClose: () => void
}

/** Read by itself: the list may not have got to it. */
function Opened({ id, guard, onClose }: OpenedProps) {
  const { data, error, refetch } = useQuery({
    queryKey: ['support_tickets', 'one', id],
    queryFn: () => readTicket(id!),
    enabled: id !== null,
  })
  if (!id || data === null) {
    return (
      <Card className="grid place-items-center max-md:hidden">
        <EmptyState icon={Ticket} title="Select a ticket" description="Select a ticket to view details" />
      </Card>
    )
  }
  return (
    <Card className="flex min-h-0 flex-col">
      {error && !data && <LoadError what="The ticket" error={error} onRetry={refetch} />}
      {!data && !error && <Skeleton className="m-4 h-40" />}
      {data && (
        <FormPart guard={guard} onLeave={onClose}>
          <OpenedTicket ticket={data} />
        </FormPart>
      )}
    </Card>
  )
}
