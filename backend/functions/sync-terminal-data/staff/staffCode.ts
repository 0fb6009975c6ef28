import { waitText } from '../../../../src/shared/waitText'
import { type FunctionCall, Refusal } from '../../runtime/define'
import type { Place } from '../../runtime/terminals'
import { jsonRows } from '../rows'

export interface TillStaff {
  id: string
  full_name: string | null
  waiter_code: string
  phone: string | null
  phone_mfa_verified_at: string | null
  roles: string[]
  manager_permissions: string[]
  /** As what he may allow the action in question. */
  level: 'Admin' | 'Customer Admin' | 'Branch Manager' | 'Manager' | null
}

type CodeCall = Pick<FunctionCall<unknown>, 'sql' | 'caller' | 'keep'> & { place: Place }

/** Before a code is looked at. A right one is forgiven with `internal.forgive_codes`. */
export async function countGuess(
  { sql, keep }: Pick<CodeCall, 'sql' | 'keep'>,
  guesser: string,
  what = 'PINs',
): Promise<void> {
  const { rows } = await sql.query<{ wait: number }>('select internal.try_code($1) as wait', [guesser])
  await keep()
  const waitSeconds = rows[0]!.wait
  if (waitSeconds > 0) {
    const error = `Too many wrong ${what}. Wait ${waitText(waitSeconds * 1000)} and try again.`
    throw new Refusal(error, { code: '1004', waitSeconds })
  }
}

/**
 * The branch's member of staff with this code, managers first. Wrong codes are counted for the terminal, or for the
 * person who asks without one, and from the fifth on the pad stays closed for a while.
 */
export async function tryCode(
  { sql, caller, keep, place }: CodeCall,
  code: string,
  accepts: (person: TillStaff) => boolean = () => true,
  permission: string | null = null,
): Promise<TillStaff | null> {
  const guesser = place.terminalId ?? caller.userId ?? 'server'
  await countGuess({ sql, keep }, guesser)
  const people = await jsonRows<TillStaff>(
    sql,
    `select staff.*, internal.manager_level(roles, manager_permissions, $4) as level
     from internal.till_staff($1, $2) as staff
     where trim(waiter_code) = trim($3)
     order by internal.manager_level(roles, manager_permissions, $4) is null`,
    [place.tenantId, place.branchId, code, permission],
  )
  const person = people.find(accepts)
  if (person) await sql.query('select internal.forgive_codes($1)', [guesser])
  return person ?? null
}
