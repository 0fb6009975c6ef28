/**
 * Holds the kinds of registration and licence numbers a party can have, and decides which of them
 * may be printed. The table ties a key to its label, its kind of party and, for some, an option;
 * isPrintedType looks the key up there and compares that option with the ones it is given.
 * humanizeKey doesn't use the table and makes words of whatever key it gets.
 */
export interface PartyIdentifierType {
  key: string
  label: string
  appliesTo: 'any' | 'branch' | 'client'
  /** What the operator must have switched on for the company. */
  requiresOption?: 'compliance.firearms'
}

/**
 * `as const` keeps the literal type that requiresOption demands; widened to a string, the rows
 * that spread it would not compile.
 */
const firearms = { requiresOption: 'compliance.firearms' } as const

/** The registration and licence numbers that a company, a branch or a client may have. */
export const PARTY_IDENTIFIER_TYPES: readonly PartyIdentifierType[] = [
  { key: 'vat_number', label: 'VAT Number', appliesTo: 'any' },
  { key: 'company_registration', label: 'Company Registration', appliesTo: 'any' },
  { key: 'sa_id_number', label: 'Identity Number', appliesTo: 'any' },
  { key: 'passport', label: 'Passport', appliesTo: 'any' },
  { key: 'tax_clearance', label: 'Tax Clearance', appliesTo: 'any' },
  { key: 'bee_certificate', label: 'BEE Certificate', appliesTo: 'any' },
  { key: 'customs_code', label: 'Customs Client Code', appliesTo: 'branch' },
  { key: 'importer_exporter_code', label: 'Importer/Exporter Code', appliesTo: 'branch' },
  { key: 'firearm_dealer_licence', label: 'Firearm Dealer Licence', appliesTo: 'branch', ...firearms },
  { key: 'firearm_possession_licence', label: 'Firearm Licence', appliesTo: 'client', ...firearms },
  { key: 'gunsmith_licence', label: 'Gunsmith Licence', appliesTo: 'branch', ...firearms },
  { key: 'competency_certificate', label: 'Competency Certificate', appliesTo: 'client', ...firearms },
  { key: 'dedicated_status', label: 'Dedicated Hunter/Sports Status', appliesTo: 'client', ...firearms },
  { key: 'psira_registration', label: 'PSIRA Registration', appliesTo: 'any' },
  { key: 'liquor_licence', label: 'Liquor Licence', appliesTo: 'branch' },
  { key: 'sahpra_licence', label: 'SAHPRA Licence', appliesTo: 'branch' },
]

/** Such options are off until the operator switches them on. */
export function isPrintedType(type: string, options: readonly string[]): boolean {
  // A type that needs no option passes, and so does one that isn't in the table. With no options,
  // "vat_number" gives true and "gunsmith_licence" false.
  const required = PARTY_IDENTIFIER_TYPES.find(({ key }) => key === type)?.requiresOption
  return !required || options.includes(required)
}

/** "sa_id_number" gives "Sa Id Number". */
export const humanizeKey = (key: string | null | undefined): string =>
  (key ?? '').replaceAll('_', ' ').replace(/\b\p{L}/gu, (letter) => letter.toUpperCase())
