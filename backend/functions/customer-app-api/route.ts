import type { z } from 'zod'
import { type FunctionCall, Refusal } from '../runtime/define'

export interface RouteCall<Fields> extends Omit<FunctionCall<unknown>, 'input'> {
  fields: Fields
}

export interface Route<Fields extends z.ZodType = z.ZodType, Reply extends object = object> {
  /** What the address and the body hold together. Apps that members have installed ask for years: add, never rename. */
  fields: Fields
  run(call: RouteCall<z.output<Fields>>): Promise<Reply>
}

export function route<Fields extends z.ZodType, Reply extends object>(
  definition: Route<Fields, Reply>,
): Route<Fields, Reply> {
  return definition
}

/** Says no in the form that the app reads: a code for itself and a text for the member. */
export const refusal = (status: number, code: string, message: string) =>
  new Refusal(message, { error: code, message }, status)
