/*
 * Fills the closure store of an in-memory IndexedDB, then checks the shift numbering, the filter
 * for queued closures and the printed label.
 */
import 'fake-indexeddb/auto'
import { expect, it } from 'vitest'
import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { formatShiftLabel, getQueuedShiftClosures, nextShiftNumber } from './terminalShiftClosures'

it('numbers the shifts of one terminal and day, and keeps every closure queued that did not arrive', async () => {
  const closure = { branch_id: 'b', terminal_id: 't', trading_date: '2026-12-31', status: 'synced' }
  // Closures 1 and 2 alone share branch, terminal and day, so the next number is 3, and the failed
  // one still uses up its number. The 8 and the 9 belong to another terminal and another day.
  await offlineStorage.bulkSet(STORES.TERMINAL_SHIFT_CLOSURES, [
    { ...closure, client_closure_id: '1', shift_number: 1 },
    { ...closure, client_closure_id: '2', shift_number: 2, status: 'failed' },
    { ...closure, client_closure_id: '3', shift_number: 8, terminal_id: 'other' },
    { ...closure, client_closure_id: '4', shift_number: 9, trading_date: '2027-01-01' },
  ])
  expect(await nextShiftNumber('b', 't', '2026-12-31')).toBe(3)
  expect(await nextShiftNumber('b', 't', '2027-01-02')).toBe(1)
  // Without a terminal the answer is 1 before the store is even read.
  expect(await nextShiftNumber('b', null, '2026-12-31')).toBe(1)
  expect((await getQueuedShiftClosures()).map(({ client_closure_id }) => client_closure_id)).toEqual(['2'])
})

it('labels shifts as they are printed', () => {
  expect(formatShiftLabel(2, '2024-03-01')).toBe('Shift 2 - 01/03/24')
  expect(formatShiftLabel(2, '20240301')).toBe('Shift 2')
})
