import { State } from '@/ui/figures/State'
import { DEMO_STATES } from './demoRuns'

/** A state that nobody knows is one on its way. */
export function DemoRunState({ status }: { status: string | null }) {
  const known = DEMO_STATES.find(({ value }) => value === status)
  return (
    <State needs={known && 'needs' in known ? known.needs : undefined}>{known?.label ?? 'In progress'}</State>
  )
}
