/*
 * Registers a member under his phone number, once per company. The number is looked up first, in
 * each spelling it may have been stored with. Only a row that this call has inserted earns the
 * welcome points, and a number that was taken already ends in a refusal that carries its holder.
 */
import { z } from 'zod'
import type { Row } from '../../../src/core/writes'
import { normalizePhoneE164 } from '../../../src/shared/phone'
import { Refusal } from '../runtime/define'
import { terminalAction } from './action'
import { jsonRows } from './rows'

/** A refusal with the code "23505" also has the `patron` who holds the number. */
export default terminalAction({
  fields: z.object({
    name: z.string().trim().min(1),
    phone: z.string().trim().min(1),
    email: z.string().nullish(),
  }),
  async run({ sql, fields, place }) {
    const { name, phone, email } = fields
    const known = await memberWith(phone)
    const { rows } = known
      ? { rows: [] }
      : await sql.query<{ id: string }>(
          `insert into patrons (customer_id, branch_id, name, phone_number, email) values ($1, $2, $3, $4, $5)
           on conflict (customer_id, phone_number) do nothing returning id`,
          [place.tenantId, place.branchId, name, normalizePhoneE164(phone), email || null],
        )
    const isNew = rows.length > 0
    if (isNew) {
      await sql.query(
        `select internal.award_points($1, welcome_points, 'bonus', 'Welcome bonus')
         from loyalty_settings where customer_id = $2 and is_enabled and welcome_points > 0`,
        [rows[0]!.id, place.tenantId],
      )
    }
    // Looked up again because another till may have inserted the number between the first look and
    // the insert. The insert then returns no id, and this finds the row that won.
    const patron = await memberWith(phone)
    // A member who registered offline goes on as the one who has his number.
    if (!isNew) throw new Refusal('This phone number is already registered', { code: '23505', patron })
    return { patron: patron! }

    async function memberWith(number: string) {
      const [found] = await jsonRows<Row<'patrons'>>(
        sql,
        `select * from patrons where customer_id = $1 and phone_number = any ($2)
         order by is_active desc, created_at limit 1`,
        [place.tenantId, spellingsOf(number)],
      )
      return found
    }
  },
})

/** Numbers are stored as each of their writers had them. */
function spellingsOf(phone: string): string[] {
  const full = normalizePhoneE164(phone)
  // With +27821234567 as the full form, `local` is 821234567, and the search also covers
  // 27821234567 and 0821234567. Other numbers are sought as typed and in full only.
  const local = /^\+27(\d{9})$/.exec(full)?.[1]
  return local ? [phone, full, `27${local}`, `0${local}`, local] : [phone, full]
}
