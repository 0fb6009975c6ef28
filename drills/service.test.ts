/*
 * Plays one evening per seed, one after another on a backend that all seeds share, and fails a
 * seed when faultsOf returns a line for it.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { Clock, nextFriday } from './clock'
import { type MortalBackend, startMortalBackend } from './mortalBackend'
import { playService } from './service'
import { faultsOf } from './serviceRules'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'

const SEEDS = seedsToPlay(1, 1)
/**
 * Counted on the drill's clock: so long the tills go on serving.
 */
const MINUTES = isLong ? 10 : 3

let backend: MortalBackend
beforeAll(async () => {
  backend = await startMortalBackend()
  hushApplication()
})
afterAll(() => backend.close())

it.each(SEEDS)(
  'three tills at the same tables bill and cook each dish once (seed %i)',
  async (seed) => {
    const service = await playService(backend, new Clock(nextFriday()), seed, MINUTES)
    const { rungUp, takings, story } = service
    process.stdout.write(`Service ${seed}: ${rungUp.dishes.length} dishes, ${takings.length} bills\n`)
    const faults = await faultsOf(backend.alive, service)
    // Has to come before the expect, which throws. It goes straight to stdout because
    // hushApplication may have silenced the console.
    if (faults.length > 0) process.stdout.write(`${[...story, ...faults].join('\n')}\n`)
    expect(faults).toEqual([])
  },
  MOST_MS,
)
