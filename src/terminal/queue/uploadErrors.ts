import type { PostgrestError } from '@supabase/supabase-js'
import { isAuthOrRlsError } from '@/core/rightsError'
import { ServerFunctionError } from '@/core/serverFunctions'
import { TimeoutError } from '@/shared/withTimeout'
import { isQueuedSale, type PendingQueueItem } from './queueRecords'

/** A stalled line must not hold up what waits behind. What landed all the same is recognised next time. */
export const REQUEST_LIMIT_MS = 20_000

interface TableRequest {
  retry(enabled: boolean): this
  abortSignal(signal: AbortSignal): this
}

/** The client library repeats reads by itself, for seven seconds. The queue has its own way of trying again. */
export const once = <Request extends TableRequest>(request: Request): Request =>
  request.retry(false).abortSignal(AbortSignal.timeout(REQUEST_LIMIT_MS))

/** The backend will never take this as it is: a person has to look at it. */
export class UnsendableError extends Error {
  override readonly name = 'UnsendableError'
}

/** What a direct request was answered; status 0 when no answer came. */
export class RequestError extends Error {
  override readonly name = 'RequestError'

  constructor(
    message: string,
    readonly status: number,
    readonly code: string | undefined,
  ) {
    super(message)
  }
}

interface Reply<Data> {
  data: Data
  error: PostgrestError | null
  status: number
}

/** The data of a reply. Throws for an error, with its status, which the client library keeps beside it. */
export function dataOf<Data>({ data, error, status }: Reply<Data>): Data {
  if (error) throw new RequestError(error.message, status, error.code)
  return data
}

/** Nobody answered. The request may have landed all the same. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof TimeoutError ||
  (error instanceof ServerFunctionError && error.status === null) ||
  (error instanceof RequestError && error.status === 0)

/** Nobody answered, or a server in trouble did: no fault of what was sent. */
export function isNoConnection(error: unknown): boolean {
  if (isUnanswered(error)) return true
  if (error instanceof ServerFunctionError) return error.kind === 'connection'
  return error instanceof RequestError && error.status >= 500
}

const codeOf = (error: unknown) =>
  error instanceof ServerFunctionError ? error.reply.code : (error as { code?: string } | null)?.code

/** The same request will pass some other time, and isn't counted as an attempt. */
export const isPassing = (error: unknown): boolean => isNoConnection(error) || codeOf(error) === 'BUSY'

/**
 * What the terminal's function calls wrong in itself, values that no column takes, and rows that break a rule of
 * their table.
 */
const NEVER_ACCEPTED = /^(INVALID|OTHER_BRANCH|ORDER_SETTLED|22...|23502|23514)$/

export const isUnsendable = (error: unknown): boolean =>
  error instanceof UnsendableError || (!isPassing(error) && NEVER_ACCEPTED.test(String(codeOf(error))))

const textOf = (error: unknown) => {
  const { message, code, status } = Object(error) as Record<string, unknown>
  return [message, code, status].join(' ').toLowerCase()
}

/** The backend holds a row with this id already, which says nothing about the other rows of the operation. */
export const isDuplicateSyncError = (error: unknown): boolean =>
  /23505|duplicate key|idx_sales_client_sale_id_unique/.test(textOf(error))

/** Whoever is signed in may not do it, or doesn't see what the row refers to. The terminal itself may. */
export const isProxyEligibleSyncError = (error: unknown): boolean =>
  isAuthOrRlsError(error) ||
  /failed to fetch|unauthori[sz]ed|23503|foreign key|product_id/.test(textOf(error))

/** Reasons that go away by themselves: the line, the rights of whoever was signed in, a till without staff. */
const PASSING_REASON =
  /edge function|non-2xx|trusted terminal|terminal device|terminal trust|not trusted|jwt|row-level security|permission denied|42501|pgrst301|failed to fetch|fetch failed|timed? ?out|aborted|staff pin required/i

export const isRecoverableNeedsReviewSale = (record: PendingQueueItem): boolean =>
  isQueuedSale(record) && record.status === 'needs_review' && PASSING_REASON.test(record.last_error ?? '')
