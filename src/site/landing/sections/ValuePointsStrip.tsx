/*
 * Sets out VALUE_POINTS as a row of icons with statements, divided by lines that run across when
 * stacked and upright from sm up; the statements are the keys.
 */
import { Band } from '../../Band'
import { VALUE_POINTS } from '../../content/landing'

export function ValuePointsStrip() {
  return (
    <Band tone="white" className="py-0 sm:px-6 lg:py-0">
      <ul className="grid divide-y sm:grid-cols-2 sm:divide-x sm:divide-y-0 lg:grid-cols-3">
        {VALUE_POINTS.map(({ icon: Icon, statement }) => (
          <li key={statement} className="flex items-center gap-4 py-6 font-medium sm:px-6">
            <Icon aria-hidden className="size-7 shrink-0 text-primary" /> {statement}
          </li>
        ))}
      </ul>
    </Band>
  )
}
