import { isE164Phone, normalizePhoneE164 } from '../../../src/shared/phone'
import type { Sql } from '../../db/database'
import { Refusal } from '../runtime/define'

export const purposeOf = (userId: string) => `second factor of ${userId}`

/** The number that a person's codes go to; the profile form stores it as it was typed. */
export async function phoneOf(sql: Sql, userId: string): Promise<string> {
  const { rows } = await sql.query<{ phone: string | null }>('select phone from profiles where id = $1', [
    userId,
  ])
  const phone = normalizePhoneE164(rows[0]?.phone)
  if (!isE164Phone(phone)) {
    throw new Refusal('Your profile holds no valid mobile number. Ask your administrator to add it.')
  }
  return phone
}
