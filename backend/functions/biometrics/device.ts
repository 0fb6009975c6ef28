/** Enough to tell one browser from the next. */
const LONGEST_NAME = 500

/** What the caller's browser says of itself, for the list in which its owner finds it again. */
export function deviceOf({ headers }: Request): { userAgent: string; isMobile: boolean } {
  const userAgent = (headers.get('user-agent') ?? '').slice(0, LONGEST_NAME)
  return { userAgent, isMobile: userAgent.includes('Mobile') }
}
