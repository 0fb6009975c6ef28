import type { Row } from '../../../src/core/writes'
import { normalizePhoneE164 } from '../../../src/shared/phone'
import type { Sql } from '../../db/database'
import { jsonRows } from '../sync-terminal-data/rows'

export interface NewMember {
  name: string
  phone: string
  email: string | null | undefined
}

/** As the index on this table has it. */
const PLAIN_PHONE = `regexp_replace(phone_number, '[[:space:]()-]', '', 'g')`

/** Tills have no use for when somebody was born. */
export const forTills = (member: Row<'patrons'>): Row<'patrons'> => ({ ...member, date_of_birth: null })

/** Who has this number at a company, however it was written down. */
export async function memberWith(
  sql: Sql,
  tenantId: string,
  phone: string,
): Promise<Row<'patrons'> | undefined> {
  const [found] = await jsonRows<Row<'patrons'>>(
    sql,
    `select * from patrons where customer_id = $1 and ${PLAIN_PHONE} = any ($2)
     order by is_active desc, created_at limit 1`,
    [tenantId, spellingsOf(phone)],
  )
  return found
}

/** Makes a member with the welcome points, unless the number has one already. */
export async function registerMember(
  sql: Sql,
  { tenantId, branchId }: { tenantId: string; branchId: string | null },
  { name, phone, email }: NewMember,
): Promise<{ member: Row<'patrons'>; isNew: boolean }> {
  const known = await memberWith(sql, tenantId, phone)
  if (known) return { member: known, isNew: false }
  const { rows } = await sql.query<{ id: string }>(
    `insert into patrons (customer_id, branch_id, name, phone_number, email) values ($1, $2, $3, $4, $5)
     on conflict (customer_id, phone_number) do nothing returning id`,
    [tenantId, branchId, name, normalizePhoneE164(phone), email || null],
  )
  const isNew = rows.length > 0
  if (isNew) {
    await sql.query('select internal.welcome_member($1)', [rows[0]!.id])
  }
  return { member: (await memberWith(sql, tenantId, phone))!, isNew }
}

/** Numbers are stored as each of their writers had them. */
function spellingsOf(phone: string): string[] {
  const full = normalizePhoneE164(phone)
  const local = /^\+27(\d{9})$/.exec(full)?.[1]
  return local ? [full, `27${local}`, `0${local}`, local] : [full]
}
