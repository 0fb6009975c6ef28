/*
 * Trades a code for a session token and the profile behind its number. The challenge id leads to
 * the phone, so the caller never names it, and the phone decides whether the code is checked as
 * that of a review credential or as a texted one.
 */
import { z } from 'zod'
import { acceptCode } from '../codes/textedCodes'
import { noteEntered, purposeOf } from './memberCodes'
import { profileOf } from './memberProfile'
import { beginSession } from './memberSession'
import { openProgramme } from './programme'
import { acceptReviewCode, openReview } from './reviewCredential'
import { refusal, route } from './route'

/** Makes nobody a member yet: that takes a name and his word to the terms. */
export default route({
  fields: z.object({ tenant: z.string(), challengeId: z.uuid(), code: z.string().max(20) }),
  async run(call) {
    const { sql, fields } = call
    const { tenantId } = await openProgramme(sql, fields.tenant)
    // An id of another company finds no row, nor does one that countCode has deleted after a day.
    const { rows } = await sql.query<{ phone: string }>(
      'select phone from internal.member_codes where id = $1 and tenant_id = $2',
      [fields.challengeId, tenantId],
    )
    const phone = rows[0]?.phone
    if (!phone) throw refusal(400, 'code_expired', 'This code has expired. Please ask for a new one.')
    const code = fields.code.trim()
    const review = await openReview(sql, tenantId, phone)
    if (review) await acceptReviewCode(call, review, code)
    else await acceptCode(call, purposeOf(tenantId, phone), phone, code)
    await noteEntered(sql, tenantId, phone)
    const profile = await profileOf(sql, tenantId, phone)
    // A review session ends with its credential if that comes within the hour, as beginSession
    // takes the earlier time.
    return { accessToken: await beginSession(sql, tenantId, phone, review?.validUntil), profile }
  },
})
