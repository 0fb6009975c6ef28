import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'

export const EVENT_FAMILIES: Readonly<Record<string, readonly string[]>> = {
  Sales: ['sale_started', 'sale_line_added', 'discount_applied', 'payment_received', 'sale_completed'],
  Risk: [
    'refund_requested',
    'refund_approved',
    'refund_processed',
    'void_requested',
    'void_approved',
    'void_processed',
  ],
  Inventory: ['grv_created', 'stock_received', 'stock_adjusted', 'stock_transferred', 'wastage_recorded'],
  Finance: ['journal_created', 'journal_posted', 'journal_reversed', 'vat_return_finalised'],
  Governance: ['menu_published', 'policy_changed', 'health_score_generated', 'royalty_calculated'],
  Approvals: ['approval_requested', 'approval_approved', 'approval_rejected'],
}

export const eventFamilyOf = (type: string): string =>
  Object.keys(EVENT_FAMILIES).find((family) => EVENT_FAMILIES[family]!.includes(type)) ?? 'Other'

export type StreamedEvent = Pick<
  Row<'events'>,
  'id' | 'event_type' | 'entity_type' | 'entity_id' | 'status' | 'created_at'
>

/** An empty text stands for all of them. */
export interface Wanted {
  tenantId?: string
  family: string
  status: string
}

const MOST_EVENTS = 200

export async function readNewestEvents({ tenantId, family, status }: Wanted): Promise<StreamedEvent[]> {
  const events = backendClient
    .from('events')
    .select('id, event_type, entity_type, entity_id, status, created_at')
    .order('created_at', { ascending: false })
    .limit(MOST_EVENTS)
  if (tenantId) events.eq('tenant_id', tenantId)
  if (family) events.in('event_type', [...(EVENT_FAMILIES[family] ?? [])])
  if (status) events.eq('status', status)
  const { data } = await events.throwOnError()
  return data
}

/** The list with one that has just happened, if it is among those wanted. */
export function withNewEvent(
  events: readonly StreamedEvent[],
  event: StreamedEvent,
  { family, status }: Wanted,
): readonly StreamedEvent[] {
  const isWanted =
    (!family || eventFamilyOf(event.event_type) === family) && (!status || event.status === status)
  // The list may have been read after the event was written, and before it was told.
  if (!isWanted || events.some(({ id }) => id === event.id)) return events
  return [event, ...events].slice(0, MOST_EVENTS)
}

interface Listener {
  onEvent: (event: StreamedEvent) => void
  /** The line is there, for the first time or again: nobody knows what was missed. */
  onUnknown: () => void
}

/** Tells of each new event, until it is told to stop. */
export function followEvents(tenantId: string | undefined, { onEvent, onUnknown }: Listener): () => void {
  const channel = backendClient
    .channel(`events-${tenantId ?? 'all'}`)
    .on<Row<'events'>>(
      'postgres_changes',
      {
        event: 'INSERT',
        schema: 'public',
        table: 'events',
        ...(tenantId && { filter: `tenant_id=eq.${tenantId}` }),
      },
      (change) => onEvent(change.new),
    )
    .subscribe((status) => status === 'SUBSCRIBED' && onUnknown())
  return () => void backendClient.removeChannel(channel)
}
