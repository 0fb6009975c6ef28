/*
 * Cancels a campaign that has not gone out, with one conditional update, and then notes it in the
 * trail.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { noteInTrail } from './trail'

export default centreAction({
  right: 'manage_patron_app_notifications',
  fields: z.object({ campaignId: z.uuid() }),
  async run(call) {
    const { sql, scope, fields } = call
    // The status is part of the condition, so no gap opens between looking and writing: a campaign
    // already sent, missed or cancelled matches no row.
    const { affected } = await sql.query(
      `update internal.push_campaigns set status = 'cancelled'
       where id = $1 and customer_id = $2 and status in ('draft', 'scheduled')`,
      [fields.campaignId, scope.customerId],
    )
    if (!affected) throw new Refusal('This campaign has been sent or cancelled since.')
    await noteInTrail(call, {
      action: 'campaign.cancelled',
      entityType: 'push_campaign',
      entityId: fields.campaignId,
    })
    return {}
  },
})
