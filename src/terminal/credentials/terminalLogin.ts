import * as z from 'zod/mini'
import { TimeoutError, withTimeout } from '@/shared/withTimeout'

/** The small edition of the library: a till loads this before anything else. */
export const terminalLoginSchema = z.object({
  username: z.string().check(z.minLength(3, 'Username must be at least 3 characters')),
  password: z.string().check(z.minLength(8, 'Password must be at least 8 characters')),
})

/** A limit for one step of the sign-in, whose failure is shown to the person who waits. */
export async function raceLoginTimeout<Result>(
  work: PromiseLike<Result>,
  ms: number,
  message: string,
): Promise<Result> {
  try {
    return await withTimeout(work, ms, message)
  } catch (error) {
    throw error instanceof TimeoutError ? new Error(message, { cause: error }) : error
  }
}
