import { expect, it } from 'vitest'
import { floorDaysAt } from './floorDays'

const FRIDAY = '2027-01-01'
const SATURDAY = '2027-01-02'

it.each([
  ['00:30', FRIDAY, { guests: FRIDAY, evening: FRIDAY }],
  // The last task of the evening is to close the day, and then it still has to be ticked.
  ['00:45', SATURDAY, { guests: SATURDAY, evening: FRIDAY }],
  ['09:00', '2026-12-30', { guests: '2026-12-30', evening: '2026-12-30' }],
  // Nobody has closed Friday, and the evening's first shift hasn't begun.
  ['17:00', FRIDAY, { guests: SATURDAY, evening: SATURDAY }],
])('at %s, with the branch trading on %s', (time, running, days) => {
  expect(floorDaysAt(new Date(`${SATURDAY}T${time}:00+02:00`), running)).toEqual({ today: SATURDAY, ...days })
})
