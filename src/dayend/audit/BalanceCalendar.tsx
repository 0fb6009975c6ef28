import { money, monthName } from '@/shared/officeText'
import { addDays, type TradingDate } from '@/shared/tradingDay'
import { cn } from '@/ui/cn'
import { type DailyBalance, dayText } from './balances'

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']

/** The days of a month, after as many gaps as its first week has days of the month before. */
export function daysOfMonth(month: string): (TradingDate | null)[] {
  const first = `${month}-01`
  const gaps = (new Date(first).getUTCDay() + 6) % 7
  const days: (TradingDate | null)[] = Array(gaps).fill(null)
  for (let day = first; day.startsWith(month); day = addDays(day, 1)) days.push(day)
  return days
}

interface BalanceCalendarProps {
  rows: readonly DailyBalance[]
  holidays: ReadonlyMap<TradingDate, string>
  chosen: TradingDate
  onChoose: (day: TradingDate) => void
}

/** A day in colour is one that somebody has to look at. */
export function BalanceCalendar({ rows, holidays, chosen, onChoose }: BalanceCalendarProps) {
  const byDay = new Map(rows.map((row) => [row.trading_date, row]))
  const months = [...new Set(rows.map(({ trading_date }) => trading_date.slice(0, 7)))].sort().reverse()
  return (
    <div className="grid gap-6">
      {months.map((month) => (
        <section key={month}>
          <h2 className="mb-1 font-semibold">{monthName(month)}</h2>
          <div className="grid grid-cols-7 gap-px">
            {WEEKDAYS.map((name) => (
              <div key={name} aria-hidden className="px-1.5 text-muted-foreground text-xs leading-6">
                {name}
              </div>
            ))}
            {daysOfMonth(month).map((day, place) =>
              day ? (
                <Day
                  key={day}
                  day={day}
                  row={byDay.get(day)}
                  holiday={holidays.get(day)}
                  chosen={day === chosen}
                  onChoose={onChoose}
                />
              ) : (
                // biome-ignore lint/suspicious/noArrayIndexKey: a gap is nothing but its place
                <span key={place} />
              ),
            )}
          </div>
        </section>
      ))}
    </div>
  )
}

interface DayProps {
  day: TradingDate
  row?: DailyBalance
  holiday?: string
  chosen: boolean
  onChoose: (day: TradingDate) => void
}

function Day({ day, row, holiday, chosen, onChoose }: DayProps) {
  const isAtFault = row && !row.overall_ok
  return (
    <button
      type="button"
      aria-pressed={chosen}
      aria-label={row ? dayText(row) : `${day}, no trading`}
      title={holiday}
      onClick={() => onChoose(day)}
      className={cn(
        'focus-ring flex min-h-11 min-w-0 flex-col rounded-md px-1.5 py-1 text-left text-xs tabular-nums hover:bg-muted lg:min-h-14',
        !row && 'text-muted-foreground/70',
        isAtFault && 'bg-destructive/8 text-destructive',
        chosen && 'ring-2 ring-foreground',
      )}
    >
      <span className={cn('flex items-center gap-1 text-control', isAtFault && 'font-semibold')}>
        {Number(day.slice(8))}
        {isAtFault && <span aria-hidden className="size-1.5 rounded-full bg-destructive" />}
      </span>
      <span className="w-full truncate max-sm:hidden">
        {row ? money(row.sales_total).replace(/\.\d+$/, '') : (holiday ?? '')}
      </span>
    </button>
  )
}
