import { isE164Phone, maskPhone, normalizePhoneE164 } from '../../../src/shared/phone'
import type { Sql } from '../../db/database'

interface Typed {
  email: string
  phone: string
}

interface KnownCompany {
  id: string
  name: string
  email: string | null
  phone: string | null
  hasEmail: boolean
  hasPhone: boolean
}

/** However the number was typed, its end says whose it is. */
const TELLING_DIGITS = 9

/**
 * A company that can be reached where the person says that he can be. It is never looked for by its name: anybody could
 * then list who our customers are.
 */
export async function findKnownCompany(sql: Sql, { email, phone }: Typed): Promise<KnownCompany | undefined> {
  const number = normalizePhoneE164(phone)
  const { rows } = await sql.query<KnownCompany>(
    `select id, name, contact_email as email, contact_phone as phone, "hasEmail", "hasPhone"
     from customers c, lateral (select
       coalesce(lower(contact_email) = lower($1), false) as "hasEmail",
       coalesce(right(regexp_replace(contact_phone, '\\D', '', 'g'), $3) = $2, false) as "hasPhone") as found
     where ("hasEmail" or "hasPhone") and is_active and not is_demo
       -- Whoever begins anew must not be shown what he has given up.
       and not exists (select from internal.sign_ups where customer_id = c.id and confirmed_at is null)
     order by "hasEmail" desc, "hasPhone" desc, created_at limit 1`,
    [email.trim(), isE164Phone(number) ? number.slice(-TELLING_DIGITS) : null, TELLING_DIGITS],
  )
  return rows[0]
}

const maskEmail = (email: string) => email.replace(/^(.).*(?=@)/, '$1****')

/** What a stranger may see of it: enough to know his own company again. */
export function asMatch({ name, email, phone, hasEmail, hasPhone }: KnownCompany) {
  return {
    confidence_level: hasEmail && hasPhone ? 'very_high' : hasEmail ? 'high' : 'medium',
    company_name: name,
    email: email && maskEmail(email),
    mobile: phone && maskPhone(normalizePhoneE164(phone)),
    match_evidence: [hasEmail && 'Same e-mail address', hasPhone && 'Same mobile number'].filter(
      (text) => text !== false,
    ),
  }
}
