import { formatDistanceToNow } from 'date-fns'
import { useState } from 'react'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Dialog, DialogBody, DialogContent, DialogHeader, DialogTitle } from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { EventState } from './EventState'
import { eventsOf, type IntegrationEvent } from './integration'
import { RefreshButton } from './RefreshButton'
import { RetryButton } from './RetryButton'

const COLUMNS: DataColumn<IntegrationEvent>[] = [
  {
    key: 'direction',
    header: 'Direction',
    width: 90,
    sortable: false,
    hideOnPhone: true,
    cell: ({ direction }) => (direction === 'inbound' ? 'IN' : 'OUT'),
  },
  {
    key: 'event_type',
    header: 'Event',
    searchable: true,
    sortable: false,
    cell: ({ event_type }) => <span className="truncate font-mono">{event_type}</span>,
  },
  {
    key: 'system',
    header: 'System',
    width: 170,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ source_system, target_system }) => `${source_system} → ${target_system}`,
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <EventState state={status} />,
  },
  {
    key: 'attempts',
    header: 'Attempts',
    numeric: true,
    width: 90,
    sortable: false,
    hideOnPhone: 'entirely',
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 190,
    hideOnPhone: true,
    cell: ({ created_at }) => formatDistanceToNow(created_at, { addSuffix: true }),
  },
  {
    key: 'retry',
    header: '',
    width: 112,
    sortable: false,
    csv: false,
    cell: ({ id, status }) => status === 'failed' && <RetryButton eventId={id} />,
  },
]

export function IntegrationEvents() {
  const [opened, open] = useState<IntegrationEvent | null>(null)
  return (
    <>
      <DataTable
        label="Integration Events"
        source={eventsOf}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search event…"
        toolbar={<RefreshButton table="integration_events" />}
        empty={{ title: 'No integration events yet' }}
        onRowClick={open}
      />
      <Dialog open={opened !== null} onOpenChange={(isOpen) => isOpen || open(null)}>
        <DialogContent aria-describedby={undefined}>
          <DialogHeader>
            <DialogTitle>Event Detail</DialogTitle>
          </DialogHeader>
          <DialogBody>{opened && <EventDetail event={opened} />}</DialogBody>
        </DialogContent>
      </Dialog>
    </>
  )
}

function EventDetail({ event }: { event: IntegrationEvent }) {
  return (
    <>
      <Facts
        className="select-text [&_dd]:wrap-anywhere"
        facts={[
          { label: 'ID', value: <span className="font-mono">{event.id}</span> },
          { label: 'Type', value: event.event_type },
          { label: 'Direction', value: event.direction },
          { label: 'Status', value: <EventState state={event.status} /> },
        ]}
      />
      {event.error_message && <p className="mt-2 text-destructive">{event.error_message}</p>}
      <Content label="Payload" value={event.payload} />
      {event.response !== null && <Content label="Response" value={event.response} />}
    </>
  )
}

function Content({ label, value }: { label: string; value: unknown }) {
  return (
    <div className="mt-3">
      <p className="text-muted-foreground text-xs">{label}</p>
      <pre className="max-h-48 select-text overflow-auto rounded-md bg-muted p-3 text-xs">
        {JSON.stringify(value, null, 2)}
      </pre>
    </div>
  )
}
