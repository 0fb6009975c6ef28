import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { browserSecret, settleFaces } from './faces'

/** Asked right after the password: a face saves its owner nothing else, and his second factor is still to come. */
export default serverFunction({
  access: 'arriving',
  input: z.object({
    browser_secret: browserSecret,
    /** False removes them: whoever enrolled them has shown the camera somebody else. */
    are_own: z.boolean().default(true),
  }),
  async run(call) {
    await settleFaces(call, call.caller.userId!, call.input)
    return { success: true }
  },
})
