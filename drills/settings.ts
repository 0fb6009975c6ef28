import { vi } from 'vitest'

/** Played by `npm run drill`, which has time for long evenings. */
export const isLong = process.env.DRILL_SEED !== undefined

/** Nothing in a drill depends on how fast it is played: a busy machine must not make a fault of it. */
export const MOST_MS = (isLong ? 30 : 10) * 60_000

/** Those that `npm run drill` asks for. `npm test` plays the same few each time: what chance finds is no news of a change. */
export function seedsToPlay(count: number, known = 1): number[] {
  const first = Number(process.env.DRILL_SEED) || known
  return Array.from({ length: Number(process.env.DRILL_SEEDS) || count }, (_, at) => first + at)
}

/** The application speaks of each failure that a drill provokes. With `DRILL_TALK=1` it is heard. */
export function hushApplication(): void {
  if (process.env.DRILL_TALK) return
  for (const method of ['warn', 'info', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation(() => {})
  }
}
