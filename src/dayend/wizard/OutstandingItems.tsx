/*
 * Shows what keeps a day end from starting: a badge for each kind of open item, then a scrolling
 * list of the single ones. It only displays the figures it is given, and settling the items
 * happens elsewhere.
 */
import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { State } from '@/ui/figures/State'
import { Alert } from '@/ui/page/Alert'
import type { Outstanding } from './dayEndFigures'

/** Closing the day would take the bill from guests who are still eating. */
export function OutstandingItems({ items }: { items: Outstanding }) {
  // The badges come from the three counts, not from `lines`. With 2 tabs, 0 tables and 1 held
  // order, two badges appear and the one for tables is left out. In the list, an amount of null
  // shows nothing, while 0 is still printed as money.
  const { tables, tabs, held, lines } = items
  return (
    <Alert variant="destructive" title="Cannot start Day-End — outstanding items">
      <p>
        All tables must be closed and all tabs/held orders must be completed or voided before running the
        day-end process.
      </p>
      <p className="flex flex-wrap gap-2">
        {tabs > 0 && <State needs="now">{counted(tabs, 'open tab')}</State>}
        {tables > 0 && <State needs="now">{counted(tables, 'occupied table')}</State>}
        {held > 0 && <State needs="now">{counted(held, 'held order')}</State>}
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
      <p>
        Go back to the POS terminal to close all outstanding items, then return here to complete the day-end.
      </p>
    </Alert>
  )
}
