export class TimeoutError extends Error {
  override readonly name = 'TimeoutError'

  constructor(
    label: string,
    readonly ms: number,
  ) {
    super(`Timed out after ${ms}ms: ${label}`)
  }
}

/**
 * Puts a limit on a call. The call itself goes on: a write that timed out may still land, so whoever falls back
 * must carry an id that makes the repeat recognisable.
 */
export async function withTimeout<T>(
  operation: PromiseLike<T> | T,
  ms: number,
  label = 'operation',
): Promise<T> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TimeoutError(label, ms)), ms)
  })
  try {
    return await Promise.race([operation, limit])
  } finally {
    clearTimeout(timer)
  }
}
