/*
 * Works out what somebody may do in a company and which stores he sees there. `standingOf` asks
 * the database once; `mayAsk` and `scopeOf` then decide from its answer alone, for whichever
 * action is asked for.
 */
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'
import type { CentreAction, Scope } from './action'

export interface Standing {
  isAdministrator: boolean
  /** Of the whole company. */
  keys: string[]
  /** Stores whose franchisee he is. */
  own: string[]
}

type Guarded = Pick<CentreAction, 'right' | 'openToFranchisees'>

const KEYS = ['global', 'settings', 'wallets', 'orders', 'notifications', 'rollout'].map(
  (section) => `manage_patron_app_${section}`,
)

/** A key alone isn't enough: managers of single stores have some of them too. */
export async function standingOf(sql: Sql, customerId: string): Promise<Standing> {
  // A select without a `from` gives one row even for somebody with no rights: false and two empty
  // lists.
  const { rows } = await sql.query<Standing>(
    `select
       $1 = any (access.tenants('admin')) as "isAdministrator",
       array(select key from unnest($2::text[]) as key where $1 = any (access.tenants('admin', array[key]))) as keys,
       array(select id from branches where customer_id = $1 and id = any (access.branches('admin'))) as own`,
    [customerId, KEYS],
  )
  return rows[0]!
}

export function mayAsk(
  { isAdministrator, keys, own }: Standing,
  { right, openToFranchisees }: Guarded,
): boolean {
  // `any` asks for at least one of the keys, no matter which.
  const holdsKey = right === 'any' ? keys.length > 0 : keys.includes(right)
  return isAdministrator || holdsKey || Boolean(openToFranchisees && own.length > 0)
}

export function scopeOf(customerId: string, standing: Standing, action: Guarded): Scope {
  if (!mayAsk(standing, action)) {
    throw new Refusal('Forbidden: you have no right to this part of the app operations.', {
      code: 'FORBIDDEN',
    })
  }
  const { isAdministrator, own } = standing
  // Asked again as if franchisees were shut out, to learn whether the right comes from the
  // company. If it does, `branchIds` is null and stands for all stores, even for somebody who also
  // has stores of his own; otherwise it holds just those.
  const isOfCompany = mayAsk(standing, { ...action, openToFranchisees: false })
  return { customerId, branchIds: isOfCompany ? null : own, isAdministrator }
}
