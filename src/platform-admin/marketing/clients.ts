/*
 * Holds the queries behind the marketing page: clients by how recently they joined, how many
 * joined in each length of time, and the mails of one client. WINDOWS drives both the filter and
 * the counts, so a length added there reaches both. The row types are derived from the queries, so
 * a column added to a select appears in them by itself.
 */
import { backendClient } from '@/core/backendClient'
import type { RowOf } from '@/ui/dataTable/DataTable'

/** How many days ago somebody joined at most; 0 for whenever it was. */
export const WINDOWS = [
  { days: 1, short: '1D', label: 'Last 24 hours' },
  { days: 3, short: '3D', label: 'Last 3 days' },
  { days: 7, short: '7D', label: 'Last 7 days' },
  { days: 14, short: '14D', label: 'Last 14 days' },
  { days: 30, short: '30D', label: 'Last 30 days' },
  { days: 60, short: '60D', label: 'Last 60 days' },
  { days: 90, short: '90D', label: 'Last 90 days' },
  { days: 0, short: 'All', label: 'All time' },
] as const

export type Window = (typeof WINDOWS)[number]

const DAY_MS = 24 * 60 * 60_000

/** Those that are switched off too: somebody may want to win them back. */
export function clientsWithin(days: number) {
  // Worked out once, before the inner function is made, so that repeated calls of it share one
  // boundary. For 7 days that is 604,800,000 ms before now; for 0 there is no boundary and the
  // filter on created_at is left out.
  const since = days > 0 ? new Date(Date.now() - days * DAY_MS).toISOString() : undefined
  return () => {
    const clients = backendClient
      .from('customers')
      .select('id, name, contact_email, contact_phone, business_type, created_at, is_active')
      .eq('is_demo', false)
    return since ? clients.gte('created_at', since) : clients
  }
}

export type Client = RowOf<ReturnType<typeof clientsWithin>>

export const newClientCounts = {
  queryKey: ['customers', 'joined-within'],
  async queryFn() {
    const days = WINDOWS.map((window) => window.days)
    const { data } = await backendClient.rpc('clients_joined_within', { _days: days }).throwOnError()
    // Matched by place: the backend must answer in the order of _days, so data[2] belongs to 7
    // days.
    return new Map(days.map((each, place) => [each, data[place]!]))
  },
}

/** The newest mails to and from a client. */
export const HISTORY_LENGTH = 200

export const mailHistory = (clientId: string) => ({
  queryKey: ['email_audit_log', 'history', clientId],
  async queryFn() {
    const { data } = await backendClient
      .from('email_audit_log')
      .select(
        'id, template_name, recipient_email, subject, status, error_message, created_at, sender:metadata->>from, preview:metadata->>text_preview',
      )
      .eq('tenant_id', clientId)
      .order('created_at', { ascending: false })
      .limit(HISTORY_LENGTH)
      .throwOnError()
    return data
  },
})

export type HistoryMail = Awaited<ReturnType<ReturnType<typeof mailHistory>['queryFn']>>[number]

/**
 * The rows carry no direction, so it is told from the template name; a new kind of incoming mail
 * has to be added here.
 */
export const isReceived = ({ template_name }: Pick<HistoryMail, 'template_name'>) =>
  template_name === 'inbound_email' || template_name === 'inbound_reply'
