import { z } from 'zod'
import { isEasyPin } from '../../../src/shared/easyPin'
import type { Sql } from '../../db/database'
import { type FunctionCall, Refusal } from '../runtime/define'
import { countGuess } from '../sync-terminal-data/staff/staffCode'

const staffCode = (pattern: RegExp, text: string) =>
  z
    .string()
    .regex(pattern, text)
    .refine((pin) => !isEasyPin(pin), 'This PIN is too easy to guess (e.g. 0000, 1234)')

export const newStaffCode = staffCode(/^\d{4,6}$/, 'PIN must have 4 to 6 digits')
export const ownStaffCode = staffCode(/^\d{4}$/, 'PIN must be exactly 4 digits')

/** By this a page knows that another number will do. */
export const PIN_TAKEN = 'PIN_TAKEN'

interface Wanted {
  pin: string
  /** Who shall have it; null for somebody who is being hired. */
  userId: string | null
  tenantId: string | null
}

/**
 * Refuses a code that somebody of the company has. A free number tells as much as one that is in use, and a manager's
 * opens what only he may do: whoever doesn't see all codes anyway gets a few tries for each person. To be called before
 * anything is written.
 */
export async function mustBeFree(
  { sql, caller, keep }: Pick<FunctionCall<unknown>, 'sql' | 'caller' | 'keep'>,
  { pin, userId, tenantId }: Wanted,
): Promise<void> {
  const { rows } = await sql.query(
    `select from profiles other
     where trim(waiter_code) = $1 and id is distinct from $2 and (customer_id = $3 or exists (
       select from user_assignments theirs
       where theirs.user_id = other.id and (theirs.customer_id = $3
         or theirs.customer_id in (select customer_id from user_assignments where user_id = $2))))`,
    [pin, userId, tenantId],
  )
  const isTaken = rows.length > 0
  if (caller.role !== 'service_role' && !(await seesAllCodes(sql, tenantId))) {
    if (userId) await countGuess({ sql, keep }, `new PINs of ${userId}`)
    else if (isTaken || (await hasHiredMany(sql))) {
      await countGuess({ sql, keep }, `new PINs by ${caller.userId}`)
    }
  }
  if (isTaken) {
    throw new Refusal(`PIN ${pin} is already in use. Please choose another.`, { code: PIN_TAKEN })
  }
}

/** A branch that opens hires so many in one afternoon. Who goes on, dismissing them again, tries out all numbers. */
const HIRED_IN_A_DAY = 20

async function hasHiredMany(sql: Sql): Promise<boolean> {
  const { rows } = await sql.query<{ hired: number }>(
    `select count(*)::integer as hired from audit_logs
     where user_id = access.caller() and action_type = 'admin_user_invited' and created_at > now() - interval '1 day'`,
  )
  return rows[0]!.hired >= HIRED_IN_A_DAY
}

async function seesAllCodes(sql: Sql, tenantId: string | null): Promise<boolean> {
  const { rows } = await sql.query<{ sees: boolean }>(
    `select access.is_operator() or coalesce($1::uuid = any (access.tenants('admin')), false) as sees`,
    [tenantId],
  )
  return rows[0]!.sees
}
