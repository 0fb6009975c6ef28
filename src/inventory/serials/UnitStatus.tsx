import { State } from '@/ui/figures/State'
import { UNIT_STATUSES } from './serialUnits'

const GONE = ['written_off', 'lost_stolen']

export function UnitStatus({ status }: { status: string }) {
  return (
    <State needs={GONE.includes(status) ? 'now' : undefined}>
      {UNIT_STATUSES.find(({ value }) => value === status)?.label ?? status}
    </State>
  )
}
