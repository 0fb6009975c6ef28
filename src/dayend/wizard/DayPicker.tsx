/*
 * Offers a trading day to choose, by seven quick buttons or by a typed date. The branch's closures
 * are read to mark closed days on the buttons, but the mark doesn't stop anybody from picking one.
 * Typed text is kept locally, and reaches the parent as a day only if it isn't in the future.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import {
  isFutureTradingDay,
  quickPickDays,
  startOfTradingDayIso,
  type TradingDate,
} from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Alert } from '@/ui/page/Alert'
import { readClosures } from '../refreshClosures'
import { longDay } from './dayNames'

const DAYS = 7

interface DayPickerProps {
  branchId: string
  value: TradingDate
  disabled?: boolean
  onChange: (date: TradingDate) => void
  /** Whether the field holds a day that has not begun. It isn't chosen then. */
  onFuture?: (isFuture: boolean) => void
}

/** Which of them are closed. Without an answer the days stand there all the same: the chosen one is read anew. */
function useClosedDays(branchId: string): ReadonlySet<TradingDate> {
  // The key starts with the same two parts that DayEndWaits invalidates after an approval, so
  // these marks are refreshed with it.
  const { data } = useQuery({
    queryKey: ['day_end_closures', branchId, 'picker'],
    // Takes the last quick pick as the oldest day to read from. The assertion holds as long as
    // DAYS is above 0.
    queryFn: () => readClosures(branchId, startOfTradingDayIso(quickPickDays(DAYS).at(-1)!.date)),
  })
  const standing = (data ?? []).filter(({ status }) => status !== 'reopened')
  // One closure can mark several days: a Monday closed together with Saturday and Sunday gives
  // three.
  return new Set(
    standing.flatMap(({ trading_date, covered_dates }) => [trading_date, ...(covered_dates ?? [])]),
  )
}

export function DayPicker({ branchId, value, disabled, onChange, onFuture }: DayPickerProps) {
  const closed = useClosedDays(branchId)
  // While a date is typed there is none, and the day on the screen stays.
  const [typed, setTyped] = useState<string | null>(null)
  const isFuture = Boolean(typed && isFutureTradingDay(typed))

  function type(date: string | null) {
    // Worked out from the new value, because `isFuture` still belongs to the previous render.
    const isLater = Boolean(date && isFutureTradingDay(date))
    setTyped(date)
    onFuture?.(isLater)
    // A cleared field or a future date leaves the chosen day untouched.
    if (date && !isLater) onChange(date)
  }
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
            onClick={() => {
              // Drops a typed date and withdraws its future warning before the new day is
              // reported, or the field would go on showing the old text.
              type(null)
              onChange(date)
            }}
          >
            <span>{relative}</span>
            <span className="font-normal text-xs opacity-75 till:text-sm">
              {label}
              {closed.has(date) && ' · closed'}
            </span>
          </Button>
        ))}
      </div>
      <Field label="Or choose another date" hint={`${longDay(typed || value)} (SAST)`} className="max-w-72">
        {(aria) => (
          <DateField
            {...aria}
            value={typed ?? value}
            disabled={disabled}
            onValueChange={type}
            onBlur={() => isFuture || type(null)}
          />
        )}
      </Field>
      {isFuture && (
        <Alert variant="destructive" title="Future date not allowed">
          Pick today or an earlier day.
        </Alert>
      )}
    </div>
  )
}
