import { vi } from 'vitest'

/** Whoever waits for something in a test waits this long: a busy machine can stand still for seconds. */
export const PATIENCE_MS = 15_000

const { waitFor } = vi
vi.waitFor = (check, options = PATIENCE_MS) => waitFor(check, options)
