import { z } from 'zod'
import type { Sql } from '../../db/database'
import type { Caller } from '../../identity'
import { Refusal } from './define'
import type { Place } from './terminals'

/** The action follows the PIN at once; a bad line may need a second attempt. */
export const LIFE_MINUTES = 5

/** What a till hands in with an action that a manager has to allow. It is taken once, at the same terminal. */
export const managerApproval = z.object({ managerId: z.uuid(), approvalId: z.uuid() })

/**
 * Notes that somebody has just proved to stand at this place who may allow what the permission guards, and gives the
 * word for that alone. A till that names no permission gets one that no action takes.
 */
export async function grantApproval(
  sql: Sql,
  managerId: string,
  place: Place,
  permission: string | null,
): Promise<string> {
  await sql.query('delete from internal.manager_approvals where expires_at < now()')
  const { rows } = await sql.query<{ id: string }>(
    `insert into internal.manager_approvals (manager_id, branch_id, terminal_id, permission, expires_at)
     values ($1, $2, $3, $4, now() + make_interval(mins => $5)) returning id`,
    [managerId, place.branchId, place.terminalId, permission, LIFE_MINUTES],
  )
  return rows[0]!.id
}

export interface Person {
  id: string
  name: string | null
}

type Approval = z.infer<typeof managerApproval>

/** Who gave this word here for what the permission guards. It counts once. Null when nobody did. */
export async function takeApproval(
  sql: Sql,
  { managerId, approvalId }: Approval,
  place: Place,
  permission: string,
): Promise<Person | null> {
  const { rows } = await sql.query<Person>(
    `select id, full_name as name
     from internal.take_approval($1, $2, $3, $4, $5) as manager_id join profiles on id = manager_id`,
    [approvalId, managerId, place.branchId, place.terminalId, permission],
  )
  return rows[0] ?? null
}

/** The same for an action that can't do without. A refusal that follows gives the word back. */
export async function redeemApproval(...approval: Parameters<typeof takeApproval>): Promise<Person> {
  const person = await takeApproval(...approval)
  if (!person) throw new Refusal('Please enter the manager PIN again.', { code: 'APPROVAL_NEEDED' })
  return person
}

/** Whose word a till has for a guarded action: of the member of staff who stands at it, or of a manager who gave his PIN. */
export const allowedBy = z.object({ staffId: z.uuid().nullish(), approval: managerApproval.nullish() })

/** Who allows it. Refuses where nobody does who may. */
export async function personAllowing(
  { sql, caller, place }: { sql: Sql; caller: Caller; place: Place },
  { staffId, approval }: z.infer<typeof allowedBy>,
  permission: string,
): Promise<Person> {
  if (approval) return redeemApproval(sql, approval, place, permission)
  const { rows } = await sql.query<Person>(
    'select id, full_name as name from profiles where id = $1 and internal.may_allow(id, $2, $4, $3, $5)',
    // Who asks without a terminal speaks for himself alone.
    [
      place.terminalId ? staffId : caller.userId,
      permission,
      place.branchId,
      place.tenantId,
      place.terminalId,
    ],
  )
  if (!rows[0]) throw new Refusal('A manager has to allow this.', { code: 'APPROVAL_NEEDED' })
  return rows[0]
}

/**
 * The same for what has waited on a till, so that his word may be too old, or none was given because the device judged
 * his PIN. Then only the till says that he has allowed it.
 */
export const waitedApproval = z.object({ managerId: z.uuid(), approvalId: z.uuid().nullish() })

/** Who allowed it, if he may, and whether the backend had his word. */
export async function personWhoAllowed(
  sql: Sql,
  { managerId, approvalId }: z.infer<typeof waitedApproval>,
  place: Place,
  permission: string,
): Promise<(Person & { isConfirmed: boolean }) | null> {
  const person = approvalId && (await takeApproval(sql, { managerId, approvalId }, place, permission))
  if (person) return { ...person, isConfirmed: true }
  const { rows } = await sql.query<Person>(
    `select id, full_name as name from internal.till_staff($1, $2)
     where id = $3 and internal.manager_level(roles, manager_permissions, $4) is not null`,
    [place.tenantId, place.branchId, managerId, permission],
  )
  return rows[0] ? { ...rows[0], isConfirmed: false } : null
}

/** How an audit entry names him. Without a line a till judged the PIN alone, and only its own word says whose it was. */
export const managerNoted = (manager: Person | null | undefined) =>
  manager
    ? { manager_confirmed: true, authorized_by_id: manager.id, authorized_by_name: manager.name }
    : { manager_confirmed: false }
