/*
 * Trades an e-mail address, the numbers of a face and the browser's secret for a sign-in token; a
 * refusal in ownerOfFace ends it before one is made.
 */
import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { browserSecret, ownerOfFace, template } from './faces'

export default serverFunction({
  access: 'anyone',
  input: z.object({
    email: z.email().max(254).toLowerCase(),
    embedding: template,
    browser_secret: browserSecret,
  }),
  async run(call) {
    const userId = await ownerOfFace(call, call.input)
    return { success: true, token_hash: await call.accounts.signInToken(userId) }
  },
})
