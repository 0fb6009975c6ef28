/*
 * Answers the start-up request of a terminal with its branch, branding, receipt template, loyalty
 * settings, slip printers and display code. The identity in the request is checked first, and the
 * ids which that check returns, not the ones that were sent, select the data afterwards. One SQL
 * statement gathers the parts as columns of a single row; modifiers take a further call, made only
 * on request. The row is then reshaped, so that the reply carries one chosen template.
 */
import { z } from 'zod'
import type { SessionParts } from '../../../src/device/posSessionCache'
import { chooseReceiptTemplate, type ReceiptTemplate } from '../../../src/printing/receiptTemplate'
import { serverFunction } from '../runtime/define'
import { terminalAuth, trustedTerminal } from '../runtime/terminals'
import { modifierCatalogue } from './modifierCatalogue'

/** A catalogue has 10,000 products and more; beyond this somebody else asks. */
const MAX_PRODUCTS = 50_000

/**
 * The keys must equal the quoted aliases in the query. A part without a row comes as null, a list
 * without rows as an empty array.
 */
interface Found {
  branch: SessionParts['branch'] | null
  customerBranding: SessionParts['branding'] | null
  templates: ReceiptTemplate[]
  loyaltySettings: SessionParts['loyaltySettings'] | null
  receiptPrinters: SessionParts['receiptPrinters']
  /** Opens its own customer display. A kiosk has none. */
  customerDisplayCode: string | null
  isScanOnly: boolean
}

/** What a till needs before its first sale, in one reply. */
export default serverFunction({
  access: 'anyone',
  input: terminalAuth.extend({
    includeModifiers: z.boolean().nullish(),
    productIds: z.array(z.uuid()).max(MAX_PRODUCTS).nullish(),
  }),
  async run({ sql, input: { includeModifiers, productIds, ...identity } }) {
    const { id, kind, branchId, tenantId } = await trustedTerminal(sql, identity, { openToKiosks: true })
    // A select without a from clause gives exactly one row, which is why rows[0] can be relied on
    // below.
    const { rows } = await sql.query<Found>(
      `select
         (select to_jsonb(found) from (
            select code, name, is_vat_registered, vat_number, registration_number, address, contact_phone,
              stock_enforcement, is_sandbox, is_demo
            from branches where id = $1) found) as branch,
         (select to_jsonb(found) from (
            select name, business_display_name, logo_url, is_vat_registered, vat_number, registration_number
            from customers where id = $2) found) as "customerBranding",
         (select coalesce(jsonb_agg(t), '[]') from receipt_templates t where customer_id = $2) as templates,
         (select to_jsonb(s) from loyalty_settings s where customer_id = $2) as "loyaltySettings",
         (select coalesce(jsonb_agg(p order by p.name), '[]') from branch_printers p
          where branch_id = $1 and is_active and printer_type in ('thermal_slip', 'slip', 'receipt'))
            as "receiptPrinters",
         (select customer_display_code from terminals where id = $3 and $4 = 'pos') as "customerDisplayCode",
         coalesce((select settings #> '{setup_options,scan_only_mode}' = 'true' from terminal_settings
            where terminal_id = $3), false) as "isScanOnly"`,
      [branchId, tenantId, id, kind],
    )
    // Without the flag the key is absent from the reply, not empty.
    const modifierCatalog = includeModifiers
      ? { modifierCatalog: await modifierCatalogue(sql, tenantId, branchId, productIds ?? []) }
      : {}
    // Both are taken out of the rest, or the reply would also carry each template of the company.
    const { templates, isScanOnly, ...parts } = rows[0]!
    const receiptTemplate = chooseReceiptTemplate(templates, branchId)
    return { ok: true, ...parts, terminal: { kind, isScanOnly }, receiptTemplate, ...modifierCatalog }
  },
})
