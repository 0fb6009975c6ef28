/*
 * Switches a review credential off, ends the sessions of its phone number and tells whether there
 * were any. It can be repeated: sessions are ended again, but the trail gets one entry.
 */
import { z } from 'zod'
import { Refusal } from '../runtime/define'
import { centreAction } from './action'
import { noteInTrail } from './trail'

/** The code works no longer, and whoever signed in with it is out. */
export default centreAction({
  right: 'manage_patron_app_settings',
  fields: z.object({ credentialId: z.uuid() }),
  async run({ fields: { credentialId }, ...call }) {
    const { sql, scope } = call
    // `returning` shows the row after the update, so the old state comes from `before`, which also
    // locks it. `isNew` is true if the credential was still enabled, and `coalesce` keeps the
    // first time of disabling.
    const { rows } = await sql.query<{ phone: string; isNew: boolean }>(
      `update internal.review_credentials as credential set enabled = false, disabled_at = coalesce(before.disabled_at, now())
       from (select * from internal.review_credentials where id = $1 and customer_id = $2 for no key update) as before
       where credential.id = before.id returning credential.phone, before.enabled as "isNew"`,
      [credentialId, scope.customerId],
    )
    const credential = rows[0]
    if (!credential) throw new Refusal('This credential no longer exists.', { code: 'NOT_FOUND' })
    // Runs on a repeat too, which catches a session that was still there.
    const { rows: ended } = await sql.query(
      'delete from internal.member_sessions where tenant_id = $1 and phone = $2 returning digest',
      [scope.customerId, credential.phone],
    )
    if (credential.isNew) {
      await noteInTrail(call, {
        action: 'app_review.disabled',
        entityType: 'review_credential',
        entityId: credentialId,
      })
    }
    return { sessionsRevoked: ended.length > 0 }
  },
})
