import { capitalised } from '../capitals'
import { MISSING } from '../missing'
import { asRecord, type Cause, causeOf, explain, messageOf } from './causes'
import { type FailureWords, FRIENDLY_ERROR_CODES } from './numberedErrors'

export { type Cause, causeOf } from './causes'

/**
 * Whether the backend refused who asks, not what was asked. A till without a signed-in user meets this on every
 * direct request, and then speaks for itself through the terminal proxy or a server function.
 */
export const isCallerRefused = (error: unknown): boolean => ['rights', 'session'].includes(causeOf(error))

/** Nobody answered, or a server in trouble did. What was sent may have landed all the same. */
export const isNoReply = (error: unknown): boolean => ['line', 'server'].includes(causeOf(error))

const EMPTY: FailureWords = { title: 'Something went wrong' }

/** What to tell people of any error: what happened, and what to do about it. */
function wordsFor(error: unknown): FailureWords & { code?: string } {
  const text = messageOf(error)
  if (!text) return EMPTY
  const code = numberOf(error, text)
  const numbered = code && FRIENDLY_ERROR_CODES[code]
  if (numbered) return { ...numbered, code }
  return explain(error).words ?? { title: ownWords(text) }
}

/** Only a number that is called one: "Order 4032" and "booked in 2025" are none. */
function numberOf(error: unknown, text: string): string | undefined {
  const { code, error_code, errorCode } = asRecord(error)
  const given = String(code ?? error_code ?? errorCode ?? '')
  if (/^\d{3,4}$/.test(given)) return given
  return /(?:error|err|code|err_)[\s_:#=[]*(\d{4})\b/i.exec(text)?.[1]
}

/** Behind "permission denied: " and marks such as "DUPLICATE_SKU: " stands what was written for people. */
function ownWords(text: string): string {
  const words = text.replace(/^(permission denied|[A-Z]+(_[A-Z]+)+): /, '')
  return capitalised(words)
}

/** The two lines of a message. */
export function toFriendlyError(error: unknown): { message: string; description?: string } {
  const { title, hint, code } = wordsFor(error)
  if (!code) return { message: title, description: hint }
  return { message: title, description: hint ? `${hint} (Code ${code})` : `Code ${code}` }
}

/** The same in one line, for what stands behind words of one's own: "Failed to create terminal: …". */
export function failureText(error: unknown, fallback = EMPTY.title): string {
  if (!messageOf(error)) return fallback
  const { message, description } = toFriendlyError(error)
  if (!description) return message
  return `${message}${/[.!?]$/.test(message) ? '' : '.'} ${description}`
}

/**
 * The columns that a refused value stands in, where the backend names them: a form shows the failure there. Of a key
 * over several columns the last is what people type; the first is the company.
 */
export function refusedColumns(error: unknown): string[] {
  const { details, reply } = asRecord(error)
  const { field } = asRecord(reply)
  if (typeof field === 'string') return [field]
  const key = /^Key \((.+?)\)=\(/.exec(String(details ?? ''))?.[1]
  const missing = /null value in column "(\w+)"/.exec(messageOf(error))?.[1]
  if (missing) return [missing]
  // Keys may be made of expressions, such as lower(name).
  return (key ?? '').split(', ').flatMap((part) => /\b\w+\b(?!\()/.exec(part)?.[0] ?? [])
}

const AT_THE_FIELD: Partial<Record<Cause, string>> = {
  taken: 'Another record has this already',
  invalid: 'Check this',
}

/** The failure as it stands under its field, where there is no need to say which one it is. */
export function refusedValueText(error: unknown): string {
  const { cause, words } = explain(error)
  if (/null value in column/.test(messageOf(error))) return MISSING
  return (words && AT_THE_FIELD[cause]) || failureText(error)
}
