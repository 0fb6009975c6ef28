import { jsonOf } from '../jsonOf'
import type { FailureWords } from './numberedErrors'

/** Whose fault a failure is, and with it who can mend it. */
export type Cause =
  /** Nobody answered: the line, or a request that took too long. What was sent may have landed all the same. */
  | 'line'
  /** A server in trouble answered. */
  | 'server'
  | 'session'
  | 'rights'
  /** The server doesn't accept this till. */
  | 'device'
  | 'taken'
  | 'in use'
  | 'changed'
  | 'invalid'
  /** It was understood and refused, for the reason that it gives. */
  | 'refused'

const NO_RIGHTS: FailureWords = {
  title: 'You do not have permission for this action',
  hint: 'Ask a manager to grant you access, or switch to the correct branch.',
}

export const ACCOUNT_BLOCKED: FailureWords = {
  title: 'This account is blocked',
  hint: 'Contact support if you think that this is a mistake.',
}

/**
 * What browsers, the client library and the database say, in the order in which it is asked. Only words that no person
 * wrote for people are replaced: a text of our own that means the same has no title here and stays.
 */
const WORDS: { match: RegExp; cause: Cause; words?: FailureWords }[] = [
  {
    match:
      /failed to fetch|fetch failed|load failed|network ?error|network request failed|failed to send a request|aborted|reading a body|content-length header|connection was lost/i,
    cause: 'line',
    words: { title: 'Connection lost', hint: 'Check your internet connection and retry.' },
  },
  { match: /could not be reached|did not answer/i, cause: 'line' },
  {
    match: /time-?out|timed out|canceling statement/i,
    cause: 'line',
    words: {
      title: 'Server is slow to respond',
      hint: 'Try again in a few seconds. If it persists, contact support.',
    },
  },
  {
    // A gateway's page leaves the sign-in's client without a word, and it hands on an empty record. Reads and writes of
    // tables hand on the page itself.
    match: /^\{\}$|^\s*<|non-2xx|edge function/i,
    cause: 'server',
    words: { title: 'The server has a problem', hint: 'Please try again in a minute.' },
  },
  {
    match: /deadlock|could not serialize/i,
    cause: 'server',
    words: { title: 'Others were changing the same', hint: 'Please try again.' },
  },
  {
    match: /jwt|token.*expired|pgrst30\d/i,
    cause: 'session',
    words: { title: 'Your session expired', hint: 'Sign in again to continue.' },
  },
  {
    match:
      /not trusted|not registered|registration required|terminal trust|trusted terminal|terminal device|nobody is signed in|sign in|no rights at/i,
    cause: 'device',
  },
  {
    match:
      /42501|row[- ]level|\brls\b|permission denied for (table|view|schema|sequence|function)|^unauthorized$/i,
    cause: 'rights',
    words: NO_RIGHTS,
  },
  { match: /permission|unauthor|not authorized/i, cause: 'rights' },
  {
    match: /duplicate key value|unique constraint/i,
    cause: 'taken',
    words: { title: 'This record already exists', hint: 'Use a different name, code or barcode.' },
  },
  {
    match: /(insert or update on table .*foreign key)|is not present in table/i,
    cause: 'invalid',
    words: { title: 'Something that was chosen no longer exists', hint: 'Choose again.' },
  },
  {
    match: /foreign key/i,
    cause: 'in use',
    words: {
      title: 'Cannot delete — this record is in use',
      hint: 'Remove the linked transactions first, or archive instead of deleting.',
    },
  },
  {
    match: /check constraint|not-null constraint|invalid input|value too long|out of range/i,
    cause: 'invalid',
    words: { title: 'A field has an invalid value', hint: 'Review the highlighted fields and correct them.' },
  },
  {
    match: /invalid login credentials/i,
    cause: 'refused',
    words: { title: 'Wrong email or password' },
  },
  { match: /user is banned/i, cause: 'refused', words: ACCOUNT_BLOCKED },
]

const CODES: [RegExp, Cause][] = [
  [/^42501$/, 'rights'],
  [/^PGRST30\d$/, 'session'],
  [/^(23505|P0SKU)$/, 'taken'],
  [/^TL004$/, 'changed'],
  [/^(23502|23514|22...)$/, 'invalid'],
  [/^57014$/, 'line'],
  [/^(08|40|53|57)...$/, 'server'],
]

/** Mistakes of the application itself: the database names columns and functions, which help nobody at a screen. */
const OUR_MISTAKE = /^(42(?!501)...|XX...|PGRST[12]\d\d)$/

const UNKNOWN: FailureWords = {
  title: 'Something went wrong',
  hint: 'Try again. If it persists, contact support.',
}

export function causeOf(error: unknown): Cause {
  return explain(error).cause
}

/** `words` is null where the error's own text was written for people. */
export function explain(error: unknown): { cause: Cause; words: FailureWords | null } {
  const { name, code, reply, kind, status, statusCode } = asRecord(error)
  const text = messageOf(error)
  const known = WORDS.find(({ match }) => match.test(text))
  const words = known?.words ?? null
  if (name === 'RowChangedError') return { cause: 'changed', words: null }
  const given = String(code || asRecord(reply).code || '')
  const byCode = CODES.find(([match]) => match.test(given))?.[1]
  if (byCode) return { cause: byCode, words: known?.cause === byCode ? words : null }
  if (OUR_MISTAKE.test(given)) return { cause: 'refused', words: UNKNOWN }
  if (kind === 'connection') return { cause: status === null ? 'line' : 'server', words }
  const isStranger = [status, statusCode].some((value) => Number(value) === 401 || Number(value) === 403)
  if (isStranger) return { cause: 'rights', words }
  return { cause: known?.cause ?? 'refused', words }
}

export function messageOf(error: unknown): string {
  if (error == null) return ''
  const message = typeof error === 'string' ? error : asRecord(error).message
  return String(message ?? jsonOf(error)).trim()
}

export const asRecord = (value: unknown): Record<string, unknown> => Object(value)
