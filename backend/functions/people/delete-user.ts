/*
 * Dismisses a person whom the caller administers, through `internal.dismiss` inside `settle`. The
 * caller himself is refused first. A person already dismissed is accepted again, so a repeated
 * request gets the same success.
 */
import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal, serverFunction } from '../runtime/define'
import { findAdministered, settle } from './reach'

/** Dismisses somebody. What he has done keeps his name. */
export default serverFunction({
  access: 'signed-in',
  input: z.object({ userId: z.uuid() }),
  async run(call) {
    const { sql, caller, input } = call
    if (input.userId === caller.userId) throw new Refusal('You may not delete yourself.')
    // The order matters: somebody dismissed has lost his role and his assignments, so the second
    // lookup recognises him by their absence and a null e-mail, within companies where the caller
    // may manage users.
    const person = (await findAdministered(call, input.userId)) ?? (await findDismissed(sql, input.userId))
    if (!person) throw new Refusal('You may not change this person.')
    await settle(sql, () => sql.query('select internal.dismiss($1)', [input.userId]))
    return { ok: true, message: `${person.fullName ?? 'The user'} was deleted. Earlier sales keep the name.` }
  },
})

/** The last answer may have been lost, or somebody else was faster. */
async function findDismissed(sql: Sql, userId: string): Promise<{ fullName: string | null } | undefined> {
  const { rows } = await sql.query<{ fullName: string | null }>(
    `select full_name as "fullName" from profiles
     where id = $1 and email is null and customer_id = any (access.tenants('manager', '{manage_users}'))
       and not exists (select from user_roles where user_id = profiles.id)
       and not exists (select from user_assignments where user_id = profiles.id)`,
    [userId],
  )
  return rows[0]
}
