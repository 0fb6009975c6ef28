import type { z } from 'zod'
import type { FunctionCall } from '../runtime/define'
import type { Openness, Place } from '../runtime/terminals'

export interface ActionCall<Fields> extends Omit<FunctionCall<unknown>, 'input'> {
  fields: Fields
  /** Checked already: every read and write of an action stays within it. */
  place: Place
}

export interface TerminalAction<Fields extends z.ZodType = z.ZodType, Reply extends object = object>
  extends Openness {
  /** What comes beside the place. A backend may be a release older than its tills: add fields, never rename them. */
  fields: Fields
  run(call: ActionCall<z.output<Fields>>): Promise<Reply>
}

/** The file's default export. Tills ask for it by the file's name: `sync_sale` is `syncSale.ts`. */
export function terminalAction<Fields extends z.ZodType, Reply extends object>(
  action: TerminalAction<Fields, Reply>,
): TerminalAction<Fields, Reply> {
  return action
}
