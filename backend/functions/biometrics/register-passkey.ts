/*
 * Takes the id and public key of a new passkey from a signed-in caller, turns both from URL-safe
 * into plain Base64, stores them and then tells the owner by e-mail.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { deviceOf } from './device'
import { tellOfNewWayIn } from './newWayIn'
import { asStored, keyToCheckBy } from './publicKeys'

/**
 * Keeps the public half of a key that the caller's device has just made. Nobody vouches for such a device, so it isn't
 * asked to sign.
 */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    credential_id: z.base64url().min(1).max(1400),
    public_key: z.base64url().min(1).max(2000),
  }),
  async run(call) {
    const { sql, caller, request, input } = call
    const credentialId = asStored(input.credential_id)
    const publicKey = asStored(input.public_key)
    // The result is dropped: the call is here for its refusal, so that a key of an unsupported
    // kind fails now and not at the first sign-in.
    await keyToCheckBy(publicKey)
    const { userAgent, isMobile } = deviceOf(request)
    const { rows } = await sql.query(
      `insert into webauthn_credentials (user_id, credential_id, public_key, device_name, user_agent)
       values ($1, $2, $3, $4, $5) on conflict (credential_id) do nothing returning id`,
      [caller.userId, credentialId, publicKey, isMobile ? 'Mobile Device' : 'Desktop', userAgent],
    )
    // The conflict is on the credential id alone, so an id that is taken gives no row, whoever
    // holds it.
    if (!rows.length) throw new Refusal('This passkey is registered already.')
    await tellOfNewWayIn(call, caller.userId!, {
      subject: 'A new passkey opens your Tillora account',
      text: 'Somebody who was signed in with your account has enrolled a device, which can now sign in without your password.',
    })
    return { success: true }
  },
})
