import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { Clock, nextFriday } from './clock'
import { playEvening } from './evening'
import { faultsOf, longestWaits } from './eveningRules'
import { type MortalBackend, startMortalBackend } from './mortalBackend'

/** A short one that has shown a fault; `npm run drill` plays others, and longer ones. */
const SEEDS = process.env.DRILL_SEED
  ? Array.from(
      { length: Number(process.env.DRILL_SEEDS) || 1 },
      (_, at) => Number(process.env.DRILL_SEED) + at,
    )
  : [28]
const MINUTES = process.env.DRILL_SEED ? 20 : 3

let backend: MortalBackend
beforeAll(async () => {
  backend = await startMortalBackend()
  for (const method of ['warn', 'info', 'error'] as const) {
    if (!process.env.DRILL_TALK) vi.spyOn(console, method).mockImplementation(() => {})
  }
})
afterAll(() => backend.close())

it.each(SEEDS)(
  'an evening at three tills loses and doubles nothing, and the kitchen hears of all (seed %i)',
  async (seed) => {
    const evening = await playEvening(backend, new Clock(nextFriday()), seed, MINUTES)
    process.stdout.write(`Evening ${seed}: ${evening.guests.length} guests. ${longestWaits(evening)}\n`)
    expect(await faultsOf(backend.alive, evening)).toEqual([])
  },
  // Nothing in an evening depends on how fast it is played.
  30 * 60_000,
)
