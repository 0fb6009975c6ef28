import type { z } from 'zod'
import type { FunctionCall } from '../runtime/define'

/** Whose members and which stores an action may look at. Checked already: every read and write stays within it. */
export interface Scope {
  customerId: string
  /** The stores of a franchisee. Null for the whole company. */
  branchIds: string[] | null
  /** Of the whole company, or the operator. */
  isAdministrator: boolean
}

export interface CentreCall<Fields> extends Omit<FunctionCall<unknown>, 'input'> {
  fields: Fields
  scope: Scope
}

export interface CentreAction<Fields extends z.ZodType = z.ZodType, Reply extends object = object> {
  /**
   * The key of its section, for people who work for the whole company; its administrators have them all. `administrator`
   * is for these alone: money and what names members. `any` is for whoever has one of the keys.
   */
  right:
    | 'administrator'
    | 'any'
    | `manage_patron_app_${'global' | 'settings' | 'wallets' | 'orders' | 'notifications' | 'rollout'}`
  /** Franchisees get what is about their own stores. */
  openToFranchisees?: boolean
  fields: Fields
  run(call: CentreCall<z.output<Fields>>): Promise<Reply>
}

/** The file's default export. The page asks for it by the file's name: `save_settings` is `saveSettings.ts`. */
export function centreAction<Fields extends z.ZodType, Reply extends object>(
  action: CentreAction<Fields, Reply>,
): CentreAction<Fields, Reply> {
  return action
}
