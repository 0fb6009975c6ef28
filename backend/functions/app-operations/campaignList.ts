/*
 * Lists the company's campaigns, the newest first, with counts taken from their messages at the
 * moment of asking.
 */
import { z } from 'zod'
import { jsonRows } from '../sync-terminal-data/rows'
import { centreAction } from './action'

export interface ListedCampaign {
  id: string
  title: string
  /** Which consent of a member covers it. */
  message_class: 'marketing'
  status: 'draft' | 'scheduled' | 'sent' | 'missed' | 'cancelled'
  scheduled_at: string | null
  targeted_count: number
  sent_count: number
  failed_count: number
  opened_count: number
}

export default centreAction({
  right: 'manage_patron_app_notifications',
  fields: z.object({}),
  async run({ sql, scope }) {
    // The inner select aggregates without grouping, so it gives one row even where a campaign has
    // no messages, and a draft stays in the list with zeros. A message counts as sent as long as
    // it has not failed: 10 messages with 2 failures show 8 sent and 2 failed.
    const campaigns = await jsonRows<ListedCampaign>(
      sql,
      `select
         id, title, 'marketing' as message_class, status, scheduled_at, targeted_count, sent_count, failed_count, opened_count
       from internal.push_campaigns
       cross join lateral (
         select
           count(*) filter (where failed_at is null) as sent_count, count(failed_at) as failed_count,
           count(opened_at) as opened_count
         from internal.push_messages where campaign_id = push_campaigns.id
       ) as messages
       where customer_id = $1 order by created_at desc, id`,
      [scope.customerId],
    )
    return { campaigns }
  },
})
