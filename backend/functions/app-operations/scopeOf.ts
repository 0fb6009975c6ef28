import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import type { CentreAction, Scope } from './action'

interface Standing {
  isAdministrator: boolean
  holdsKey: boolean
  own: string[]
}

/** A key alone isn't enough: managers of single stores have some of them too. */
export async function scopeOf(
  sql: Sql,
  customerId: string,
  { right, openToFranchisees }: Pick<CentreAction, 'right' | 'openToFranchisees'>,
): Promise<Scope> {
  const { rows } = await sql.query<Standing>(
    `select
       $1 = any (access.tenants('admin')) as "isAdministrator",
       $1 = any (access.tenants('admin', array[$2])) as "holdsKey",
       array(select id from branches where customer_id = $1 and id = any (access.branches('admin'))) as own`,
    [customerId, right],
  )
  const { isAdministrator, holdsKey, own } = rows[0]!
  if (isAdministrator || (holdsKey && right !== 'administrator')) {
    return { customerId, branchIds: null, isAdministrator }
  }
  if (openToFranchisees && own.length > 0) return { customerId, branchIds: own, isAdministrator }
  throw new Refusal('Forbidden: you have no right to this part of the app operations.', { code: 'FORBIDDEN' })
}
