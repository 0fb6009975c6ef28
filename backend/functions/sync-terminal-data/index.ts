import { z } from 'zod'
import { isDatabaseError } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'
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

/**
 * A request that the database's rules refuse would be refused for ever. As an error of the server it would look
 * like a lost connection, and the till would send it again and again.
 */
function refusalOf(error: unknown): unknown {
  if (!isDatabaseError(error)) return error
  const { code, message } = error
  if (code === 'TL001') return new Refusal(message, { code: 'OTHER_BRANCH' })
  if (LOCKED_OUT.includes(code))
    return new Refusal('Another till was faster. Please try again.', { code: 'BUSY' })
  const isRuling = /^(22|23|P0001)/.test(code)
  return isRuling ? new Refusal(message, { code: code === '23505' ? '23505' : 'INVALID' }) : error
}

/** Deadlock, lock timeout, serialisation failure. */
const LOCKED_OUT = ['40P01', '55P03', '40001']
