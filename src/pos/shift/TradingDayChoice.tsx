import { weekday } from '@/dayend/wizard/dayNames'
import {
  addDays,
  isBackDated,
  isFutureTradingDay,
  quickPickDays,
  sastDateString,
  type TradingDate,
} from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'

/** A day that is further back is offered by no day end. */
const OLDEST_DAYS_AGO = 6

interface TradingDayChoiceProps {
  /** Empty while what was typed is no day. */
  value: TradingDate
  onChange: (day: TradingDate) => void
  /** It is a past day, and nothing can be added to it any more. */
  isClosed: boolean
  disabled: boolean
}

export function TradingDayChoice({ value, onChange, isClosed, disabled }: TradingDayChoiceProps) {
  const today = sastDateString()
  return (
    // As high with a note as without one: the keypad stands below it.
    <section className="flex min-h-18 flex-wrap items-center gap-x-4 gap-y-2 border-y py-2">
      <div className="grow basis-72">
        <h2 id="trading-day" className="font-medium leading-5">
          Which trading day are you opening?
        </h2>
        {value && isBackDated(value) && !isClosed && (
          <p role="status" className="text-balance text-sm text-warning leading-4.5">
            This drawer is banked with <strong>{weekday(value)}</strong>. What is sold from now on counts for{' '}
            {weekday(today)}.
          </p>
        )}
        {isClosed && (
          <p role="alert" className="text-balance text-destructive text-sm leading-4.5">
            {weekday(value)} is closed already. Choose another day.
          </p>
        )}
        {isFutureTradingDay(value) && (
          <p role="alert" className="text-destructive text-sm leading-4.5">
            Future date not allowed.
          </p>
        )}
      </div>
      <fieldset aria-labelledby="trading-day" className="flex flex-wrap gap-2" disabled={disabled}>
        {quickPickDays(3).map(({ date, relative }) => (
          <Button
            key={date}
            variant="outline"
            aria-pressed={date === value}
            disabled={disabled}
            onClick={() => onChange(date)}
          >
            {relative}
          </Button>
        ))}
        <DateField
          aria-label="Trading day"
          className="w-44"
          value={value}
          min={addDays(today, -OLDEST_DAYS_AGO)}
          onValueChange={onChange}
          disabled={disabled}
        />
      </fieldset>
    </section>
  )
}
