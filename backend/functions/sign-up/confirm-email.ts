import { z } from 'zod'
import { acceptProof, mailProof, mustBeWithinLimits, type SignedUp } from '../codes/addressProof'
import { serverFunction } from '../runtime/define'

/** Confirms the address of somebody who has signed up, by the token in his mail, or sends him another one. */
export default serverFunction({
  access: 'anyone',
  input: z.union([z.object({ token: z.string().max(200) }), z.object({ email: z.email().max(254) })]),
  async run(call) {
    const { sql, input } = call
    if ('token' in input) return { success: true, email: await acceptProof(call, input.token) }
    const email = input.email.toLowerCase()
    await mustBeWithinLimits(call, email)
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
