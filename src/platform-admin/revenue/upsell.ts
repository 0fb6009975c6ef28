import { backendClient } from '@/core/backendClient'
import { updateExpected } from '@/core/writes'
import type { RowSource } from '@/ui/dataTable/backendRows'

/** A client who has outgrown his plan, for a reason that nobody has dealt with yet. */
export interface Opportunity {
  id: string
  client: string
  reason: string | null
  reason_text: string | null
  /** Up to 10. */
  urgency_score: number
  plan: string | null
  monthly_price: number | null
}

const open = () => backendClient.from('upsell_opportunities').select()
export const opportunities = open as unknown as RowSource<Opportunity>

const TOP = 10

export const topOpportunities = {
  queryKey: ['upsell_opportunities', 'top'],
  async queryFn() {
    const { data } = await open()
      .order('urgency_score', { ascending: false })
      .order('id')
      .limit(TOP)
      .throwOnError()
    return data as Opportunity[]
  },
}

const URGENCY = [
  { from: 9, label: 'Critical', needs: 'now' },
  { from: 8, label: 'High', needs: 'now' },
  { from: 7, label: 'High', needs: 'soon' },
  { from: 5, label: 'Medium', needs: 'soon' },
  { from: 4, label: 'Medium' },
  { from: Number.NEGATIVE_INFINITY, label: 'Low' },
] as const

export function urgencyOf(score: number): { label: string; needs?: 'soon' | 'now' } {
  return URGENCY.find(({ from }) => score >= from)!
}

/** Only while it is open: somebody else may have dealt with it. */
export function settleOpportunity({ id, status }: { id: string; status: 'actioned' | 'dismissed' }) {
  const now = new Date().toISOString()
  return updateExpected(
    'upgrade_recommendations',
    id,
    { status: 'pending' },
    { status, ...(status === 'actioned' ? { actioned_at: now } : { dismissed_at: now }) },
  )
}

/** How much of what its plan allows a client uses, as measured last. */
export interface UsageSignal {
  id: string
  client: string
  signal: string
  signal_value: number | null
  plan_limit_value: number | null
  utilisation_pct: number | null
  recorded_at: string
}

export const usageSignals = (() =>
  backendClient.from('usage_signals').select()) as unknown as RowSource<UsageSignal>

export const needsOf = (utilisation: number): 'soon' | 'now' | undefined =>
  utilisation >= 90 ? 'now' : utilisation >= 70 ? 'soon' : undefined
