import type { Database } from '../db/database'
import type { Attachment } from '../outbox'

/** What waits in the outbox. */
export interface Waiting {
  id: number
  kind: 'email' | 'sms' | 'push'
  recipient: string
  cc: string[]
  subject: string | null
  body: string
  html: string | null
  attachments: Attachment[]
  attempts: number
}

/** Hands a message on. Throws `Refused` for what would be refused for ever, and anything else for what may pass later. */
export type Carrier = (message: Waiting) => Promise<void>

export class Refused extends Error {}

/** So many go out at once; a provider that stands still then keeps no more than these. */
const AT_ONCE = 10
/** Longer than any provider may take. Whoever dies while he sends leaves the message to the next one after it. */
const LEASE = '2 minutes'
/** The sending before it may have taken half of the lease. */
const NOTE_WITHIN_MS = 60_000
/** From a minute on each wait is twice as long: the last attempt is made after some eight hours. */
const MOST_ATTEMPTS = 10
const LOOK_AGAIN_MS = 15_000

const TAKE = `
  update internal.outbox as waiting set attempts = attempts + 1, error = null,
    next_attempt_at = now() + greatest(interval '${LEASE}', interval '1 minute' * 2 ^ attempts)
  from (
    select id from internal.outbox
    where sent_at is null and failed_at is null and next_attempt_at <= now() and kind = any ($1)
    order by id limit ${AT_ONCE} for update skip locked
  ) as due
  where waiting.id = due.id
  returning waiting.*`

/** Somebody may have mended the settings. What another process is sending just now bears no error. */
const TRY_AGAIN = `
  update internal.outbox set next_attempt_at = now(), attempts = 0
  where sent_at is null and failed_at is null and error is not null`

const NOTE_SENT = 'update internal.outbox set sent_at = now(), error = null where id = $1'

const NOTE_FAILED = `
  with failed as (
    update internal.outbox set error = $2, failed_at = case when $3 then now() end where id = $1 returning id, failed_at)
  update email_audit_log set status = 'failed', error_message = $2
  from failed where failed_at is not null and resend_id = 'outbox-' || failed.id`

/** Sends what waits, as soon as it is there. Two of these at once send each message once. Gives the way to end it. */
export async function startDelivery(
  db: Database,
  carriers: Partial<Record<Waiting['kind'], Carrier>>,
): Promise<() => Promise<void>> {
  const kinds = Object.keys(carriers)
  let isStopped = false
  let isMore = false
  let sending: Promise<void> | undefined

  async function send(message: Waiting): Promise<void> {
    try {
      await carriers[message.kind]!(message)
    } catch (error) {
      const isOver = error instanceof Refused || message.attempts >= MOST_ATTEMPTS
      console.warn(`Message ${message.id} (${message.kind}) was not taken: ${(error as Error).message}`)
      await db.query(NOTE_FAILED, [message.id, (error as Error).message.slice(0, 500), isOver])
      return
    }
    await noteSent(message.id)
  }

  /** The database may start anew just then; without this line the message would go out once more. */
  async function noteSent(id: number): Promise<void> {
    const until = Date.now() + NOTE_WITHIN_MS
    for (;;) {
      try {
        await db.query(NOTE_SENT, [id])
        return
      } catch (error) {
        if (Date.now() > until) throw error
        await new Promise((resolve) => setTimeout(resolve, 500))
      }
    }
  }

  async function sendAll(): Promise<void> {
    do {
      isMore = false
      const { rows } = await db.query<Waiting>(TAKE, [kinds])
      await Promise.all(rows.map(send))
      isMore ||= rows.length === AT_ONCE
    } while (isMore && !isStopped)
  }

  function look(): void {
    isMore = true
    sending ??= sendAll()
      .catch((error) => console.error('The messages that wait could not be sent:', error))
      .finally(() => {
        sending = undefined
      })
  }

  await db.query(TRY_AGAIN)
  const silence = await db.listen('outbox', look)
  const timer = setInterval(look, LOOK_AGAIN_MS)
  look()
  return async () => {
    isStopped = true
    clearInterval(timer)
    await silence()
    await sending
  }
}
