/*
 * Reads a customer's wallet settings, top-ups and help tickets, and moves a ticket to another
 * status. The two list readers return functions that build a query, which a table takes as its
 * source, and the row types are derived from their selects. moveTicket writes twice, first the
 * ticket and then an event that records the change.
 */
import { backendClient } from '@/core/backendClient'
import { updateExpected } from '@/core/writes'
import type { RowOf } from '@/ui/dataTable/DataTable'

export const walletSettingsOf = (customerId: string) => ({
  queryKey: ['customer_app_settings', 'wallet', customerId],
  async queryFn() {
    const { data } = await backendClient
      .from('customer_app_settings')
      .select(
        'wallet_enabled, wallet_balance_enabled, wallet_topups_enabled, wallet_support_enabled, wallet_payment_authorization_enabled, wallet_topup_min_cents, wallet_topup_max_cents, wallet_topup_daily_cap_cents, wallet_topup_amount_options_cents',
      )
      .eq('customer_id', customerId)
      .maybeSingle()
      .throwOnError()
    // Null when the customer has no settings row.
    return data
  },
})

export const topupsOf = (customerId: string) => () =>
  backendClient
    .from('patron_wallet_topups')
    .select('id, merchant_reference, amount_cents, status, provider_mode, provider_reference, created_at')
    .eq('customer_id', customerId)
export type Topup = RowOf<ReturnType<typeof topupsOf>>

/**
 * The order here is the order of the buttons and of the filter options, and TicketStatus is
 * derived from it.
 */
export const MEMBER_TICKET_STATUSES = [
  'open',
  'in_progress',
  'waiting_customer',
  'resolved',
  'closed',
] as const
export type TicketStatus = (typeof MEMBER_TICKET_STATUSES)[number]

/**
 * Turns waiting_customer into "waiting customer". It accepts any string, because the status of a
 * row need not be one of the list.
 */
export const ticketStatusText = (status: string) => status.replaceAll('_', ' ')

/**
 * Reads all that the dialog shows, so opening a ticket needs no second query.
 */
export const ticketsOf = (customerId: string, status: TicketStatus | '') => () => {
  const tickets = backendClient
    .from('patron_support_tickets')
    .select(
      'id, ticket_number, subject, message, category, status, member_code, topup_id, provider_status_code, app_version, created_at',
    )
    .eq('customer_id', customerId)
  return status ? tickets.eq('status', status) : tickets
}
export type MemberTicket = RowOf<ReturnType<typeof ticketsOf>>

interface TicketMove {
  ticket: Pick<MemberTicket, 'id' | 'status'>
  to: TicketStatus
  note: string
  by: string | null
}

/** The ticket moves first: without its event it still stands where somebody has put it. */
export async function moveTicket({ ticket, to, note, by }: TicketMove): Promise<void> {
  const now = new Date().toISOString()
  // The status the ticket was read with goes along as the expected one. Only a move to resolved or
  // closed adds its time; for other statuses the spread of false adds nothing.
  await updateExpected(
    'patron_support_tickets',
    ticket.id,
    { status: ticket.status },
    {
      status: to,
      ...(to === 'resolved' && { resolved_at: now }),
      ...(to === 'closed' && { closed_at: now }),
    },
  )
  // Reached only when the update has not thrown, so a move that failed leaves no event. A failing
  // insert rejects the call with the new status already stored.
  await backendClient
    .from('patron_support_ticket_events')
    .insert({
      ticket_id: ticket.id,
      event_type: 'status_changed',
      actor_user_id: by,
      from_status: ticket.status,
      to_status: to,
      note: note.trim() || null,
    })
    .throwOnError()
}
