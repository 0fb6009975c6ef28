/** The same seed draws the same events again. */
export interface Random {
  seed: number
  /** Below the limit. */
  upTo(limit: number): number
  chance(probability: number): boolean
  pick<Item>(items: readonly Item[]): Item
}

/** Mulberry32. */
export function randomFrom(seed: number): Random {
  let state = seed
  const next = () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
  const upTo = (limit: number) => Math.floor(next() * limit)
  return {
    seed,
    upTo,
    chance: (probability) => next() < probability,
    pick: (items) => items[upTo(items.length)]!,
  }
}

/** For somebody who acts while others do: what he draws must not hang on their order. */
export const fork = (random: Random) => randomFrom(random.upTo(2 ** 31))
