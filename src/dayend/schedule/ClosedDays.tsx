/*
 * Renders the editors for closed weekdays, single closed dates and closed date ranges. The lists
 * are controlled: each comes in as value, and a change goes out through onChange as a new array,
 * so the array that came in stays as it was. Only an entry still being typed lives in local state,
 * and it joins the list through add, called by the button or by Enter. Nothing is stored here;
 * that is up to whoever passes onChange.
 */
import { X } from 'lucide-react'
import { useState } from 'react'
import type { TradingDate } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { notify } from '@/ui/layers/toast'
import { dayLabel } from '../hub/dayEnds'
import { WEEKDAY_OPTIONS } from '../tradingSchedule'

/** The three lists of a trading schedule: each shows what is in it and adds to it. */
interface ListProps<Entry> {
  value: Entry[]
  onChange: (value: Entry[]) => void
}

export function ClosedWeekdays({ value, onChange }: ListProps<number>) {
  // Without a comparer, sort() compares the numbers as text, which keeps their order as long as
  // each is a single digit. With value [1, 6], toggling 3 gives [1, 3, 6] and toggling 6 gives
  // [1].
  const toggled = (weekday: number) =>
    value.includes(weekday) ? value.filter((each) => each !== weekday) : [...value, weekday].sort()
  return (
    <div className="flex flex-wrap gap-1 sm:col-span-6">
      {WEEKDAY_OPTIONS.map(({ value: weekday, short, label }) => (
        <Button
          key={weekday}
          type="button"
          variant="outline"
          aria-label={`Closed every ${label}`}
          aria-pressed={value.includes(weekday)}
          className="px-3 aria-pressed:border-foreground aria-pressed:bg-foreground aria-pressed:text-background"
          onClick={() => onChange(toggled(weekday))}
        >
          {short}
        </Button>
      ))}
    </div>
  )
}

export function ClosedDates({ value, onChange }: ListProps<TradingDate>) {
  const [date, setDate] = useState('')
  function add() {
    // Enter reaches add even while the button is disabled, so an empty field has to be turned away
    // here too.
    if (!date) return
    // A date is both the key of its list item and what removal filters by, so a date held twice
    // would share a key and vanish as a pair. The field keeps its text after the notice.
    if (value.includes(date)) return void notify.info('Already added')
    // This sorts as text, which is calendar order only while dates are written year first, with
    // padded months and days.
    onChange([...value, date].sort())
    setDate('')
  }
  return (
    <div className="grid gap-3 sm:col-span-6">
      {value.length === 0 && <p className="text-muted-foreground">No specific dates added.</p>}
      <ul className="flex flex-wrap gap-2 empty:hidden">
        {value.map((each) => (
          <li key={each} className="flex items-center rounded-md border pl-2.5 tabular-nums">
            {dayLabel(each)}
            <Remove
              name={dayLabel(each)}
              onRemove={() => onChange(value.filter((other) => other !== each))}
            />
          </li>
        ))}
      </ul>
      <div className="flex items-end gap-2">
        <Field label="Add date">
          {(aria) => <DateField {...aria} value={date} onValueChange={setDate} onKeyDown={onEnter(add)} />}
        </Field>
        <Button type="button" variant="outline" disabled={!date} onClick={add}>
          Add
        </Button>
      </div>
    </div>
  )
}

export interface Range {
  from: string
  to: string
  /**
   * Left out, not stored as an empty text, when none was given.
   */
  reason?: string
}

/**
 * Shared as both the starting and the cleared state. That works because edits spread it into a new
 * object and never write into it.
 */
const NO_RANGE = { from: '', to: '', reason: '' }

export function ClosedRanges({ value, onChange }: ListProps<Range>) {
  const [range, setRange] = useState(NO_RANGE)
  const { from, to, reason } = range
  function add() {
    if (!from || !to) return
    // Compares text, so both ends need the same year-first form. Equal ends pass: that is a range
    // of one day.
    if (from > to) return void notify.error('"From" date must be on or before "To"')
    // A reason of blanks only counts as none, and the key is then left out. Ranges stay in the
    // order they were added and may repeat or overlap, which is why one is removed by its place
    // and not by its content.
    onChange([...value, reason.trim() ? { from, to, reason: reason.trim() } : { from, to }])
    setRange(NO_RANGE)
  }
  return (
    <div className="grid gap-3 sm:col-span-6">
      {value.length === 0 && <p className="text-muted-foreground">No ranges added.</p>}
      <ul className="divide-y divide-hairline empty:hidden">
        {value.map((each, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two ranges may be the same
          <li key={place} className="flex items-center justify-between">
            <span className="tabular-nums">
              {dayLabel(each.from)} → {dayLabel(each.to)}
              {each.reason && ` — ${each.reason}`}
            </span>
            <Remove
              name={`${each.from} → ${each.to}`}
              onRemove={() => onChange(value.filter((_, other) => other !== place))}
            />
          </li>
        ))}
      </ul>
      <div className="grid items-end gap-2 sm:grid-cols-2">
        <Field label="From">
          {(aria) => (
            <DateField
              {...aria}
              value={from}
              onValueChange={(next) => setRange({ ...range, from: next })}
              onKeyDown={onEnter(add)}
            />
          )}
        </Field>
        <Field label="To">
          {(aria) => (
            <DateField
              {...aria}
              value={to}
              onValueChange={(next) => setRange({ ...range, to: next })}
              onKeyDown={onEnter(add)}
            />
          )}
        </Field>
        <Field label="Reason (optional)">
          {(aria) => (
            <Input
              {...aria}
              value={reason}
              placeholder="Public holidays, stocktake…"
              onValueChange={(next) => setRange({ ...range, reason: next })}
              onEnter={add}
            />
          )}
        </Field>
        <Button
          type="button"
          variant="outline"
          className="justify-self-start"
          disabled={!from || !to}
          onClick={add}
        >
          Add range
        </Button>
      </div>
    </div>
  )
}

/** Else Enter would save the schedule without the date that was just typed. */
const onEnter = (add: () => void) => (event: { key: string; preventDefault: () => void }) => {
  if (event.key !== 'Enter') return
  event.preventDefault()
  add()
}

/**
 * The icon has no text, so the name in aria-label is what tells one remove button from the next
 * for a screen reader. Its type keeps a click from submitting the form around it.
 */
const Remove = ({ name, onRemove }: { name: string; onRemove: () => void }) => (
  <Button
    type="button"
    variant="ghost"
    size="icon"
    className="size-control-sm text-muted-foreground"
    aria-label={`Remove ${name}`}
    onClick={onRemove}
  >
    <X />
  </Button>
)
