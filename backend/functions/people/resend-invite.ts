/*
 * Sends the invitation again to somebody who has yet to confirm an address. The address comes from
 * the sign-in account if there is one, else from the profile of an unconfirmed person. Verified
 * and blocked people are refused before anything is sent.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { freeAddress } from './address'
import { invite } from './hire'
import { administeredPerson } from './reach'

export default serverFunction({
  access: 'signed-in',
  input: z.object({ userId: z.uuid() }),
  async run(call) {
    const person = await administeredPerson(call, call.input.userId)
    const account = await call.accounts.find('id', person.id)
    // Floor staff are confirmed from the start. Whoever never opened his mail may have lost the account with the address.
    const email = account ? account.email : person.isConfirmed ? null : person.email
    if (!email) throw new Refusal('This person signs in with a code and needs no invitation.')
    if (account?.email_confirmed_at) {
      throw new Refusal('The address is verified already. "Forgot password" on the sign-in page leads in.')
    }
    const { rows } = await call.sql.query<{ isBlocked: boolean }>(
      'select access.is_blocked($1) as "isBlocked"',
      [person.id],
    )
    if (rows[0]!.isBlocked) throw new Refusal('This person is blocked, and no invitation would let them in.')
    if (!account) await freeAddress(call, email)
    // The email given last replaces the one in the profile: where the account and the profile
    // differ, the invitation goes to the account's address.
    await invite(call, { ...person, email })
    return { success: true, message: `Invitation resent to ${email}` }
  },
})
