import type { Sql } from '../../db/database'
import { slowDigestOf } from '../codes/secrets'
import type { FunctionCall } from '../runtime/define'
import { refusal } from './route'

/** Five guesses an hour, at a million codes: in a month one thief of 300 gets in. */
const TRIES = 5
const LOCKED_MINUTES = 60
/** Texted codes live for minutes, this one for weeks. */
const HASH_ROUNDS = 600_000

interface OpenReview {
  id: string
  tenantId: string
  validUntil: string
}

export const reviewDigestOf = (code: string, salt: string) => slowDigestOf(code, salt, HASH_ROUNDS)

/** The sign-in that the company has given to those who look at its app, if the number is that one's. */
export async function openReview(sql: Sql, tenantId: string, phone: string): Promise<OpenReview | undefined> {
  const { rows } = await sql.query<OpenReview>(
    `select id, customer_id as "tenantId", valid_until::text as "validUntil" from internal.review_credentials
     where customer_id = $1 and phone = $2 and enabled and valid_until > now()`,
    [tenantId, phone],
  )
  return rows[0]
}

/** Says whether the number is one for reviews. Its code is known to them already: no message is sent. */
export async function noteReviewRequest(sql: Sql, tenantId: string, phone: string): Promise<boolean> {
  const review = await openReview(sql, tenantId, phone)
  if (!review) return false
  await sql.query('update internal.review_credentials set last_request_at = now() where id = $1', [review.id])
  await note(sql, review, 'code_requested')
  return true
}

/** Lets in whoever knows the code, until it is disabled. */
export async function acceptReviewCode(
  { sql, keep }: Pick<FunctionCall<unknown>, 'sql' | 'keep'>,
  review: OpenReview,
  code: string,
): Promise<void> {
  // Counted before it is compared: many guesses at once would else all be free.
  const { rows } = await sql.query<{ salt: string; digest: string; isLocked: boolean }>(
    `update internal.review_credentials set
       failed_attempts = failed_attempts + 1,
       locked_until = case when (failed_attempts + 1) % $2 = 0 then now() + make_interval(mins => $3) end
     where id = $1 and (locked_until is null or locked_until <= now())
     returning salt, digest, locked_until is not null as "isLocked"`,
    [review.id, TRIES, LOCKED_MINUTES],
  )
  await keep()
  const credential = rows[0]
  if (!credential) {
    throw refusal(429, 'too_many_codes', 'Too many wrong codes. Please try again in an hour.')
  }
  if ((await reviewDigestOf(code, credential.salt)) !== credential.digest) {
    await note(sql, review, credential.isLocked ? 'locked_after_wrong_codes' : 'wrong_code')
    await keep()
    throw refusal(400, 'refused', 'This code is not right. Please check it and try again.')
  }
  const { rows: accepted } = await sql.query(
    `update internal.review_credentials set failed_attempts = 0, locked_until = null, last_success_at = now()
     where id = $1 and enabled returning id`,
    [review.id],
  )
  if (!accepted.length) throw refusal(400, 'refused', 'This code works no longer.')
  await note(sql, review, 'signed_in')
}

async function note(sql: Sql, { id, tenantId }: OpenReview, event: string): Promise<void> {
  await sql.query(
    `insert into internal.app_trail (customer_id, action_type, actor_type, entity_type, entity_id)
     values ($1, $2, 'reviewer', 'review_credential', $3)`,
    [tenantId, `app_review.${event}`, id],
  )
}
