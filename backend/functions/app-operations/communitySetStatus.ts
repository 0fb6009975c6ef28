/*
 * Publishes or archives a post without touching its text or its times, and notes which of the two
 * it was.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { noteInTrail } from './trail'

export default centreAction({
  right: 'manage_patron_app_global',
  fields: z.object({ postId: z.uuid(), status: z.enum(['published', 'archived']) }),
  async run(call) {
    const { sql, scope, fields } = call
    const { postId, status } = fields
    // A publishing time still to come stays in force, so a post published here can remain hidden
    // until then.
    const { affected } = await sql.query(
      'update internal.community_posts set status = $3 where id = $1 and customer_id = $2',
      [postId, scope.customerId, status],
    )
    if (!affected) throw new Refusal('This post is gone.')
    await noteInTrail(call, {
      action: `community.post_${status}`,
      entityType: 'community_post',
      entityId: postId,
    })
    return {}
  },
})
