import { TimeoutError, withTimeout } from '@/shared/withTimeout'

/**
 * How long somebody at a till waits for an answer that the device can do without. Judging a code in its place takes 100
 * to 200 ms on a till's processor, and more than a second in all is felt by the queue of customers.
 */
const PATIENCE_MS = 800

/** A line that hangs does so for minutes. Nobody waits for it again meanwhile, where the device knows as well. */
const HANGS_FOR_MS = 2 * 60_000

/** By the page's own time, which nobody sets. */
let hungAt = Number.NEGATIVE_INFINITY

export const isLineHanging = (): boolean => performance.now() - hungAt < HANGS_FOR_MS

/** Waits for an answer as long as a customer may. The request itself goes on, and what it asks for may still happen. */
export async function answerInTime<Answer>(asking: Promise<Answer>): Promise<Answer> {
  try {
    return await withTimeout(asking, PATIENCE_MS)
  } catch (error) {
    if (error instanceof TimeoutError) {
      hungAt = performance.now()
      error.message = 'The server timed out'
    }
    throw error
  }
}
