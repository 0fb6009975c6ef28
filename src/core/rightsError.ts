const REFUSED = /jwt|permission|unauthor|row-level|\brls\b/i

/**
 * Whether the backend refused who asks, not what was asked. A till without a signed-in user meets this on every
 * direct request, and then speaks for itself through the terminal proxy or a server function.
 */
export function isAuthOrRlsError(error: unknown): boolean {
  const { code, status, statusCode, message } = Object(error) as Record<string, unknown>
  return (
    code === '42501' ||
    code === 'PGRST301' ||
    [status, statusCode].some((value) => Number(value) === 401 || Number(value) === 403) ||
    REFUSED.test(String(message ?? ''))
  )
}
