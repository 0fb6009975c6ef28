import { titled } from '@/shared/capitals'
import { State } from '@/ui/figures/State'

const NEEDS: Record<string, 'now' | 'soon'> = {
  failed: 'now',
  open: 'now',
  pending: 'soon',
  critical: 'now',
  high: 'now',
  medium: 'soon',
}

/** Where an event or a fault stands, or how bad it is. */
export function EventState({ state }: { state: string | null }) {
  return <State needs={NEEDS[state ?? '']}>{titled(state ?? '—')}</State>
}
