import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { assertion, challengeFor, ownerOfPasskey } from './passkeys'

/** Without an assertion it answers what the person's passkey has to sign, with one the token that opens his session. */
export default serverFunction({
  access: 'anyone',
  input: z.object({ email: z.email().max(254).toLowerCase(), assertion: assertion.optional() }),
  async run(call): Promise<{
    success: true
    challenge?: string
    credential_ids?: string[]
    token_hash?: string
  }> {
    const { email, assertion } = call.input
    if (!assertion) return { success: true, ...(await challengeFor(call, email)) }
    const userId = await ownerOfPasskey(call, email, assertion)
    return { success: true, token_hash: await call.accounts.signInToken(userId) }
  },
})
