/*
 * Answers with the company's review credentials and, beside them, the trail entries about such
 * credentials. The two reads run one after the other and share nothing but the company and the
 * limit, which counts for each list on its own: with 50, up to 50 credentials and up to 50 events
 * come back.
 */
import { z } from 'zod'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'

interface Credential {
  id: string
  phone: string
  label: string | null
  enabled: boolean
  valid_until: string
  locked_until: string | null
  failed_attempts: number
  last_request_at: string | null
  last_success_at: string | null
  disabled_at: string | null
}

interface ReviewEvent {
  id: string
  event_type: string
  created_at: string
}

/** How those who look at the app for its store sign in, without what they type. The newest first. */
export default centreAction({
  right: 'manage_patron_app_settings',
  fields: z.object({ limit: z.number().int().min(1).max(200).default(50) }),
  async run({ sql, scope, fields: { limit } }) {
    const credentials = await jsonRows<Credential>(
      sql,
      `select id, phone, label, enabled, valid_until, locked_until, failed_attempts, last_request_at, last_success_at,
         disabled_at
       from internal.review_credentials where customer_id = $1 order by created_at desc, id limit $2`,
      [scope.customerId, limit],
    )
    // A trail action such as `app_review.disabled` is cut at its dots and its second part, here
    // `disabled`, becomes the event type. The id settles the order of entries written at the same
    // moment.
    const events = await jsonRows<ReviewEvent>(
      sql,
      `select id, split_part(action_type, '.', 2) as event_type, created_at from internal.app_trail
       where customer_id = $1 and entity_type = 'review_credential' order by created_at desc, id limit $2`,
      [scope.customerId, limit],
    )
    return { credentials, events }
  },
})
