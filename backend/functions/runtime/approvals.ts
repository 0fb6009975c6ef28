import { z } from 'zod'
import type { Sql } from '../../db/database'
import { Refusal } from './define'
import type { Place } from './terminals'

/** The action follows the PIN at once; a bad line may need a second attempt. */
const LIFE_MINUTES = 5

/** What a till hands in with an action that a manager has to allow. */
export const managerApproval = z.object({ managerId: z.uuid(), approvalId: z.uuid() })

/** Notes that a manager has just proved to stand at this place, and gives the word for it. */
export async function grantApproval(sql: Sql, managerId: string, place: Place): Promise<string> {
  await sql.query('delete from internal.manager_approvals where expires_at < now()')
  const { rows } = await sql.query<{ id: string }>(
    `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, expires_at)
     values ($1, $2, $3, now() + make_interval(mins => $4)) returning id`,
    [managerId, place.branchId, place.terminalId, LIFE_MINUTES],
  )
  return rows[0]!.id
}

export interface Person {
  id: string
  name: string | null
}

/** Takes the word of a manager, which counts once. A refusal that follows gives it back. */
export async function redeemApproval(
  sql: Sql,
  { managerId, approvalId }: z.infer<typeof managerApproval>,
  place: Place,
): Promise<Person> {
  const { rows } = await sql.query<Person>(
    `delete from internal.manager_approvals as given using profiles as manager
     where given.id = $1 and given.manager_id = $2 and given.branch_id = $3
       and given.terminal_id is not distinct from $4 and given.expires_at >= now() and manager.id = $2
     returning manager.id, manager.full_name as name`,
    [approvalId, managerId, place.branchId, place.terminalId],
  )
  if (!rows[0]) throw new Refusal('Please enter the manager PIN again.', { code: 'APPROVAL_NEEDED' })
  return rows[0]
}
