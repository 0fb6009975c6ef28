import { TimeoutError, withTimeout } from '@/shared/withTimeout'

/** Two lengths need no library for forms: a till loads this before anything else. */
export const terminalLoginSchema = {
  username: { minLength: 3, message: 'Username must be at least 3 characters' },
  password: { minLength: 8, message: 'Password must be at least 8 characters' },
}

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
