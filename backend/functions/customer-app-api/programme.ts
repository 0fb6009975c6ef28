import type { Sql } from '../../db/database'
import { refusal } from './route'

/** What a company says of itself to whoever holds one of its receipts. */
export interface Programme {
  tenantId: string
  slug: string
  isOpen: boolean
  name: string
  logoUrl: string | null
  termsUrl: string | null
  privacyUrl: string | null
  /** Which of its own texts it has published on our page. */
  publishesTerms: boolean
  publishesPrivacy: boolean
  supportEmail: string | null
}

/** Of a company; never the name of its app. */
export const IS_ID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

/**
 * By the company's id, or by the name that its app has. A company that has set up no app is named by its id, and one
 * can't take another's members by calling itself like that one's id.
 */
export async function findProgramme(sql: Sql, idOrSlug: string): Promise<Programme | undefined> {
  const { rows } = await sql.query<Programme>(
    `select c.id as "tenantId", coalesce(nullif(tenant_slug, ''), c.id::text) as slug,
       coalesce(is_enabled, false) as "isOpen",
       coalesce(nullif(app_display_name, ''), nullif(business_display_name, ''), c.name) as name,
       coalesce(nullif(app.logo_url, ''), c.logo_url) as "logoUrl",
       terms_url as "termsUrl", privacy_url as "privacyUrl", support_email as "supportEmail",
       coalesce(is_published and terms_of_service_text ~ '\\S', false) as "publishesTerms",
       coalesce(is_published and concat(privacy_policy_text, cookie_policy_text) ~ '\\S', false) as "publishesPrivacy"
     from customers c
     left join popia_config on popia_config.tenant_id = c.id
     left join customer_app_settings app on app.customer_id = c.id
     left join loyalty_settings loyalty on loyalty.customer_id = c.id
     where c.is_active and ${IS_ID.test(idOrSlug) ? 'c.id = $1' : 'tenant_slug = $1'}`,
    [idOrSlug],
  )
  return rows[0]
}

export async function openProgramme(sql: Sql, slug: string): Promise<Programme> {
  const programme = await findProgramme(sql, slug)
  if (programme?.isOpen) return programme
  throw refusal(
    403,
    'registration_closed',
    'Registration is not available right now. Please ask a team member at the till.',
  )
}

export interface Store {
  id: string
  name: string
}

/** Where guests can buy. What is tried out or shown to customers of ours is nobody's store. */
export async function storesOf(sql: Sql, tenantId: string): Promise<Store[]> {
  const { rows } = await sql.query<Store>(
    `select id, name from branches
     where customer_id = $1 and is_active and not is_demo and not is_sandbox order by name, id`,
    [tenantId],
  )
  return rows
}
