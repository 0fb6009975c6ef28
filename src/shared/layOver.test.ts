/*
 * Each row hands layOver a common start, one person's version and what others have made of it
 * meanwhile, then compares the merge, including the order of list entries.
 */
import { expect, it } from 'vitest'
import { layOver } from './layOver'

// In the last row ids are ignored: entry 7 has the content of the removed entry 1 and goes, while
// day 3 was not in the start and stays.
it.each<[string, unknown, unknown, unknown, unknown]>([
  [
    'another field',
    { on: true, minutes: 20 },
    { on: true, minutes: 30 },
    { on: false, minutes: 20 },
    { on: false, minutes: 30 },
  ],
  ['the same field: his stands', { minutes: 20 }, { minutes: 30 }, { minutes: 25 }, { minutes: 30 }],
  ['what he left alone', { notes: 'a', extra: 1 }, { notes: 'a', extra: 1 }, { notes: 'b' }, { notes: 'b' }],
  ['another entry', ['sell', 'void'], ['sell', 'void', 'refund'], ['sell'], ['sell', 'refund']],
  ['the same entry', ['sell'], ['sell', 'void'], ['void', 'sell'], ['void', 'sell']],
  ['what he took out', ['sell', 'void'], ['sell'], ['sell', 'void', 'refund'], ['sell', 'refund']],
  [
    'entries that were written anew',
    [{ id: 1, day: 2 }],
    [],
    [
      { id: 7, day: 2 },
      { id: 8, day: 3 },
    ],
    [{ id: 8, day: 3 }],
  ],
])('lays what somebody has changed over what others have changed: %s', (_, before, his, now, expected) => {
  expect(layOver(before, his, now)).toEqual(expected)
})
