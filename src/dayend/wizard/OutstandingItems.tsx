import { money } from '@/shared/officeText'
import { Alert } from '@/ui/Alert'
import type { Outstanding } from './dayEndFigures'

const counted = (number: number, what: string) => number > 0 && `${number} ${what}${number === 1 ? '' : 's'}`

/** Closing the day would take the bill from guests who are still eating. */
export function OutstandingItems({ items }: { items: Outstanding }) {
  const { tables, tabs, held, lines } = items
  return (
    <Alert variant="destructive" title="Cannot start Day-End — outstanding items">
      <p>
        {[counted(tabs, 'open tab'), counted(tables, 'occupied table'), counted(held, 'held order')]
          .filter(Boolean)
          .join(', ')}
        . Settle or void them at the POS terminal; this page goes on by itself.
      </p>
      <ul className="mt-1 max-h-60 divide-y divide-hairline overflow-y-auto">
        {lines.map(({ id, place, waiter, amount }) => (
          <li key={id} className="flex justify-between gap-4 py-1">
            <span>
              <span className="font-medium">{place}</span>{' '}
              <span className="text-muted-foreground">{waiter}</span>
            </span>
            {amount !== null && <span className="tabular-nums">{money(amount)}</span>}
          </li>
        ))}
      </ul>
    </Alert>
  )
}
