import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useEffectEvent, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { titled } from '@/shared/capitals'
import { dateTime } from '@/shared/officeText'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import {
  EVENT_FAMILIES,
  eventFamilyOf,
  followEvents,
  readNewestEvents,
  type StreamedEvent,
  withNewEvent,
} from './eventStream'

const FAMILIES = [
  { value: '', label: 'All Families' },
  ...Object.keys(EVENT_FAMILIES).map((value) => ({ value, label: value })),
]

const STATUSES = [
  { value: '', label: 'All Status' },
  { value: 'pending', label: 'Pending' },
  { value: 'processed', label: 'Processed' },
]

const COLUMNS: DataColumn<StreamedEvent>[] = [
  {
    key: 'family',
    header: 'Family',
    width: 130,
    value: ({ event_type }) => eventFamilyOf(event_type),
  },
  {
    key: 'event_type',
    header: 'Event',
    hideOnPhone: true,
    cell: ({ event_type }) => <span className="font-mono text-xs">{event_type}</span>,
  },
  {
    key: 'entity_type',
    header: 'Entity',
    width: 260,
    hideOnPhone: 'entirely',
    cell: ({ entity_type, entity_id }) =>
      entity_id ? `${entity_type} ${entity_id.slice(0, 8)}…` : entity_type,
  },
  {
    key: 'status',
    header: 'Status',
    width: 110,
    hideOnPhone: 'entirely',
    cell: ({ status }) => <State needs={status === 'processed' ? undefined : 'soon'}>{titled(status)}</State>,
  },
  {
    key: 'created_at',
    header: 'Time',
    width: 190,
    hideOnPhone: true,
    // Several happen in the same minute, and seconds are the same on every clock.
    cell: ({ created_at }) => `${dateTime(created_at)}:${created_at.slice(17, 19)}`,
  },
]

/** What has just happened in a company, or in all of them. Embedded, it stands under another page's heading. */
export default function EventFeed({ embedded }: { embedded?: boolean }) {
  const { tenantId } = usePortalContext().context
  const [family, setFamily] = useState('')
  const [status, setStatus] = useState('')
  const client = useQueryClient()
  const wanted = { tenantId, family, status }
  const queryKey = ['events', 'stream', wanted]
  const { data, error, refetch } = useQuery({ queryKey, queryFn: () => readNewestEvents(wanted) })

  const onEvent = useEffectEvent((event: StreamedEvent) =>
    client.setQueryData<readonly StreamedEvent[]>(
      queryKey,
      (events) => events && withNewEvent(events, event, wanted),
    ),
  )
  useEffect(
    () =>
      followEvents(tenantId, {
        onEvent: (event) => onEvent(event),
        onUnknown: () => client.invalidateQueries({ queryKey: ['events', 'stream'] }),
      }),
    [tenantId, client],
  )
  return (
    <DataTable
      {...(embedded ? { label: 'Event Stream' } : { title: 'Event Stream' })}
      unit="events"
      rows={data}
      error={error}
      onRetry={refetch}
      columns={COLUMNS}
      toolbar={
        <>
          <Select
            aria-label="Family"
            options={FAMILIES}
            value={family}
            onValueChange={setFamily}
            className="h-control-sm w-36"
          />
          <Select
            aria-label="Status"
            options={STATUSES}
            value={status}
            onValueChange={setStatus}
            className="h-control-sm w-32"
          />
        </>
      }
      empty={{ title: 'No events recorded yet' }}
    />
  )
}
