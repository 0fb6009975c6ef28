import { State } from '@/ui/figures/State'

const STATES: Record<string, { label: string; needs?: 'soon' | 'now' }> = {
  ok: { label: 'Connected' },
  degraded: { label: 'Degraded', needs: 'soon' },
  down: { label: 'Down', needs: 'now' },
}

/** How the web shop answers. What the backend hasn't tried yet is as good as not set up. */
export function StoreState({ status }: { status: string | undefined }) {
  const { label, needs } = STATES[status ?? ''] ?? { label: 'Not configured' }
  return <State needs={needs}>{label}</State>
}
