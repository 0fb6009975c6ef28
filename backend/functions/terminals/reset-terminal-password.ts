import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { administeredTerminal, giveCredentials, lockNames } from './credentials'

/** Devices that are signed in already go on selling; whoever signs in again needs the new password. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ terminalId: z.uuid() }),
  async run(call) {
    await lockNames(call.sql)
    const terminal = await administeredTerminal(call, 'id', call.input.terminalId)
    return { success: true, terminal: await giveCredentials(call.sql, terminal) }
  },
})
