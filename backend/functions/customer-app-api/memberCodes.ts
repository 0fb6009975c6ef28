import type { Sql } from '../../db/database'
import { refusal } from './route'

export const purposeOf = (tenantId: string, phone: string) => `membership of ${phone} at ${tenantId}`

interface Asking {
  phone: string
  address: string
  tenant_id: string
}

/**
 * The most codes a day that nobody enters. The shop pays for each, and anybody may ask for them. Those that are entered
 * went to a guest, and a good day may bring thousands of them.
 */
const LIMITS: { by: keyof Asking; most: number; refusal: string }[] = [
  // However many shops are made to send them: a phone that buzzes without end is a weapon.
  { by: 'phone', most: 10, refusal: 'Too many codes were sent to this number today.' },
  // All phones of a mobile network share a few addresses.
  { by: 'address', most: 100, refusal: 'Too many codes were sent from this network today.' },
  // At 25 cents a message this is the most that a prank costs the shop in a day: R75.
  { by: 'tenant_id', most: 300, refusal: 'Too many codes were sent today.' },
]

/** Counts one more code and answers its id, by which the guest's page names it. */
export async function countCode(sql: Sql, asking: Asking): Promise<string> {
  await sql.query(`delete from internal.member_codes where created_at < now() - interval '1 day'`)
  for (const { by, most, refusal: text } of LIMITS) {
    // Many that ask at once would else all find room for one more.
    await sql.query('select pg_advisory_xact_lock(hashtext($1))', [`member codes by ${by} ${asking[by]}`])
    const { rows } = await sql.query<{ sent: number }>(
      `select count(*)::int as sent from internal.member_codes where ${by} = $1 and not is_entered`,
      [asking[by]],
    )
    if (rows[0]!.sent >= most) {
      throw refusal(429, 'too_many_codes', `${text} Please ask a team member at the till to add you.`)
    }
  }
  const { rows } = await sql.query<{ id: string }>(
    'insert into internal.member_codes (phone, address, tenant_id) values ($1, $2, $3) returning id',
    [asking.phone, asking.address, asking.tenant_id],
  )
  return rows[0]!.id
}

/** Whoever enters a code has the phone, so those that came before it were no prank either. */
export async function noteEntered(sql: Sql, tenantId: string, phone: string): Promise<void> {
  await sql.query('update internal.member_codes set is_entered = true where tenant_id = $1 and phone = $2', [
    tenantId,
    phone,
  ])
}
