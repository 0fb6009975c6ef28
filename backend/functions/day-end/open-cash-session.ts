import { z } from 'zod'
import { serverFunction } from '../runtime/define'
import { refusalOf } from '../runtime/refusalOf'
import { placeOf } from '../runtime/terminals'
import { openCashSession, pastSession } from '../sync-terminal-data/cash/cashSession'

/** Opens a drawer's session for a manager who has launched a till; other terminals open theirs in their own name. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({
    branchId: z.uuid(),
    terminalId: z.uuid().nullish(),
    userId: z.uuid(),
    openingBalance: z.number().nonnegative().default(0),
    tradingDate: z.iso.date().nullish(),
    clientSessionId: z.string().nullish(),
    ...pastSession,
  }),
  async run({ input, ...call }) {
    const { branchId, terminalId = null, ...session } = input
    const place = await placeOf(call, { branchId })
    try {
      return { ok: true, ...(await openCashSession(call.sql, place, { ...session, terminalId })) }
    } catch (error) {
      throw refusalOf(error)
    }
  },
})
