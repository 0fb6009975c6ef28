import type { z } from 'zod'
import type { ActionFields, TerminalActionName, TerminalActions } from '../../../src/terminal/proxy/actions'
import type { FunctionCall } from '../runtime/define'
import type { Openness, Place } from '../runtime/terminals'

export interface ActionCall<Fields> extends Omit<FunctionCall<unknown>, 'input'> {
  fields: Fields
  /** Checked already: every read and write of an action stays within it. */
  place: Place
}

export interface TerminalAction<Name extends TerminalActionName> extends Openness {
  fields: z.ZodType<ActionFields<Name>>
  run(call: ActionCall<ActionFields<Name>>): Promise<TerminalActions[Name]['reply']>
}

export function terminalAction<Name extends TerminalActionName>(
  action: TerminalAction<Name>,
): TerminalAction<Name> {
  return action
}
