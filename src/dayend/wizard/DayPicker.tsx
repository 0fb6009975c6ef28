import { useQuery } from '@tanstack/react-query'
import { quickPickDays, sastDateString, startOfTradingDayIso, type TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/DateField'
import { Field } from '@/ui/Field'
import { readClosures } from '../refreshClosures'

const DAYS = 7

interface DayPickerProps {
  branchId: string
  value: TradingDate
  disabled?: boolean
  onChange: (date: TradingDate) => void
}

/** Which of them are closed. Without an answer the days stand there all the same: the chosen one is read anew. */
function useClosedDays(branchId: string): ReadonlySet<TradingDate> {
  const { data } = useQuery({
    queryKey: ['day_end_closures', branchId, 'picker'],
    queryFn: () => readClosures(branchId, startOfTradingDayIso(quickPickDays(DAYS).at(-1)!.date)),
  })
  const standing = (data ?? []).filter(({ status }) => status !== 'reopened')
  return new Set(
    standing.flatMap(({ trading_date, covered_dates }) => [trading_date, ...(covered_dates ?? [])]),
  )
}

export function DayPicker({ branchId, value, disabled, onChange }: DayPickerProps) {
  const closed = useClosedDays(branchId)
  return (
    <div className="grid gap-4">
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-4">
        {quickPickDays(DAYS).map(({ date, label, relative }) => (
          <Button
            key={date}
            variant="outline"
            aria-pressed={date === value}
            disabled={disabled}
            className="h-auto flex-col items-start gap-0 px-3 py-2 aria-pressed:bg-foreground aria-pressed:text-background"
            onClick={() => onChange(date)}
          >
            <span>{relative}</span>
            <span className="font-normal text-xs opacity-75 till:text-sm">
              {label}
              {closed.has(date) && ' · closed'}
            </span>
          </Button>
        ))}
      </div>
      <Field label="Or choose another date" className="max-w-64">
        {(aria) => (
          <DateField
            {...aria}
            value={value}
            max={sastDateString()}
            disabled={disabled}
            // While a date is typed there is none.
            onValueChange={(date) => date && onChange(date)}
          />
        )}
      </Field>
    </div>
  )
}
