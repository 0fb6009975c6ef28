import { z } from 'zod'
import { acceptProof, mailProof, type SignedUp } from './codes/addressProof'
import { Refusal, serverFunction } from './runtime/define'
import { aDay, isWithinLimit } from './runtime/limits'

/** One gets lost now and then. More would let a stranger fill somebody's mailbox. */
const MAILS_A_DAY = 5
/** All of an office shares one network address. */
const FROM_ONE_PLACE = 30

/** Confirms the address of somebody who has signed up, by the token in his mail, or sends him another one. */
export default serverFunction({
  access: 'anyone',
  input: z.union([z.object({ token: z.string().max(200) }), z.object({ email: z.email().max(254) })]),
  async run(call) {
    const { sql, input, address } = call
    if ('token' in input) return { success: true, email: await acceptProof(call, input.token) }
    const email = input.email.toLowerCase()
    const mayAsk =
      (await isWithinLimit(sql, `address proofs to ${email}`, aDay(MAILS_A_DAY))) &&
      (await isWithinLimit(sql, `address proofs from ${address}`, aDay(FROM_ONE_PLACE)))
    if (!mayAsk) throw new Refusal('Too many links were sent today. Please try again tomorrow.')
    const { rows } = await sql.query<SignedUp>(
      `select u.id, u.email, s.customer_id as "tenantId" from internal.sign_ups s join auth.users u on u.id = s.user_id
       where u.email = $1 and u.email_confirmed_at is null`,
      [email],
    )
    // The reply is the same: it must not tell who has signed up.
    if (rows[0]) await mailProof(call, rows[0])
    return { success: true, email }
  },
})
