/*
 * Lists the company's community posts, the newest first, and works out for each whether members
 * see it at this moment.
 */
import { z } from 'zod'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'

export interface CommunityPost {
  id: string
  title: string
  body: string
  image_url: string | null
  cta_label: string | null
  cta_url: string | null
  status: 'draft' | 'scheduled' | 'published' | 'archived'
  publish_at: string | null
  expires_at: string | null
  branch_ids: string[]
  /** Whether members see it now. */
  isLive: boolean
}

export default centreAction({
  right: 'manage_patron_app_global',
  fields: z.object({}),
  async run({ sql, scope }) {
    // With a publishing time, that time decides for both statuses. Without one the comparison
    // gives null, and `coalesce` falls back to the status: a published post is live, a scheduled
    // one is not. A missing expiry means no end, and with the feed switched off nothing is live.
    const posts = await jsonRows<CommunityPost>(
      sql,
      `select id, title, body, image_url, cta_label, cta_url, status, publish_at, expires_at, branch_ids,
         status in ('published', 'scheduled') and coalesce(publish_at <= now(), status = 'published')
           and coalesce(expires_at > now(), true)
           and exists (select from customer_app_settings where customer_id = $1 and community_enabled) as "isLive"
       from internal.community_posts where customer_id = $1 order by created_at desc, id`,
      [scope.customerId],
    )
    return { posts }
  },
})
