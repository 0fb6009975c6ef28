import { z } from 'zod'
import { browserSecret, confirmFaces } from './biometrics/faces'
import { serverFunction } from './runtime/define'

/** Asked right after the password: a face saves its owner nothing else, and his second factor is still to come. */
export default serverFunction({
  access: 'arriving',
  input: z.object({ browser_secret: browserSecret }),
  async run(call) {
    await confirmFaces(call, call.caller.userId!, call.input.browser_secret)
    return { success: true }
  },
})
