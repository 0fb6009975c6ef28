/*
 * Stores a new campaign as a draft or a scheduled one, notes it in the trail and answers with the
 * audience it would reach now. A campaign that the company already has under this id is left as it
 * is: the call then writes nothing and just counts the audience of the fields it was sent.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { audienceOf, campaignFields } from './campaign'
import { noteInTrail } from './trail'

export default centreAction({
  right: 'manage_patron_app_notifications',
  fields: z.object({ campaign: campaignFields }),
  async run(call) {
    const { sql, scope, fields } = call
    const { id, title, body, cohort, tiers, scheduledAt, postId } = fields.campaign
    // The fields are trimmed but may be empty, so a title of blanks arrives here as an empty
    // string.
    if (!title || !body) throw new Refusal('A campaign needs a title and a message')
    const { rows: known } = await sql.query(
      'select from internal.push_campaigns where id = $1 and customer_id = $2',
      [id, scope.customerId],
    )
    if (!known.length) {
      // Nobody could take back what leaves the moment it is saved.
      if (scheduledAt && Date.parse(scheduledAt) <= Date.now()) {
        throw new Refusal('Choose a time that is still to come')
      }
      // Without a time the campaign becomes a draft. A post id that is not one of this company's
      // turns into null through the inner select. An id that another company uses was not found
      // above but conflicts here, so no row is written and the call is refused.
      const { affected } = await sql.query(
        `insert into internal.push_campaigns (id, customer_id, post_id, title, body, cohort, tiers, status, scheduled_at)
         select $1, $2, (select id from internal.community_posts where id = $3 and customer_id = $2), $4, $5, $6, $7,
           case when $8::timestamptz is null then 'draft' else 'scheduled' end, $8
         on conflict do nothing`,
        [id, scope.customerId, postId, title, body, cohort, tiers, scheduledAt],
      )
      if (!affected) throw new Refusal('This campaign can’t be saved.')
      await noteInTrail(call, {
        action: 'campaign.saved',
        entityType: 'push_campaign',
        entityId: id,
        metadata: { title, cohort, tiers, scheduledAt },
      })
    }
    return { audience: await audienceOf(sql, scope, fields.campaign) }
  },
})
