import { z } from 'zod'
import { findProgramme, IS_ID, storesOf } from './programme'
import { refusal, route } from './route'

/** Another address, such as a script, would run on the page of whoever presses it. */
const webAddress = (text: string | null) => (/^https?:\/\//i.test(text ?? '') ? text! : undefined)

/** Where a receipt's code leads. */
export default route({
  fields: z.object({
    customerId: z.string().min(1, 'This registration link is not valid.'),
    branchId: z.string().optional(),
  }),
  async run({ sql, fields, pageUrl }) {
    // By the names of apps anybody could find out who our clients are.
    const programme = IS_ID.test(fields.customerId) && (await findProgramme(sql, fields.customerId))
    if (!programme) throw refusal(404, 'unknown_link', 'This registration link is no longer active.')
    const stores = fields.branchId ? await storesOf(sql, programme.tenantId) : []
    const { publishesTerms, publishesPrivacy } = programme
    const published = pageUrl(`/policies/${programme.tenantId}`)
    return {
      tenantSlug: programme.slug,
      registrationEnabled: programme.isOpen,
      brand: { displayName: programme.name, logoUrl: webAddress(programme.logoUrl) },
      branch: stores.find(({ id }) => id === fields.branchId),
      legal: {
        termsUrl: webAddress(programme.termsUrl) ?? (publishesTerms ? `${published}#terms` : undefined),
        privacyUrl: webAddress(programme.privacyUrl) ?? (publishesPrivacy ? published : undefined),
      },
      supportEmail: programme.supportEmail ?? undefined,
    }
  },
})
