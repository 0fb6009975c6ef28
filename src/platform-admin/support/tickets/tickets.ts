import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { contains } from '@/ui/dataTable/backendRows'

export type SupportTicket = Row<'support_tickets'> & {
  creator: { full_name: string | null; email: string | null } | null
}

const TICKET = '*, creator:profiles!support_tickets_created_by_fkey(full_name, email)'
const DONE = ['resolved', 'closed']

interface WantedTickets {
  isDone: boolean
  search: string
  /** The newest of them. */
  shown: number
}

export async function readTickets({
  isDone,
  search,
  shown,
}: WantedTickets): Promise<{ tickets: SupportTicket[]; found: number }> {
  const all = backendClient.from('support_tickets').select(TICKET, { count: 'exact' })
  // One without a status is nobody's yet.
  const wanted = isDone ? all.in('status', DONE) : all.or(`status.is.null,status.not.in.(${DONE.join()})`)
  if (search.trim()) {
    wanted.or(['subject', 'ticket_number'].map((column) => contains(column, search)).join())
  }
  const { data, count } = await wanted
    .order('created_at', { ascending: false })
    .order('id')
    .limit(shown)
    .throwOnError()
  return { tickets: data as unknown as SupportTicket[], found: count ?? 0 }
}

export async function readTicket(id: string): Promise<SupportTicket | null> {
  const { data, error } = await backendClient
    .from('support_tickets')
    .select(TICKET)
    .eq('id', id)
    .maybeSingle()
  if (error) throw error
  return data as unknown as SupportTicket | null
}

export type TicketMessage = Row<'support_messages'> & { writer: { full_name: string | null } | null }

/** A conversation that is longer has become another one. */
const MESSAGES_SHOWN = 500

export async function readMessages(ticketId: string): Promise<TicketMessage[]> {
  const { data, error } = await backendClient
    .from('support_messages')
    .select('*, writer:profiles!support_messages_user_id_fkey(full_name)')
    .eq('ticket_id', ticketId)
    .order('created_at', { ascending: false })
    .limit(MESSAGES_SHOWN)
  if (error) throw error
  return (data as unknown as TicketMessage[]).toReversed()
}

export const PRIORITIES = [
  { value: 'low', label: 'Low' },
  { value: 'medium', label: 'Medium' },
  { value: 'high', label: 'High' },
  { value: 'urgent', label: 'Urgent' },
]

export const CATEGORIES = [
  { value: 'technical', label: 'Technical' },
  { value: 'billing', label: 'Billing' },
  { value: 'feature_request', label: 'Feature Request' },
  { value: 'bug', label: 'Bug' },
  { value: 'other', label: 'Other' },
]

export const STATUSES = [
  { value: 'open', label: 'Open' },
  { value: 'in_progress', label: 'In Progress' },
  { value: 'waiting_response', label: 'Waiting Response' },
  { value: 'resolved', label: 'Resolved' },
  { value: 'closed', label: 'Closed' },
]

/** Needs somebody at once. Terminals call it "critical". */
export const isPressing = ({ priority }: Pick<SupportTicket, 'priority'>) =>
  ['high', 'urgent', 'critical'].includes(priority ?? '')

export const writerOf = ({ creator, email_from }: SupportTicket) =>
  creator?.full_name || creator?.email || email_from || 'Unknown'

/** "TK-" and the last eight digits of the clock, which come round after a day: no writer looks whether one is taken. */
export const newTicketNumber = (now = Date.now()) => `TK-${String(now).slice(-8)}`
