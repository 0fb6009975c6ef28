import type { Sql } from '../../db/database'
import type { CentreAction } from './action'
import * as ACTIONS from './actions.list'
import { mayAsk, standingOf } from './scopeOf'

/** The actions that aren't refused to the caller: his page shows no section that would be. */
export async function whatMayBeAsked(sql: Sql, customerId: string): Promise<string[]> {
  const standing = await standingOf(sql, customerId)
  return Object.entries<CentreAction>(ACTIONS)
    .filter(([, action]) => mayAsk(standing, action))
    .map(([name]) => name)
}
