import { Check } from 'lucide-react'
import { difference } from '@/dayend/wizard/dayEndFigures'
import { State } from '@/ui/figures/State'

/** Sums of cents that were added in another order differ by as much. */
const BALANCED_UP_TO = 0.01

/** What a count differs by: money that is missing is more urgent than money that is over. */
export function Variance({ amount }: { amount: number | null }) {
  if (amount === null) return '—'
  if (Math.abs(amount) <= BALANCED_UP_TO) {
    return (
      <State tone="success">
        <Check aria-hidden />
        {difference(amount)}
      </State>
    )
  }
  return <State needs={amount < 0 ? 'now' : 'soon'}>{difference(amount)}</State>
}
