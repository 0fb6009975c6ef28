/*
 * Plays one seeded evening after another against a single shared backend, then expects no fault in
 * the tables, paper and notices it left.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { Clock, nextFriday } from './clock'
import { playEvening } from './evening'
import { faultsOf, longestWaits } from './eveningRules'
import { type MortalBackend, startMortalBackend } from './mortalBackend'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'

const SEEDS = seedsToPlay(1, 28)
/**
 * At 3, play starts 417.5 minutes after nextFriday(): playEvening sleeps one minute before
 * trading, so minute 420 falls halfway through.
 */
const MINUTES = isLong ? 20 : 3
/** Midnight comes in the middle of it. */
const begins = () => nextFriday() + (7 * 60 - 1 - MINUTES / 2) * 60_000

let backend: MortalBackend
beforeAll(async () => {
  backend = await startMortalBackend()
  hushApplication()
})
afterAll(() => backend.close())

it.each(SEEDS)(
  'an evening past midnight at three tills loses and doubles nothing, and the kitchen hears of all (seed %i)',
  async (seed) => {
    const evening = await playEvening(backend, new Clock(begins()), seed, MINUTES)
    // Written before the check, so the waits show even when that fails.
    process.stdout.write(`Evening ${seed}: ${evening.guests.length} guests. ${longestWaits(evening)}\n`)
    expect(await faultsOf(backend.alive, evening)).toEqual([])
  },
  MOST_MS,
)
