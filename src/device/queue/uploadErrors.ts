import { ServerFunctionError } from '@/core/serverFunctions'
import { type Cause, causeOf } from '@/shared/failures/failures'
import { TimeoutError } from '@/shared/withTimeout'
import { isQueuedSale, type PendingQueueItem } from './queueRecords'

/** A stalled line must not hold up what waits behind. What landed all the same is recognised next time. */
export const REQUEST_LIMIT_MS = 20_000

/** The backend will never take this as it is: a person has to look at it. */
export class UnsendableError extends Error {
  override readonly name = 'UnsendableError'
}

/** Nobody answered. The request may have landed all the same. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof TimeoutError || (error instanceof ServerFunctionError && error.status === null)

/** Nobody answered, or a server in trouble did: no fault of what was sent. */
export const isNoConnection = (error: unknown): boolean =>
  isUnanswered(error) || (error instanceof ServerFunctionError && error.kind === 'connection')

/** Asked in vain, or not at all: a till then goes on by what it knows itself. */
export const isWithoutLine = (error: unknown): boolean => !navigator.onLine || isNoConnection(error)

const codeOf = (error: unknown) => error instanceof ServerFunctionError && error.reply.code

/** The same request will pass some other time, and isn't counted as an attempt. */
export const isPassing = (error: unknown): boolean => isNoConnection(error) || codeOf(error) === 'BUSY'

/** The till's own word for a sale that waits for a member of staff. */
export const NOBODY_SIGNED_IN = /staff pin required/i

const NEVER_ACCEPTED = /^(INVALID|OTHER_BRANCH|ORDER_SETTLED)$/

export const isUnsendable = (error: unknown): boolean =>
  error instanceof UnsendableError || NEVER_ACCEPTED.test(String(codeOf(error)))

/** Reasons that go away by themselves: the line, the rights of whoever was signed in, a till without staff. */
const PASSING_CAUSES: Cause[] = ['line', 'server', 'session', 'rights', 'device']

const isPassingReason = (text: string) =>
  PASSING_CAUSES.includes(causeOf(text)) || NOBODY_SIGNED_IN.test(text)

export const isRecoverableNeedsReviewSale = (record: PendingQueueItem): boolean =>
  isQueuedSale(record) && record.status === 'needs_review' && isPassingReason(record.last_error ?? '')
