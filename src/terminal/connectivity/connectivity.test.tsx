/*
 * Checks when failed probes amount to an outage, how uploads are put into words, and when a
 * terminal counts as stale and what its banner then says. Fake time lets minutes and days pass at
 * once.
 */
import { render, screen } from '@testing-library/react'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { DrainReport } from '../queue/drainAll'
import { ConnectionJudge } from './connectionState'
import { describeUploads } from './reconnectSync'
import { SyncStalenessBanner } from './SyncStalenessBanner'
import { isSyncStale, markSyncSuccess } from './syncStaleness'

const DAY_MS = 86_400_000
const MINUTE_MS = 60_000

beforeEach(() => {
  localStorage.clear()
  // The clock also stands still between marking a sync and asking about it, without which "exactly
  // three days" would already be a little more.
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

describe('an outage', () => {
  // Runs checks until the listed probes are used up, and returns the verdict of each. It empties
  // the array it is given, so callers pass a copy of one they need again.
  async function judged(probes: boolean[], everyMs: number) {
    const judge = new ConnectionJudge(async () => probes.shift() ?? false)
    const seen: boolean[] = []
    while (probes.length > 0) {
      // Not awaited yet: after a failure the check waits two seconds of fake time, which pass only
      // with the next line.
      const checking = judge.check()
      await vi.advanceTimersByTimeAsync(2_000)
      seen.push(await checking)
      await vi.advanceTimersByTimeAsync(everyMs)
    }
    return seen
  }

  it('is not a probe that fails and passes two seconds later', async () => {
    expect(await judged([false, true, true], 10 * MINUTE_MS)).toEqual([true, true])
  })

  it('begins only after five failures and five minutes without an answer, and ends with the first', async () => {
    // Every failed check probes a second time until the fifth has failed.
    const outage = Array<boolean>(9).fill(false)
    // Four checks use two probes each and the fifth one, nine in all. The fifth failure comes 48
    // seconds in, within the five minutes of grace, so the terminal still counts as online.
    expect(await judged([...outage], 10_000)).toEqual([true, true, true, true, true])
    // Here checks start 122 seconds apart, so the fifth comes after 488 seconds, past the grace.
    expect(await judged([...outage, true], 2 * MINUTE_MS)).toEqual([true, true, true, true, false, true])
  })
})

it('tells what was uploaded, the sales first', () => {
  const nothing = { synced: 0, failed: 0 }
  const report = {
    sessions: nothing,
    sales: { synced: 1 },
    cashUps: nothing,
    payouts: { synced: 2 },
    shiftClosures: nothing,
    closures: nothing,
    heldOrders: nothing,
  } as unknown as DrainReport
  // Kinds with nothing synced are left out, and the noun follows the number.
  expect(describeUploads(report)).toBe('1 sale + 2 drawer pay-outs')
})

describe('a terminal is stale', () => {
  // A limit of '0' or 'abc' falls back to three days; taken as zero, '0' would make two days
  // stale.
  it.each([
    ['exactly three days', 3 * DAY_MS, null, false],
    ['a millisecond more', 3 * DAY_MS + 1, null, true],
    ['a time that lies ahead', -DAY_MS, null, false],
    ['a limit of its own', 1.5 * DAY_MS, '1', true],
    ['a limit that is none', 2 * DAY_MS, '0', false],
    ['a limit that is no number', 2 * DAY_MS, 'abc', false],
  ])('after %s', (_, age, limit, stale) => {
    if (limit) localStorage.setItem('tillora.sync.maxStaleDays', limit)
    markSyncSuccess(Date.now() - age)
    expect(isSyncStale()).toBe(stale)
  })

  it.each([
    [null, 'This terminal has never synced with the cloud', true],
    [3.5, 'Last successful sync was 3.5 days ago', false],
    [6.5, 'Last successful sync was 6.5 days ago', true],
  ])('and says so after %s days', (days, headline, severe) => {
    // Null marks nothing, which leaves a terminal that has never synced.
    if (days) markSyncSuccess(Date.now() - days * DAY_MS)
    render(<SyncStalenessBanner />)
    expect(screen.getByText(headline)).toBeVisible()
    expect(Boolean(screen.queryByText(/Contact support if the issue persists\./))).toBe(severe)
  })
})
