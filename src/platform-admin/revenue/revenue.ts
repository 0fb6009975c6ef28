import { backendClient } from '@/core/backendClient'
import { change } from '@/shared/officeText'
import type { RowSource } from '@/ui/dataTable/backendRows'

const SHOWN_SNAPSHOTS = 30

/** What all clients brought on each of the last days that were counted, the oldest first. */
export const revenueSnapshots = {
  queryKey: ['revenue_snapshots', 'newest'],
  async queryFn() {
    const { data } = await backendClient
      .from('revenue_snapshots')
      .select('snapshot_date, mrr, arr, active_subscriptions, trial_count')
      .order('snapshot_date', { ascending: false })
      .limit(SHOWN_SNAPSHOTS)
      .throwOnError()
    return data.reverse()
  },
}

/** Nothing where there is nothing to compare with. */
export const trendOf = (now: number | undefined, before: number | undefined): string | null =>
  now && before ? `${change(now, before)} vs prev` : null

export const STATES = [
  { value: 'active', label: 'Active', note: 'Paid up' },
  { value: 'trial', label: 'Trial', note: 'Not paying yet' },
  { value: 'past_due', label: 'Past Due', note: 'A payment is late', needs: 'soon' },
  { value: 'suspended', label: 'Suspended', note: 'Unpaid for longer', needs: 'now' },
] as const

type State = (typeof STATES)[number]['value']

export type SubscriptionHealth = Record<State, number> & { plans: { name: string; clients: number }[] }

/** How many clients there are in each state and with each plan. */
export const subscriptionHealth = {
  queryKey: ['tenant_subscriptions', 'health'],
  async queryFn() {
    const { data } = await backendClient.rpc('subscription_health').throwOnError()
    return data as unknown as SubscriptionHealth
  },
}

/** A client with a plan, and what it comes to a month. */
export interface Subscriber {
  id: string
  client: string
  plan: string | null
  status: string
  /** Null where no price was agreed yet. */
  monthly: number | null
  created_at: string
}

/** The figures whose clients can be looked at. Who is late with a payment is still counted on. */
export const BREAKDOWNS = {
  mrr: { title: 'MRR Breakdown', total: 'Total MRR', states: ['active', 'trial', 'past_due'] },
  arr: { title: 'ARR Breakdown', total: 'Total ARR', states: ['active', 'trial', 'past_due'] },
  active: { title: 'Active Subscriptions', total: null, states: ['active'] },
  trials: { title: 'Trial Subscriptions', total: null, states: ['trial'] },
} as const satisfies Record<string, { title: string; total: string | null; states: readonly State[] }>

export type Breakdown = keyof typeof BREAKDOWNS

export const subscribersOf = (breakdown: Breakdown) =>
  (() =>
    backendClient
      .from('subscribers')
      .select()
      .in('status', BREAKDOWNS[breakdown].states)) as unknown as RowSource<Subscriber>
