import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { refusalOf } from '../runtime/refusalOf'
import { placeOf, terminalAuth } from '../runtime/terminals'
import type { TerminalAction } from './action'
import * as ACTIONS from './actions.list'

const byName: Record<string, TerminalAction> = ACTIONS

/**
 * What a terminal asks in its own name, for tills where nobody is signed in to the back office are the normal case.
 * The identity is checked here, once, before any action runs.
 */
export default serverFunction({
  access: 'anyone',
  input: z.looseObject({
    action: z.string(),
    branchId: z.uuid().nullish(),
    terminalAuth: terminalAuth.nullish(),
  }),
  async run({ input, ...call }) {
    const action = Object.hasOwn(ACTIONS, input.action) ? byName[input.action] : undefined
    const place = await placeOf(call, input, action)
    if (!action) throw new Refusal(`Unknown action: ${input.action}`, { code: 'UNKNOWN_ACTION' })
    const fields = action.fields.safeParse(input)
    if (!fields.success) {
      const { path, message } = fields.error.issues[0]!
      throw new Refusal(`${path.join('.')}: ${message}`, { code: 'INVALID' })
    }
    try {
      const reply = await action.run({ ...call, place, fields: fields.data })
      return { ok: true, ...reply }
    } catch (error) {
      throw refusalOf(error)
    }
  },
})
