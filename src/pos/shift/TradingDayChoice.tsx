import { isBackDated, isFutureTradingDay, quickPickDays, type TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/DateField'

interface TradingDayChoiceProps {
  /** Empty while what was typed is no day. */
  value: TradingDate
  onChange: (day: TradingDate) => void
  disabled: boolean
}

export function TradingDayChoice({ value, onChange, disabled }: TradingDayChoiceProps) {
  return (
    // As high with a note as without one: the keypad stands below it.
    <section className="flex min-h-18 flex-wrap items-center gap-x-4 gap-y-2 border-y py-2">
      <div className="grow basis-72">
        <h2 id="trading-day" className="font-medium leading-5">
          Which trading day are you opening?
        </h2>
        {value && isBackDated(value) && (
          <p role="status" className="text-balance text-sm text-warning leading-4.5">
            Back-dated opening — sales rung now will be attributed to <strong>{value}</strong> when this day
            is cashed up.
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
          onValueChange={onChange}
          disabled={disabled}
        />
      </fieldset>
    </section>
  )
}
