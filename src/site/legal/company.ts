/**
 * Supplies the company's details to legal texts from the settings that Vite puts in when it
 * builds. What isn't set becomes a gap in [brackets], which LegalText highlights.
 */
const set: Partial<Record<string, string>> = import.meta.env

const email = set.VITE_OWNER_EMAIL

/**
 * With || an empty setting counts as missing too; ?? would let it through and leave a hole in the
 * sentence. The e-mail comes as a link, and as plainEmail where a text needs the bare address.
 */
const DETAILS = {
  name: set.VITE_OWNER_NAME || '[registered company name]',
  registration: set.VITE_OWNER_REGISTRATION || '[registration number]',
  vat: set.VITE_OWNER_VAT_NUMBER || '[VAT number]',
  address: set.VITE_OWNER_ADDRESS || '[registered address]',
  shortAddress: set.VITE_OWNER_SHORT_ADDRESS || '[floor and building]',
  phone: set.VITE_OWNER_PHONE || '[telephone number]',
  officer: set.VITE_OWNER_INFORMATION_OFFICER || '[information officer]',
  email: email ? `[${email}](mailto:${email})` : '[email address]',
  plainEmail: email || '[email address]',
  draft: '[Draft: the owner has still to confirm the wording, and to fill in what stands in brackets.]',
}

/** Puts the company's details where a legal text names them, as in {registration}. */
export function withCompany(text: string): string {
  // Put together on each call, so host and year are those of the moment. Without a host the link
  // home is named Tillora.
  const details: Partial<Record<string, string>> = {
    ...DETAILS,
    capitalName: DETAILS.name.toUpperCase(),
    home: `[${location.host || 'Tillora'}](/)`,
    year: String(new Date().getFullYear()),
  }
  // An unknown name stays as it was, braces included, and so shows up on the page. Values are not
  // searched again for placeholders.
  return text.replace(/\{(\w+)\}/g, (unknown, name: string) => details[name] ?? unknown)
}
