/*
 * Gives the readiness check a branch with nothing amiss and then variations of it, comparing
 * issues and warnings word for word. Each row overrides just the fields it names, so a finding
 * comes from those. The messages are written out again here, so a change of wording has to be made
 * in both places.
 */
import { expect, it } from 'vitest'
import { allChecksReady, evaluateSchedulingReadiness, type SchedulingInput } from './schedulingReadiness'

/**
 * The start has no seconds and the end has them, so both forms of a time pass through the check.
 */
const monday = { day_of_week: 1, is_enabled: true, starts_at: '09:00', ends_at: '17:00:00' }
const ready: SchedulingInput = {
  branchId: 'b',
  branchName: 'Cape Town',
  settings: { is_enabled: true, slot_interval_minutes: 15, default_max_orders_per_slot: 5 },
  tradingHours: [{ day_of_week: 1, is_closed: false }],
  collectionWindows: [monday, { ...monday, starts_at: '18:00' }],
}
/**
 * Takes unknown values and casts them, so that a row can pass a number as text, which the column
 * types would rule out.
 */
const withSettings = (slot_interval_minutes: unknown, default_max_orders_per_slot: unknown = 5) => ({
  settings: { is_enabled: true, slot_interval_minutes, default_max_orders_per_slot } as never,
})

const NO_HOURS = 'No trading hours saved for this branch — collection times cannot be validated.'
const SHUT = 'Every saved trading day is marked closed — no collection times can be offered.'
const NO_WINDOW = 'No enabled online collection windows.'
const INTERVAL = 'Slot interval must be a whole number between 5 and 120 minutes.'
const CAPACITY = 'Default orders per slot must be a whole number between 1 and 100.'
const FULL_DAY =
  'Some collection windows run the full day (00:00–23:59) — these look like temporary test values.'
const NOT_ACCEPTING = 'This branch is not currently accepting app or web orders.'

it.each<[string, Partial<SchedulingInput>, string[], string[]?]>([
  ['a branch with all it needs', {}, []],
  [
    'a branch that nobody has set up',
    { settings: null, tradingHours: null, collectionWindows: null },
    [NO_HOURS, NO_WINDOW, 'Slot interval not configured.', 'Default orders per slot not configured.'],
    [NOT_ACCEPTING],
  ],
  ['one that is closed all week', { tradingHours: [{ day_of_week: 1, is_closed: true }] }, [SHUT]],
  ['windows that are off', { collectionWindows: [{ ...monday, is_enabled: false }] }, [NO_WINDOW]],
  ['slots of 4 minutes, and none', withSettings(4, 0), [INTERVAL, CAPACITY]],
  ['slots of 7.5 minutes, and 101', withSettings(7.5, 101), [INTERVAL, CAPACITY]],
  ['the widest limits', withSettings(120, 100), []],
  ['a number that came as a text', withSettings('15'), ['Slot interval not configured.']],
  [
    'a window that never closes',
    { collectionWindows: [{ ...monday, starts_at: '0:00', ends_at: '23:59:00' }] },
    [],
    [FULL_DAY],
  ],
  ['one that closes a minute early', { collectionWindows: [{ ...monday, ends_at: '23:58' }] }, []],
])('judges %s', (_, more, issues, warnings = []) => {
  // Readiness is expected from the issues alone: the window that never closes brings a warning and
  // is still ready.
  const result = evaluateSchedulingReadiness({ ...ready, ...more })
  expect(result).toMatchObject({ issues, warnings, ready: issues.length === 0 })
})

it('is ready only with a branch, and names each day once', () => {
  const result = evaluateSchedulingReadiness(ready)
  // Both windows of the ready branch lie on day 1, which must come out once.
  expect(result.enabledWindowDays).toEqual([1])
  // The empty list needs its own case, since every() is true for an array without elements.
  expect([allChecksReady([result]), allChecksReady([])]).toEqual([true, false])
})
