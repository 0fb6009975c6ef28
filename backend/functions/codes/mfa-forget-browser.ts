import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { endTrust } from './trustedBrowsers'

/** For whoever holds the secret: the person is often signed out by then, and it serves for nothing else. */
export default serverFunction({
  access: 'anyone',
  input: z.object({ browser_secret: z.string().max(200) }),
  async run({ sql, input }) {
    await endTrust(sql, input.browser_secret)
    return { success: true }
  },
})
