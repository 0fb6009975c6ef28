import { Check, X } from 'lucide-react'
import { money, monthName } from '@/shared/officeText'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { cn } from '@/ui/cn'
import { type DailyBalance, dayText, salesText } from './balances'

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']
const DAYS = WEEKDAYS.length
const SATURDAY = 5

/** The days of a month, after as many gaps as its first week has days of the month before. */
export function daysOfMonth(month: string): (TradingDate | null)[] {
  const first = `${month}-01`
  const gaps = (new Date(first).getUTCDay() + 6) % DAYS
  const days: (TradingDate | null)[] = Array(gaps).fill(null)
  for (let day = first; day.startsWith(month); day = addDays(day, 1)) days.push(day)
  return days
}

/** Weeks to come have nothing to show, and would push the last month out of sight. */
function weeksUntil(today: TradingDate, month: string) {
  const days = daysOfMonth(month)
  const next = days.findIndex((day) => day !== null && day > today)
  return next < 0 ? days : days.slice(0, Math.ceil(next / DAYS) * DAYS)
}

const LOOKS = {
  balanced: 'border-success/30 bg-success/10',
  issue: 'border-destructive/40 bg-destructive/12',
  weekend: 'border-info/20 bg-info/6',
  holiday: 'border-dashed ring-1 ring-(--holiday) ring-inset',
  none: 'border-dashed text-muted-foreground',
}

const LEGEND = [
  { look: 'balanced', label: 'Balanced' },
  { look: 'issue', label: 'Issue' },
  { look: 'weekend', label: 'Weekend' },
  { look: 'holiday', label: 'Public holiday' },
  { look: 'none', label: 'No trading' },
] as const

interface BalanceCalendarProps {
  rows: readonly DailyBalance[]
  holidays: ReadonlyMap<TradingDate, string>
  chosen: TradingDate
  onChoose: (day: TradingDate) => void
}

/** The verdict of each day, the last month first. */
export function BalanceCalendar({ rows, holidays, chosen, onChoose }: BalanceCalendarProps) {
  const byDay = new Map(rows.map((row) => [row.trading_date, row]))
  const months = [...new Set(rows.map(({ trading_date }) => trading_date.slice(0, 7)))].sort().reverse()
  return (
    <div className="grid gap-4 [--holiday:color-mix(in_oklch,var(--info-ink),var(--destructive-ink))]">
      <ul className="flex flex-wrap gap-x-4 gap-y-1 text-muted-foreground text-xs">
        {LEGEND.map(({ look, label }) => (
          <li key={look} className="flex items-center gap-1.5">
            <span aria-hidden className={cn('size-3 rounded-[3px] border', LOOKS[look])} />
            {label}
          </li>
        ))}
      </ul>
      {months.map((month) => (
        <section key={month}>
          <h3 className="mb-1 font-semibold">{monthName(month)}</h3>
          <div className="grid grid-cols-7 gap-1">
            {WEEKDAYS.map((name, place) => (
              <div
                key={name}
                aria-hidden
                className={cn(
                  'px-1.5 text-xs leading-6',
                  place >= SATURDAY ? 'text-info' : 'text-muted-foreground',
                )}
              >
                {name}
              </div>
            ))}
            {weeksUntil(sastDateString(), month).map((day, place) =>
              day ? (
                <Day
                  key={day}
                  day={day}
                  row={byDay.get(day)}
                  isWeekend={place % DAYS >= SATURDAY}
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

const whole = (amount: number) => money(Math.round(amount)).replace(/\.\d+$/, '')

/** R42 153, R153k, R1.49m: a cell has no room for more, and half a number is another one. */
function takings(amount: number): string {
  const size = Math.abs(amount)
  if (size < 100_000) return whole(amount)
  return size < 999_500 ? `${whole(Math.round(amount / 1000))}k` : `${money(amount / 1_000_000)}m`
}

interface DayProps {
  day: TradingDate
  row?: DailyBalance
  isWeekend: boolean
  holiday?: string
  chosen: boolean
  onChoose: (day: TradingDate) => void
}

function Day({ day, row, isWeekend, holiday, chosen, onChoose }: DayProps) {
  const traded = row && (row.sales_count > 0 || row.has_closure) ? row : undefined
  const look = traded ? (traded.overall_ok ? 'balanced' : 'issue') : isWeekend ? 'weekend' : 'none'
  const Mark = traded?.overall_ok ? Check : X
  const isOver = day <= sastDateString()
  return (
    <button
      type="button"
      aria-pressed={chosen}
      aria-label={row ? dayText(row) : `${day}, no trading`}
      title={holiday ? `${day} — ${holiday}` : day}
      onClick={() => onChoose(day)}
      className={cn(
        'focus-ring flex min-h-11 min-w-0 flex-col rounded-md border px-1.5 py-1 text-left text-xs tabular-nums leading-4 hover:border-mark lg:min-h-16',
        LOOKS[look],
        holiday && 'ring-1 ring-(--holiday)',
        chosen && 'ring-2 ring-primary',
      )}
    >
      <span
        className={cn(
          'flex w-full items-center justify-between font-semibold text-control',
          holiday ? 'text-(--holiday)' : isWeekend && 'text-info',
        )}
      >
        {Number(day.slice(8))}
        {traded && (
          <Mark
            aria-hidden
            className={cn('size-3.5', traded.overall_ok ? 'text-success' : 'text-destructive')}
          />
        )}
      </span>
      <span className="w-full max-sm:hidden">
        {holiday && (
          <span className="line-clamp-2 hyphens-auto wrap-break-word text-(--holiday)">{holiday}</span>
        )}
        {traded ? (
          <>
            <span className="block truncate">{takings(traded.sales_total)}</span>
            <span className="block truncate text-muted-foreground">{salesText(traded.sales_count)}</span>
          </>
        ) : (
          !holiday &&
          isOver && <span className="text-muted-foreground">{isWeekend ? 'Weekend' : 'No trading'}</span>
        )}
      </span>
    </button>
  )
}
