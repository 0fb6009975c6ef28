import type { Row } from '../../../src/core/writes'
import type { Sql } from '../../db/database'
import { memberWith } from '../members/registerMember'
import { storesOf } from './programme'
import { refusal } from './route'

export interface MemberProfile {
  displayName: string
  email: string
  preferredStoreId: string
  /** He has accepted the terms, here or earlier. Members whom only the till knows haven't. */
  registrationComplete: boolean
}

/** A company that closed somebody's membership did so for a reason: he can't open it again by himself. */
export async function memberOf(
  sql: Sql,
  tenantId: string,
  phone: string,
): Promise<Row<'patrons'> | undefined> {
  const member = await memberWith(sql, tenantId, phone)
  if (!member || member.is_active) return member
  throw refusal(403, 'membership_closed', 'This membership was closed. Please ask a team member at the till.')
}

export async function profileOf(sql: Sql, tenantId: string, phone: string): Promise<MemberProfile> {
  const member = await memberOf(sql, tenantId, phone)
  const stores = member?.branch_id ? await storesOf(sql, tenantId) : []
  const { rows } = await sql.query<{ given: boolean }>(
    `select is_given as given from internal.member_consents
     where patron_id = $1 and kind = 'terms' order by id desc limit 1`,
    [member?.id ?? null],
  )
  return {
    displayName: member?.name ?? '',
    email: member?.email ?? '',
    preferredStoreId: stores.find(({ id }) => id === member?.branch_id)?.id ?? '',
    registrationComplete: rows[0]?.given ?? false,
  }
}
