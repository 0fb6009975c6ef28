/*
 * Counts whom a campaign would reach from its cohort and tiers alone, so nothing has to be saved
 * first.
 */
import { z } from 'zod'
import { centreAction } from './action'
import { audienceOf, campaignFields } from './campaign'

export default centreAction({
  right: 'manage_patron_app_notifications',
  fields: z.object({ campaign: campaignFields.pick({ cohort: true, tiers: true }) }),
  async run({ sql, scope, fields }) {
    return { audience: await audienceOf(sql, scope, fields.campaign) }
  },
})
