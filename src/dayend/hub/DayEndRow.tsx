/*
 * Draws one trading day of a branch as a list row: the date, its state, the sales, the terminal
 * shifts counted, the branch day end that covers it, and the actions. On large screens the cells
 * keep their source order in one grid line; below that the order classes rearrange them and the
 * shift count disappears. The outline button shows only to a manager of the branch, when the
 * caller gave onRun and the day is neither closed nor ok. DayEndActions is drawn in any case, with
 * the same day and callbacks.
 */
import { counted } from '@/shared/counted'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { State } from '@/ui/figures/State'
import { DayEndActions } from './DayEndActions'
import { type BranchDays, closingMoment, DAY_STATUS, type DayOfBranch, dayLabel } from './dayEnds'
import type { AskManager } from './manageDayEnd'

export interface DayEndRowProps {
  branch: BranchDays
  day: DayOfBranch
  onRun?: () => void
  askManager?: AskManager
}

export function DayEndRow({ branch, day, onRun, askManager }: DayEndRowProps) {
  const { trading_date: date, status, closure, sales_count, sales_total, shifts } = day
  // The label becomes the text, with ", amended" after it where the closure was amended; the rest
  // of the entry is spread as props of State.
  const { label, ...state } = DAY_STATUS[status]
  const isToday = status === 'today'
  // A branch with 0 terminals falls back on the shifts it has, so 2 shifts read 2/2 and not 2/0.
  // Hence || and not ??, which would keep the 0.
  const terminals = branch.terminals || shifts
  return (
    <li className="grid min-h-row grid-cols-[minmax(0,1fr)_auto] items-center gap-x-4 py-1 lg:grid-cols-[9rem_9rem_12rem_9rem_minmax(0,1fr)_auto]">
      <span className="font-medium tabular-nums max-lg:order-1">{dayLabel(date)}</span>
      <span className="max-lg:order-3">
        <State {...state}>{closure?.status === 'amended' ? `${label}, amended` : label}</State>
      </span>
      <span className="text-right tabular-nums max-lg:order-4">
        <span className="text-muted-foreground">{counted(sales_count, 'sale')} · </span>
        {money(sales_total)}
      </span>
      <span className="text-muted-foreground tabular-nums max-lg:hidden">
        {shifts}/{terminals} terminal {terminals === 1 ? 'shift' : 'shifts'}
      </span>
      <span
        className="text-muted-foreground tabular-nums max-sm:hidden max-lg:order-5 max-lg:col-span-2 max-lg:text-xs"
        title={closure ? 'Branch day-end completed' : 'Branch day-end NOT run'}
      >
        <span className="max-lg:hidden">Branch DE: {closure ? '✓' : '—'} </span>
        {closure?.closed_at && `Closed ${closingMoment(closure.trading_date, closure.closed_at)}`}
        {closure && closure.trading_date !== date && ` with ${dayLabel(closure.trading_date)}`}
      </span>
      <span className="flex items-center justify-end gap-1 max-lg:order-2 print:hidden">
        {onRun && branch.isManager && status !== 'closed' && status !== 'ok' && (
          <Button
            variant="outline"
            size="sm"
            title={
              isToday ? 'Open Cash-Up / Day-End for today' : `Run Cash-Up / Day-End for ${dayLabel(date)}`
            }
            onClick={onRun}
          >
            {isToday ? 'Cash-Up' : 'Run Day-End'}
          </Button>
        )}
        <DayEndActions branch={branch} day={day} onRun={onRun} askManager={askManager} />
      </span>
    </li>
  )
}
