/**
 * The title and description text of a page about the offer for restaurant groups.
 */
export const ENTERPRISE_TITLE = 'Enterprise & Franchise POS | Tillora'
export const ENTERPRISE_DESCRIPTION =
  'Tillora Groupdeck — multi-tenant POS, governance, royalties and finance for restaurant groups and franchise brands across South Africa.'
