/*
 * Plays one night of kitchen printing for each seed on a shared test backend, then holds the rows
 * of print_jobs against the text of the slips that came out. A seed passes when no job is left
 * unfinished, no dish is lost and none is on paper twice without a mark. The story of the night is
 * written out only after faults or with DRILL_TALK set.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { slipText } from '@/printing/paper/printedSlip'
import { type Backend, startTestBackend } from '../backend/testing'
import { Clock, nextFriday } from './clock'
import { type Night, playPrinting } from './printing'
import { hushApplication, isLong, MOST_MS, seedsToPlay } from './settings'

const SEEDS = seedsToPlay(1, 1)
const MINUTES = isLong ? 15 : 4

let backend: Backend
beforeAll(async () => {
  backend = await startTestBackend()
  hushApplication()
})
afterAll(() => backend.close())

async function faultsOf({ shop, dishes, paper }: Night): Promise<string[]> {
  const { rows: jobs } = await backend.context.db.query<{ status: string; payload: string }>(
    `select status, payload #>> '{}' as payload from print_jobs where branch_id = $1`,
    [shop.tenant.branchId],
  )
  const slips = paper.map((print) => slipText(print, 32))
  const faults = jobs.flatMap(({ status }) =>
    ['printed', 'cancelled', 'failed'].includes(status) ? [] : `a slip is still ${status}`,
  )
  for (const dish of dishes) {
    // Dish names end in a dot, so "#1." is not found on the slip of "#12.".
    const on = slips.filter((slip) => slip.includes(dish))
    // Marked copies may come out in any number. Two slips of which one is marked give 1 here,
    // which is no fault.
    const unmarked = on.filter((slip) => !slip.includes('POSSIBLE COPY')).length
    if (unmarked > 1) faults.push(`${dish} was ordered ${unmarked} times`)
    const isKnown = jobs.some(
      ({ status, payload }) => ['failed', 'cancelled'].includes(status) && payload.includes(dish),
    )
    if (on.length === 0 && !isKnown) faults.push(`nobody knows of ${dish}`)
  }
  return faults
}

it.each(SEEDS)(
  'each dish stands on paper, among the failures or among the cancelled, and unmarked once (seed %i)',
  async (seed) => {
    const night = await playPrinting(backend, new Clock(nextFriday()), seed, MINUTES)
    const faults = await faultsOf(night)
    process.stdout.write(`Printing ${seed}: ${night.dishes.length} dishes, ${night.paper.length} slips\n`)
    if (faults.length > 0 || process.env.DRILL_TALK) {
      process.stdout.write(`${[...night.story, ...faults].join('\n')}\n`)
    }
    expect(faults).toEqual([])
  },
  MOST_MS,
)
