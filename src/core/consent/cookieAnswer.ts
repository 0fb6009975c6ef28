/* What a visitor has answered, for pages that have nothing of the backend. */

const CONSENT_KEY = 'tillora_cookie_consent'

type OptionalCookies = 'analytics' | 'marketing'

export const hasAnswered = (): boolean => localStorage.getItem(CONSENT_KEY) !== null

/** Undefined until the visitor has answered. */
export function cookieAnswer(kind: OptionalCookies): boolean | undefined {
  const answer = localStorage.getItem(CONSENT_KEY)
  return answer === null ? undefined : JSON.parse(answer)[kind] === true
}

const listeners = new Set<() => void>()

/** Calls back when the visitor answers, until it is told to stop. */
export function onCookieAnswer(answered: () => void): () => void {
  listeners.add(answered)
  return () => listeners.delete(answered)
}

export function storeAnswer(answer: Record<OptionalCookies, boolean> & Record<string, unknown>): void {
  localStorage.setItem(CONSENT_KEY, JSON.stringify(answer))
  for (const answered of listeners) answered()
}
