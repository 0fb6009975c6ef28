import { z } from 'zod'
import { isE164Phone, normalizePhoneE164 } from '../../../../src/shared/phone'
import { terminalAction } from '../action'
import { countGuess } from '../staff/staffCode'

/**
 * For a member who says his whole number where nobody serves him. Passers-by would else learn names by trying numbers, so
 * he is greeted by his first name, and too many misses close the field for a while.
 */
export default terminalAction({
  openToKiosks: true,
  fields: z.object({ phone: z.string().max(30) }),
  async run({ fields, place, ...call }): Promise<{ member: { id: string; firstName: string } | null }> {
    const phone = normalizePhoneE164(fields.phone)
    if (!isE164Phone(phone)) return { member: null }
    const guesser = `member at ${place.terminalId ?? call.caller.userId}`
    await countGuess(call, guesser, 'numbers')
    const { rows } = await call.sql.query<{ id: string; name: string; phone: string }>(
      `select id, name, phone_number as phone from patrons
       where customer_id = $1 and is_active
         and right(regexp_replace(phone_number, '\\D', '', 'g'), $3) = right($2, $3)
       order by last_visit desc nulls last, id`,
      [place.tenantId, phone, LOCAL_DIGITS],
    )
    const found = rows.find((row) => normalizePhoneE164(row.phone) === phone)
    if (!found) return { member: null }
    await call.sql.query('select internal.forgive_codes($1)', [guesser])
    return { member: { id: found.id, firstName: found.name.trim().split(/\s+/)[0]! } }
  },
})

/** However a number is written, it ends like this. */
const LOCAL_DIGITS = 7
