import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { ownSubscription } from './ownSubscription'

/** The notice that the Consumer Protection Act gives, in business days. */
const NOTICE_DAYS = 20

/** Somebody explains himself; nobody writes a book. */
const LONGEST_REASON = 2_000

export default serverFunction({
  access: 'signed-in',
  input: z.object({ subscription_id: z.uuid(), reason: z.string().max(LONGEST_REASON).nullish() }),
  async run(call) {
    const { sql, input } = call
    const { cancellation_effective_date: agreed } = await ownSubscription(call, input.subscription_id)
    // Whoever asks again, for instance after a lost answer, doesn't begin a new notice.
    if (agreed) return { success: true, cancellation_effective_date: agreed }
    const { rows } = await sql.query<{ day: string }>(
      `update tenant_subscriptions
       set cancellation_requested_at = now(), cancellation_reason = $2,
         cancellation_effective_date = internal.business_days_after(internal.day_of(now()), $3)
       where id = $1
       returning cancellation_effective_date::text as day`,
      [input.subscription_id, input.reason?.trim() || null, NOTICE_DAYS],
    )
    return { success: true, cancellation_effective_date: rows[0]!.day }
  },
})
