/*
 * Runs the search for unclosed trading days against a simulated IndexedDB, with a set clock and no
 * line. Each test starts from one cached closure, for a Thursday, and moves the clock, the weekly
 * closed days or the shift to see which later dates are reported. The last two tests go on to what
 * the till does with the answer: it asks for a decision, or drops a plan that is out of date.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { testTill } from '../till/testTill'
import { findMissedDays, resolveMissedDays, watchMissedDays, windowOfShift } from './missedDays'

vi.mock('@/core/backendClient', () => ({ backendClient: {} }))

beforeEach(async () => {
  // Timers stay real, so waits on the simulated database can finish.
  vi.useFakeTimers({ toFake: ['Date'] })
  // Without a line, findMissedDays answers from the cached closures and skips the refresh.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  localStorage.clear()
  // Thursday.
  const closure = {
    id: 'a',
    branch_id: 'branch',
    trading_date: '2026-03-05',
    closed_at: '2026-03-05T20:00:00Z',
  }
  await offlineStorage.set(STORES.DAY_END_CLOSURES_CACHE, closure)
})

/**
 * Trading dates follow South African time, two hours ahead of these UTC strings: 23:30Z on Friday
 * is already 01:30 on Saturday, yet that shift's night still counts as running.
 */
const FRIDAY_EVENING = '2026-03-06T16:00:00Z'
const MONDAY = '2026-03-09T06:00:00Z'

const closeOn = (...closed_weekdays: number[]) =>
  localStorage.setItem('tillora.tradingSchedule.branch', JSON.stringify({ closed_weekdays }))

it.each([
  ['a Friday night that goes on after midnight', '2026-03-06T23:30:00Z', FRIDAY_EVENING, null],
  ['the same shift once the night is over', '2026-03-07T03:00:00Z', FRIDAY_EVENING, ['2026-03-06']],
  ['the same shift on Sunday', '2026-03-08T08:00:00Z', FRIDAY_EVENING, ['2026-03-06', '2026-03-07']],
  ['Monday, after a weekend on which nobody closed the shop', MONDAY, MONDAY, ['2026-03-06', '2026-03-07']],
])('finds the days that nobody has closed: %s', async (_, now, openedAt, missed) => {
  vi.setSystemTime(now)
  closeOn(0)
  const till = testTill()
  till.change('shift', { cashSessionId: 'shift', openedAt })
  expect((await findMissedDays(till))?.missedDates ?? null).toEqual(missed)
})

it('does not blame the count of a Monday for a weekend on which the shop was closed', async () => {
  vi.setSystemTime('2026-03-09T15:00:00Z')
  // With Friday and Saturday closed, only Sunday the 8th is left over; closing weekday 0 as well
  // leaves nothing.
  closeOn(5, 6)
  const shift = { branchId: 'branch', openedAt: MONDAY } as Parameters<typeof windowOfShift>[0]
  expect(await windowOfShift(shift)).toMatchObject({ level: 'hard-lock', missedDays: ['2026-03-08'] })
  closeOn(5, 6, 0)
  expect(await windowOfShift(shift)).toMatchObject({ level: 'ok', missedDays: [] })
})

it.each([
  ['reopen', ['2026-03-06', '2026-03-07']],
  ['combined', undefined],
] as const)('keeps naming missed days that are still to be closed: %s', async (decision, missed) => {
  vi.setSystemTime(MONDAY)
  // A combined choice left in session storage would make the watcher return before it asks.
  sessionStorage.clear()
  closeOn(0)
  const till = testTill()
  till.change('shift', { cashSessionId: 'shift', openedAt: MONDAY })
  till.change('staff', { staffSessionStarted: true })
  const end = watchMissedDays(till)
  await vi.waitFor(() => expect(till.read().dialogs.missedDays).toBeDefined())
  till.close('missedDays', decision)
  // Reopening only shows a hint, so the plan stays on the shift; combining sets it to null, which
  // reads as undefined here.
  await vi.waitFor(() => expect(till.read().shift.missedDays?.missedDates).toEqual(missed))
  end()
})

it('begins no count for days that another till has closed since', async () => {
  vi.setSystemTime(MONDAY)
  closeOn(0)
  const till = testTill()
  till.change('shift', { cashSessionId: 'shift', openedAt: MONDAY })
  till.change('shift', { missedDays: await findMissedDays(till) })
  const closure = {
    id: 'b',
    branch_id: 'branch',
    trading_date: '2026-03-07',
    closed_at: '2026-03-09T05:00:00Z',
  }
  // Saturday is now closed an hour before the shift opened, so the plan noted above is stale and
  // the fresh search finds nothing to decide.
  await offlineStorage.set(STORES.DAY_END_CLOSURES_CACHE, closure)
  await resolveMissedDays(till)
  expect(till.read().shift.missedDays).toBeNull()
})
