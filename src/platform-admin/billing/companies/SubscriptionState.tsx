import { State } from '@/ui/figures/State'
import { SUBSCRIPTION_STATES } from './companySubscriptions'

/** How a client's subscription stands, with the same tone on every page. */
export function SubscriptionState({ status }: { status: string | null }) {
  const state = SUBSCRIPTION_STATES.find(({ value }) => value === status)
  return (
    <State needs={state && 'needs' in state ? state.needs : undefined}>{state?.label ?? status ?? '—'}</State>
  )
}
