/*
 * Reads a branch's online ordering settings, lets them be edited as a draft and saves them in one
 * go. The outer component loads, and the inner one holds the draft and mounts only once there is
 * data. The lines for days and blocked periods keep no state: they report the fields that changed,
 * and the form merges them into the draft. Faults are worked out from the draft on each render and
 * hold back saving. Unsaved work is protected either by the form itself or, through `guard`, by
 * whatever surrounds it.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, X } from 'lucide-react'
import { type RefObject, useEffect } from 'react'
import { Button } from '@/ui/Button'
import { Checkbox } from '@/ui/fields/Checkbox'
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Switch } from '@/ui/fields/Switch'
import { Alert } from '@/ui/page/Alert'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { useEdited } from '@/ui/record/useEdited'
import { askToDiscard, useLeaveGuard } from '@/ui/record/useLeaveGuard'
import { useSave } from '@/ui/record/useSave'
import {
  type BlockedPeriod,
  DAYS_OF_WEEK,
  faultsOf,
  newBlock,
  type OnlineDay,
  type OnlineOrdering as Ordering,
  readOnlineOrdering,
  saveOnlineOrdering,
} from './onlineOrdering'

/**
 * Only branchId is required. Without readOnly the form can be edited, and without `guard` it asks
 * by itself before the user leaves.
 */
interface OnlineOrderingProps {
  branchId: string
  /** `'said'` where the page around it has told why. */
  readOnly?: boolean | 'said'
  /**
   * Handed on to the save, in addition to the form's own refresh of 'branch-online-ordering'.
   */
  onSaved?: () => void
  /** Asks before typed work is thrown away; for the page or dialog around it, which has only one such question. */
  guard?: RefObject<(() => Promise<boolean>) | null>
}

/** When customers can fetch what they order by app or web. It is saved by itself, whichever page shows it. */
export function OnlineOrderingForm(props: OnlineOrderingProps) {
  // Data is looked at before the error, so a refetch that fails later leaves the form and its
  // draft standing. The error page appears only if nothing was ever loaded.
  const { data, error, refetch } = useQuery({
    queryKey: ['branch-online-ordering', props.branchId],
    queryFn: () => readOnlineOrdering(props.branchId),
  })
  // The key mounts a new form for another branch, so a draft can't be carried over from one branch
  // to the next.
  if (data) return <OrderingForm key={props.branchId} stored={data} {...props} />
  if (error) return <LoadError what="Online ordering" error={error} onRetry={refetch} />
  return <Skeleton className="h-80" />
}

/** Each day is changed by itself, whatever the others are like. */
const byDay = ({ days, ...ordering }: Ordering) => ({ ...ordering, days: Object.fromEntries(days.entries()) })
/**
 * Undoes byDay. Object.values lists whole-number keys in ascending order, so the days come back in
 * their old places whichever was changed last.
 */
const inWeek = ({ days, ...ordering }: ReturnType<typeof byDay>): Ordering => ({
  ...ordering,
  days: Object.values(days),
})

/**
 * Works with two shapes of the same draft: useEdited holds the days as an object keyed by place,
 * while the fields, faultsOf and the save use the array.
 */
function OrderingForm(props: OnlineOrderingProps & { stored: Ordering }) {
  const { stored, branchId, readOnly, onSaved, guard } = props
  const { value, isDirty, ...edited } = useEdited(byDay(stored), 'online ordering', branchId)
  const ordering = inWeek(value)
  // Lays the changes over the newest draft and turns it back into the keyed shape. Fields are
  // replaced whole: change({ isEnabled: false }) leaves days and blocks alone, but whoever changes
  // one day or block has to pass the full list.
  const change = (changes: Partial<Ordering>) => edited.change((now) => byDay({ ...inWeek(now), ...changes }))
  // The surrounding page finds a question in `guard` only while there are unsaved changes. The
  // cleanup empties it once the draft is clean again or the form goes away, so no one is asked
  // about work that no longer exists.
  useEffect(() => {
    if (!guard || !isDirty) return
    guard.current = askToDiscard
    return () => {
      guard.current = null
    }
  }, [guard, isDirty])
  const saving = useSave((sent: Ordering) => saveOnlineOrdering(branchId, sent), {
    success: 'Online ordering & collection slots saved',
    failure: 'Could not save online ordering settings',
    refresh: ['branch-online-ordering'],
    onSaved,
  })
  // As long as this list isn't empty, the faults are shown and the save button is disabled.
  const faults = faultsOf(ordering)
  // True only if not a single day has been saved. With one saved day the warning disappears, and
  // the others are still marked "Not configured" on their own lines.
  const isSuggested = ordering.days.every((day) => day.isSuggested)

  // The draft is settled only after the save has succeeded. After a failure it stays as typed and
  // still counts as changed, so it can be sent again.
  async function save() {
    if (await saving.attempt(ordering)) edited.settle()
  }

  // A disabled fieldset disables the native controls inside it, so the fields need no flag of
  // their own. Days are replaced with `with`, which copies the array and leaves the draft
  // untouched. Blocks are found by identity and not by content, so of two blocks with equal times
  // only the one edited or removed is affected.
  return (
    <fieldset disabled={Boolean(readOnly)} className="grid grid-cols-1 gap-4">
      {!guard && !readOnly && <LeaveGuard isDirty={isDirty} />}
      {readOnly === true && (
        <Alert title="View only — you don’t have permission to change online ordering settings for this branch." />
      )}
      <Section
        title="Online ordering & collection slots"
        note="Trading hours, the online collection window and how many app or web orders each time slot may take. Times are branch-local (Africa/Johannesburg). The window end is exclusive — the last bookable slot is one interval before it."
      >
        <Field
          inline
          label="Accept app & web orders"
          hint="When off, no collection times are offered to customers at all."
        >
          {(aria) => (
            <Switch
              {...aria}
              checked={ordering.isEnabled}
              onCheckedChange={(isEnabled) => change({ isEnabled })}
            />
          )}
        </Field>
        <div className="mt-3 grid grid-cols-2 gap-3 sm:grid-cols-4">
          {MINUTES.map(({ name, label, min, max }) => (
            <Field key={name} label={label}>
              {(aria) => (
                <NumberField
                  {...aria}
                  decimals={0}
                  min={min}
                  max={max}
                  value={ordering[name]}
                  onValueChange={(value) => change({ [name]: value })}
                />
              )}
            </Field>
          ))}
        </div>
      </Section>
      <Section title="Trading hours & online collection window">
        {isSuggested && (
          <Alert variant="warning" title="No trading hours are saved for this branch." className="mb-3">
            The times below are blank suggestions only — nothing is stored until you review them and save. A
            live app cannot offer collection times without real trading hours.
          </Alert>
        )}
        <div className="divide-y divide-hairline">
          {ordering.days.map((day, place) => (
            <DayLine
              key={DAYS_OF_WEEK[place]}
              name={DAYS_OF_WEEK[place]!}
              day={day}
              onChange={(changes) => change({ days: ordering.days.with(place, { ...day, ...changes }) })}
            />
          ))}
        </div>
      </Section>
      <Section
        title="Blocked periods (lunch closure, stocktake…)"
        action={
          !readOnly && (
            <Button
              variant="outline"
              size="sm"
              onClick={() => change({ blocks: [...ordering.blocks, newBlock()] })}
            >
              <Plus /> Add
            </Button>
          )
        }
      >
        {ordering.blocks.length === 0 && (
          <p className="text-muted-foreground">
            No blocked periods — every slot inside the online window is offered.
          </p>
        )}
        <div className="grid gap-3">
          {ordering.blocks.map((block) => (
            <BlockLine
              key={block.id}
              block={block}
              onChange={(changes) =>
                change({
                  blocks: ordering.blocks.map((other) =>
                    other === block ? { ...block, ...changes } : other,
                  ),
                })
              }
              onRemove={() => change({ blocks: ordering.blocks.filter((other) => other !== block) })}
            />
          ))}
        </div>
      </Section>
      {!readOnly && (
        <div className="grid justify-items-start gap-3">
          {faults.length > 0 && (
            <ul role="alert" className="list-disc pl-5 text-destructive">
              {faults.map((fault) => (
                <li key={fault}>{fault}</li>
              ))}
            </ul>
          )}
          <Button disabled={saving.isPending || faults.length > 0} onClick={save}>
            {saving.isPending ? 'Saving...' : 'Save online ordering settings'}
          </Button>
        </div>
      )}
    </fieldset>
  )
}

/** Where nothing around the form asks. */
function LeaveGuard({ isDirty }: { isDirty: boolean }) {
  // A hook can't be called conditionally, but a component can be rendered conditionally. That is
  // why this one exists: the form leaves it out when it is read-only or when `guard` is given,
  // which would otherwise lead to two questions.
  useLeaveGuard(isDirty)
  return null
}

/**
 * Each name is a key of the settings, used both to read the value and to write it back; `as const`
 * keeps the names exact enough for that. An undefined `max` sets no upper limit. The list stands
 * below the form but is read only at render, when the module has been fully evaluated.
 */
const MINUTES = [
  { name: 'prepMinutes', label: 'Prep time (min)', min: 0, max: undefined },
  { name: 'cutoffMinutes', label: 'Cut-off (min)', min: 0, max: undefined },
  { name: 'slotMinutes', label: 'Slot interval (5–120)', min: 5, max: 120 },
  { name: 'ordersPerSlot', label: 'Orders per slot (1–100)', min: 1, max: 100 },
] as const

/**
 * The line owns nothing: it draws `day` and reports edits.
 */
interface DayLineProps {
  /**
   * Given twice on the line: as the legend for screen readers, and as visible text hidden from
   * them so that it isn't read out again.
   */
  name: string
  day: OnlineDay
  /**
   * Gets only the fields that changed; the form lays them over the rest of the day.
   */
  onChange: (changes: Partial<OnlineDay>) => void
}

/**
 * The last time is exclusive, hence its label: with a window ending at 17:00 and slots of 15
 * minutes, the last one that can be booked is 16:45.
 */
const TIMES = [
  { name: 'opensAt', label: 'Opens' },
  { name: 'closesAt', label: 'Closes' },
  { name: 'firstOnline', label: 'Online collection opens' },
  { name: 'lastOnline', label: 'Window ends (no slot at this time)' },
] as const

/**
 * Ticking "Closed" changes only isClosed. The times and the online switch are disabled but keep
 * their values, so they are back when the day is opened again. An empty limit of orders shows
 * "default" as its placeholder.
 */
function DayLine({ name, day, onChange }: DayLineProps) {
  return (
    <fieldset className="grid grid-cols-2 items-end gap-x-3 gap-y-2 py-3 sm:grid-cols-[6.5rem_repeat(4,minmax(0,1fr))_5.5rem_auto]">
      <legend className="sr-only">{name}</legend>
      <div className="grid content-end gap-1 self-stretch max-sm:col-span-2 max-sm:flex max-sm:items-center max-sm:gap-4">
        <p aria-hidden className="font-medium">
          {name}
          {day.isSuggested && <span className="block text-destructive text-xs">Not configured</span>}
        </p>
        <Field inline label="Closed">
          {(aria) => (
            <Checkbox
              {...aria}
              checked={day.isClosed}
              onCheckedChange={(checked) => onChange({ isClosed: checked === true })}
            />
          )}
        </Field>
      </div>
      {TIMES.map(({ name, label }) => (
        <Field key={name} label={label}>
          {(aria) => (
            <Input
              {...aria}
              type="time"
              disabled={day.isClosed}
              value={day[name]}
              onValueChange={(time) => onChange({ [name]: time })}
            />
          )}
        </Field>
      ))}
      <Field label="Orders/slot">
        {(aria) => (
          <NumberField
            {...aria}
            decimals={0}
            min={1}
            max={100}
            placeholder="default"
            value={day.maxOrders}
            onValueChange={(maxOrders) => onChange({ maxOrders })}
          />
        )}
      </Field>
      <Field inline label="Online" className="min-h-control">
        {(aria) => (
          <Switch
            {...aria}
            disabled={day.isClosed}
            checked={day.isOnline}
            onCheckedChange={(isOnline) => onChange({ isOnline })}
          />
        )}
      </Field>
    </fieldset>
  )
}

/**
 * The select works with strings, so the place of a day in DAYS_OF_WEEK becomes its value: place 2
 * is offered as "2", and BlockLine turns it back into the number 2.
 */
const DAY_OPTIONS = DAYS_OF_WEEK.map((label, day) => ({ value: String(day), label }))

interface BlockLineProps {
  block: BlockedPeriod
  /**
   * Gets one changed field at a time; the form keeps the others, the id among them.
   */
  onChange: (changes: Partial<BlockedPeriod>) => void
  /**
   * Takes the block out of the draft only; it is stored with the next save.
   */
  onRemove: () => void
}

/**
 * Every input shows a value from `block` and sends its own field back. Choosing the option "3",
 * for instance, reports { day: 3 } and leaves times and label as they were.
 */
function BlockLine({ block, onChange, onRemove }: BlockLineProps) {
  return (
    <div className="grid grid-cols-2 items-end gap-3 sm:grid-cols-[9rem_7rem_7rem_minmax(0,1fr)_auto]">
      <Field label="Day" className="max-sm:col-span-2">
        {(aria) => (
          <Select
            {...aria}
            options={DAY_OPTIONS}
            value={String(block.day)}
            onValueChange={(day) => onChange({ day: Number(day) })}
          />
        )}
      </Field>
      <Field label="From">
        {(aria) => (
          <Input
            {...aria}
            type="time"
            value={block.startsAt}
            onValueChange={(startsAt) => onChange({ startsAt })}
          />
        )}
      </Field>
      <Field label="To">
        {(aria) => (
          <Input
            {...aria}
            type="time"
            value={block.endsAt}
            onValueChange={(endsAt) => onChange({ endsAt })}
          />
        )}
      </Field>
      <Field label="Label">
        {(aria) => (
          <Input
            {...aria}
            maxLength={120}
            placeholder="Lunch closure"
            value={block.label}
            onValueChange={(label) => onChange({ label })}
          />
        )}
      </Field>
      <Button variant="ghost" size="icon" aria-label="Remove" onClick={onRemove}>
        <X />
      </Button>
    </div>
  )
}
