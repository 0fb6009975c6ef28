import { backendClient } from '@/core/backendClient'
import type { Tables } from '@/core/database.types'
import { callServerFunction, type FunctionInput, ServerFunctionError } from '@/core/serverFunctions'
import { updateExpected } from '@/core/writes'

export type Connection = Tables<'integration_connections'>
export type IntegrationEvent = Tables<'integration_events'>

const INBOUND = ['deal_won', 'trial_request', 'plan_selected', 'contact_update', 'deal_stage_changed']
const OUTBOUND = [
  'trial_started',
  'subscription_active',
  'deal_acknowledged',
  'failed_payment',
  'upgrade_opportunity',
  'churn_risk',
  'lead_sync_trial_signup',
  'lead_sync_paid_signup',
  'lead_sync_contact_form',
  'lead_sync_error',
]
export const TEST_EVENTS = [
  'trial_started',
  'subscription_active',
  'failed_payment',
  'upgrade_opportunity',
  'churn_risk',
] as const

/** The connection in force, or null. */
export const connectionNow = {
  queryKey: ['integration_connections', 'in-force'],
  async queryFn(): Promise<Connection | null> {
    const { data } = await backendClient
      .from('integration_connections')
      .select()
      .eq('partner_system', 'tqonline')
      .eq('is_active', true)
      .maybeSingle()
      .throwOnError()
    return data
  },
}

export const askForCode = async () => {
  const fallback = 'Failed to initiate pairing'
  const reply = await callServerFunction('integration-pair', { action: 'initiate' }, { fallback })
  return reply as { pairing_code: string; connection_id: string }
}

/** `waiting` until the site has claimed the code, or its time is over. */
export async function pairingStatus(connectionId: string): Promise<string> {
  const reply = await callServerFunction('integration-pair', {
    action: 'status',
    connection_id: connectionId,
  })
  return (reply as { status: string }).status
}

export const disconnect = ({ id }: Connection) =>
  updateExpected(
    'integration_connections',
    id,
    { is_active: true },
    { is_active: false, status: 'disconnected' },
  )

/** In groups of four, as people read a code aloud. */
export const grouped = (code: string): string => code.replace(/(.{4})(?=.)/g, '$1 ')

/** Sends an event now. Answers why it didn't arrive, or null. */
export async function sendNow(request: FunctionInput<'tqonline-inbound'>): Promise<string | null> {
  try {
    await callServerFunction('tqonline-inbound', request)
    return null
  } catch (error) {
    if (error instanceof ServerFunctionError && error.kind === 'refused')
      return [error.reply.will_retry && 'Will retry again later', error.message].filter(Boolean).join(': ')
    throw error
  }
}

export const eventsOf = () => backendClient.from('integration_events').select()
export const faultsOf = () => backendClient.from('integration_failures').select()
export const linksOf = () => backendClient.from('integration_entity_links').select()

const NEWEST = 200

export const newestEvents = {
  queryKey: ['integration_events', 'newest'],
  async queryFn(): Promise<IntegrationEvent[]> {
    const { data } = await eventsOf().order('created_at', { ascending: false }).limit(NEWEST).throwOnError()
    return data
  },
}

/** The last events may be the newest of more. */
export const isAll = (events: readonly unknown[]) => events.length < NEWEST

const countOf = async (
  table: 'integration_entity_links' | 'integration_failures',
  column: string,
  value: string,
) => {
  const { count } = await backendClient
    .from(table)
    .select('id', { count: 'exact', head: true })
    .eq(column as 'id', value)
    .throwOnError()
  return count ?? 0
}
export const linkedAccounts = {
  queryKey: ['integration_entity_links', 'accounts'],
  queryFn: () => countOf('integration_entity_links', 'entity_type', 'tenant'),
}
export const openFaults = {
  queryKey: ['integration_failures', 'open'],
  queryFn: () => countOf('integration_failures', 'status', 'open'),
}

/** What the events say, counted by type and by direction. */
export function sumUp(events: readonly Pick<IntegrationEvent, 'event_type' | 'direction' | 'status'>[]) {
  const of = (...types: string[]) =>
    events.filter(({ event_type }) => types.includes(event_type ?? '')).length
  const going = (direction: string, types: readonly string[]) => ({
    count: events.filter((event) => event.direction === direction).length,
    types: types.map((type) => ({ type, count: of(type) })).filter(({ count }) => count > 0),
  })
  const delivered = events.filter(({ status }) => status === 'delivered').length
  return {
    delivered,
    syncRate: events.length ? Math.round((delivered / events.length) * 100) : 100,
    trials: of('trial_started', 'trial_request'),
    dealsWon: of('deal_won'),
    activeSubscriptions: of('subscription_active'),
    churnRisk: of('churn_risk'),
    inbound: going('inbound', INBOUND),
    outbound: going('outbound', OUTBOUND),
  }
}

/** Whom an event is about, as far as it says. */
export function whoIsMeant(payload: IntegrationEvent['payload']): string[] {
  const { company_name, email, name } = (payload ?? {}) as Record<string, unknown>
  return [company_name, email, company_name ? null : name].filter(
    (text): text is string => typeof text === 'string' && text !== '',
  )
}
