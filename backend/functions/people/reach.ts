import { isDatabaseError, type Sql } from '../../db/database'
import { type FunctionCall, Refusal } from '../runtime/define'
import { PIN_TAKEN } from './staffCode'

type Call = Pick<FunctionCall<unknown>, 'sql' | 'caller'>

export async function administeredPerson(call: Call, userId: string): Promise<Person> {
  const person = await findAdministered(call, userId)
  if (!person) throw new Refusal('You may not change this person.')
  return person
}

/** Holds him until the function ends: of two who change the same person the second sees what the first one did. */
export async function findAdministered({ sql, caller }: Call, userId: string): Promise<Person | undefined> {
  const find = () =>
    sql.query<Person>(
      `select id, full_name as "fullName", email, email_confirmed as "isConfirmed", customer_id as "tenantId"
       from profiles where id = $1 and ($2 or access.administers(id)) for no key update`,
      [userId, caller.role === 'service_role'],
    )
  // A query that had to wait has judged by what stood before: whoever was dismissed meanwhile would get a role again.
  const { rows } = await find()
  return rows[0] && (await find()).rows[0]
}

export interface Person {
  id: string
  fullName: string | null
  email: string | null
  isConfirmed: boolean
  tenantId: string | null
}

/** `refused` says before the reason what was asked for. */
export async function mustMayAppoint({ sql, caller }: Call, role: string, refused = ''): Promise<void> {
  if (caller.role === 'service_role') return
  const { rows } = await sql.query<{ may: boolean }>('select access.may_appoint($1) as may', [role])
  if (!rows[0]!.may) {
    const reason = `You may not make anybody a ${role.replace('_', ' ')}: your role gives no permission.`
    throw new Refusal(refused + reason)
  }
}

/** A right at a branch or, without one, in the whole company. */
export interface Grant {
  permission: string
  branchId: string | null
}

export async function mustMayGive(call: Call, tenantId: string | null, grants: Grant[]): Promise<void> {
  const refused = await refusedGrant(call, tenantId, grants)
  if (!refused) return
  const right = refused.permission.replaceAll('_', ' ')
  throw new Refusal(`You may not give or take "${right}" ${refused.place}: you have no permission to.`)
}

/** Who works where is given like a right: by whoever may manage users there. Null is the whole company. */
export async function mustMayPlace(
  call: Call,
  tenantId: string,
  branchIds: (string | null)[],
): Promise<void> {
  const grants = branchIds.map((branchId) => ({ permission: 'manage_users', branchId }))
  const refused = await refusedGrant(call, tenantId, grants)
  if (!refused) return
  throw new Refusal(
    `You may not decide who works ${refused.place}: you have no permission to manage users there.`,
  )
}

async function refusedGrant(
  { sql, caller }: Call,
  tenantId: string | null,
  grants: Grant[],
): Promise<{ permission: string; place: string } | undefined> {
  if (caller.role === 'service_role') return
  // What somebody may give in the whole company he may give at each branch: a list for 25 branches is asked for once.
  const { rows } = await sql.query<{ permission: string; place: string }>(
    `with asked as (select * from jsonb_to_recordset($2) as asked (permission text, "branchId" uuid)),
       everywhere as materialized (
         select permission, access.may_give(permission, $1) as may from asked group by permission)
     select permission, case
         when "branchId" is null then 'for the whole company'
         when id is null or not $1 = any (access.tenants()) then 'there'
         else 'at ' || name
       end as place
     from asked join everywhere using (permission) left join branches on id = "branchId" and customer_id = $1
     where case
       when "branchId" is null then not may
       else id is null or not may and not access.may_give(permission, $1, id)
     end
     limit 1`,
    [tenantId, JSON.stringify(grants)],
  )
  return rows[0]
}

/** Raised in words for people: the last administrator, somebody who works for another company. */
const RULE_BROKEN = '23514'
const TAKEN = '23505'

/**
 * Writes, and says what the database refuses as the function's own refusal. Rules that look at the whole are judged here
 * and not after the reply.
 */
export async function settle<Result>(sql: Sql, write: () => Promise<Result>): Promise<Result> {
  try {
    const result = await write()
    await sql.query('set constraints all immediate')
    return result
  } catch (error) {
    if (!isDatabaseError(error)) throw error
    if (error.code === RULE_BROKEN && !error.constraint) throw new Refusal(error.message)
    if (error.code === TAKEN && error.constraint === 'profiles_email_key')
      throw new Refusal(ADDRESS_TAKEN, { field: 'email' })
    if (error.code === TAKEN && error.constraint === 'profiles_waiter_code_key') {
      throw new Refusal('The PIN chosen is already in use. Please choose another.', { code: PIN_TAKEN })
    }
    throw error
  }
}

export const ADDRESS_TAKEN =
  'A user with this email already exists in the system. Use a different email, or remove the existing account first.'
