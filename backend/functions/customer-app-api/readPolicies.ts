/*
 * Answers the policy texts that a company has published, found by its id alone. Text that doesn't
 * have the form of an id never reaches the database, and ends in the same 404 as a company that is
 * inactive, has published nothing or has only blank texts.
 */
import { z } from 'zod'
import { IS_ID } from './programme'
import { refusal, route } from './route'

interface Policies {
  company: string
  registration: string | null
  officer: string | null
  officerEmail: string | null
  officerPhone: string | null
  version: string | null
  /**
   * One text with a visible character is enough for the query to find the company, so the other
   * two may still be null or blank.
   */
  privacy: string | null
  cookies: string | null
  terms: string | null
}

/** What a company has published of how it treats personal information. */
export default route({
  fields: z.object({ customerId: z.string() }),
  async run({ sql, fields }) {
    const { rows } = IS_ID.test(fields.customerId)
      ? await sql.query<Policies>(
          `select name as company, company_registration as registration, information_officer_name as officer,
             information_officer_email as "officerEmail", information_officer_phone as "officerPhone",
             privacy_policy_version as version, privacy_policy_text as privacy, cookie_policy_text as cookies,
             terms_of_service_text as terms
           from popia_config join customers on customers.id = tenant_id
           where tenant_id = $1 and is_active and is_published
             and concat(privacy_policy_text, cookie_policy_text, terms_of_service_text) ~ '\\S'`,
          [fields.customerId],
        )
      : { rows: [] }
    const [policies] = rows
    if (!policies) throw refusal(404, 'not_published', 'This company has published no policies here.')
    return policies
  },
})
