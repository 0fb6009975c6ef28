/*
 * Answers a company's requests about its members' app by handing each one to the action it names.
 * Input passes two checks: a loose one for action and customerId, then, once a scope has been
 * granted, the action's own fields.
 */
import { z } from 'zod'
import { Refusal, serverFunction } from '../runtime/define'
import { refusalOf } from '../runtime/refusalOf'
import type { CentreAction } from './action'
import * as ACTIONS from './actions.list'
import { scopeOf, standingOf } from './scopeOf'

const byName: Record<string, CentreAction> = ACTIONS

/** What a company asks about the app of its members. The right is checked here, once, before any action runs. */
export default serverFunction({
  access: 'signed-in',
  input: z.looseObject({ action: z.string(), customerId: z.uuid() }),
  async run({ input, ...call }) {
    // Only the list's own exports count as actions.
    const action = Object.hasOwn(ACTIONS, input.action) ? byName[input.action] : undefined
    if (!action) throw new Refusal(`Unknown action: ${input.action}`, { code: 'UNKNOWN_ACTION' })
    const scope = scopeOf(input.customerId, await standingOf(call.sql, input.customerId), action)
    const fields = action.fields.safeParse(input)
    if (!fields.success) throw new Refusal(fields.error.issues[0]!.message, { code: 'INVALID' })
    try {
      const reply = await action.run({ ...call, scope, fields: fields.data })
      // The reply is spread last, so an action that returns ok itself overrides this one.
      return { ok: true, ...reply }
    } catch (error) {
      throw refusalOf(error)
    }
  },
})
