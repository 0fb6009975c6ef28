import { CalendarDays } from 'lucide-react'
import { type ComponentProps, Suspense, useId, useState } from 'react'
import { onDemand } from '@/shared/onDemand'
import { Button } from '@/ui/Button'
import { dateToDay, dayToDate, readDay } from '@/ui/fields/dateText'
import { Input } from '@/ui/fields/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { Skeleton } from '@/ui/page/Skeleton'

/** As large as the rest of a page, and most people type the day. Who gets no calendar can type it too. */
const Calendar = onDemand(() =>
  import('@/ui/fields/Calendar').then(
    ({ Calendar }) => ({ default: Calendar }),
    () => ({ default: () => <p>The calendar could not be loaded. Type the day instead.</p> }),
  ),
)

export interface DateFieldProps
  extends Omit<ComponentProps<'input'>, 'value' | 'defaultValue' | 'onChange' | 'min' | 'max' | 'type'> {
  /** "YYYY-MM-DD", or empty. */
  value: string | null
  /** Empty while the text is no day, or none that is allowed. */
  onValueChange: (day: string) => void
  min?: string
  max?: string
}

function problemOf(text: string, min = '', max = ''): string {
  const day = readDay(text)
  if (!day) return 'Enter a day, such as 2027-01-31'
  return day < min ? `Choose ${min} or later` : `Choose ${max} or earlier`
}

export function DateField({
  value,
  onValueChange,
  min,
  max,
  className,
  onBlur,
  disabled,
  ...props
}: DateFieldProps) {
  const [draft, setDraft] = useState<string | null>(null)
  const [open, setOpen] = useState(false)
  const [hasLeft, setHasLeft] = useState(false)
  const day = value || ''

  function allowed(text: string): string {
    const read = readDay(text)
    return read && (!min || read >= min) && (!max || read <= max) ? read : ''
  }

  // A text that is no day stays to be mended; it goes only when another day comes from outside.
  const text = draft !== null && allowed(draft) === day ? draft : day
  const wrong = draft !== null && text === draft && draft.trim() !== '' && !day
  const problemId = useId()
  // While somebody is still typing, every day is wrong. A form that complains says so itself.
  const problem = wrong && hasLeft && !props['aria-invalid'] && problemOf(text, min, max)
  const described = [props['aria-describedby'], problem && problemId].filter(Boolean).join(' ')

  return (
    <div className={className}>
      <div className="relative">
        <Input
          placeholder="YYYY-MM-DD"
          autoComplete="off"
          {...props}
          aria-invalid={props['aria-invalid'] || wrong || undefined}
          aria-describedby={described || undefined}
          disabled={disabled}
          className="pr-11 tabular-nums"
          value={text}
          onValueChange={(typed) => {
            setDraft(typed)
            setHasLeft(false)
            onValueChange(allowed(typed))
          }}
          onBlur={(event) => {
            if (!wrong) setDraft(null)
            setHasLeft(true)
            onBlur?.(event)
          }}
        />
        <Popover open={open} onOpenChange={setOpen}>
          <PopoverTrigger asChild>
            <Button
              variant="ghost"
              size="icon"
              aria-label="Pick a date"
              disabled={disabled || props.readOnly}
              className="absolute inset-y-0 right-0 text-muted-foreground hover:bg-transparent"
            >
              <CalendarDays />
            </Button>
          </PopoverTrigger>
          <PopoverContent align="end" className="w-auto p-3">
            <Suspense fallback={<Skeleton className="h-72 w-64" />}>
              <Calendar
                mode="single"
                autoFocus
                defaultMonth={day ? dayToDate(day) : undefined}
                selected={day ? dayToDate(day) : undefined}
                disabled={[
                  ...(min ? [{ before: dayToDate(min) }] : []),
                  ...(max ? [{ after: dayToDate(max) }] : []),
                ]}
                onSelect={(date) => {
                  setDraft(null)
                  // Picking the chosen day again means that day, not none.
                  if (date) onValueChange(dateToDay(date))
                  setOpen(false)
                }}
              />
            </Suspense>
          </PopoverContent>
        </Popover>
      </div>
      {problem && (
        <p id={problemId} role="alert" className="mt-1.5 text-destructive text-xs">
          {problem}
        </p>
      )}
    </div>
  )
}
