/*
 * Checks which rule closes a day and with what wording, how the coming closed days are listed, and
 * that the override flag in localStorage is matched exactly.
 */
import { expect, it } from 'vitest'
import { hasLocalTradingOverride } from './tradingDayOverride'
import { describeClosedDay, isClosedOnDate, upcomingClosedDays } from './tradingSchedule'

/**
 * The entries overlap on purpose. The 22nd is a Sunday and also a listed date, and the weekday
 * wins; the 26th lies in two ranges, and the first in the list wins. The range without an end
 * closes nothing, or the 23rd and the 28th would be closed too.
 */
const schedule = {
  branch_id: 'b',
  tenant_id: 't',
  closed_weekdays: [0],
  closed_dates: ['2024-12-16', '2024-12-22'],
  closed_ranges: [
    { from: '2024-12-01', to: null },
    { from: '2024-12-24', to: '2024-12-26', reason: 'Holidays' },
    { from: '2024-12-26', to: '2024-12-27' },
  ],
}

it.each([
  ['2024-12-22', 'Closed every Sunday'],
  ['2024-12-16', 'Closed on 2024-12-16'],
  ['2024-12-23', ''],
  ['2024-12-26', 'Closed 2024-12-24 → 2024-12-26 (Holidays)'],
  ['2024-12-27', 'Closed 2024-12-26 → 2024-12-27'],
  ['2024-12-28', ''],
])('%s: "%s"', (date, reason) => {
  expect(describeClosedDay(schedule, date)).toBe(reason)
  expect(isClosedOnDate(schedule, date)).toBe(reason !== '')
})

it('lists the Sundays to come, and trades every day without a schedule', () => {
  const sundays = { branch_id: 'b', tenant_id: 't', closed_weekdays: [0] }
  // The 60 days run from Saturday 2 March to 30 April and hold the Sundays from 3 March to 28
  // April.
  expect(upcomingClosedDays(sundays, 60, '2024-03-02')).toHaveLength(9)
  expect(upcomingClosedDays(null, 60)).toEqual([])
  expect(isClosedOnDate(null)).toBe(false)
})

it('opens a closed day by exactly the flag that a manager sets', () => {
  localStorage.setItem('tillora.tradingOverride.b.2024-12-22', 'true')
  expect(hasLocalTradingOverride('b', '2024-12-22')).toBe(false)
  localStorage.setItem('tillora.tradingOverride.b.2024-12-22', '1')
  expect(hasLocalTradingOverride('b', '2024-12-22')).toBe(true)
  expect(hasLocalTradingOverride('b', '2024-12-23')).toBe(false)
})
