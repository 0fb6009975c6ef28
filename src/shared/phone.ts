/** International form: a plus, a digit other than 0, and 7 to 14 more. */
export function isE164Phone(text: string | null | undefined): boolean {
  return /^\+[1-9]\d{7,14}$/.test(text ?? '')
}

/** Brings South African ways of writing a number to the international form and leaves every other as typed. */
export function normalizePhoneE164(text: string | null | undefined): string {
  const digits = (text ?? '').replace(/[\s\-()]/g, '')
  if (/^0\d{9}$/.test(digits)) return `+27${digits.slice(1)}`
  if (/^27\d{9}$/.test(digits)) return `+${digits}`
  if (/^[1-9]\d{8}$/.test(digits)) return `+27${digits}`
  return digits
}

/**
 * What a field for a number of ten digits keeps of what was typed or pasted. What is too long stays, to be refused: cut, it
 * would be somebody else's number.
 */
export function localPhoneDigits(text: string): string {
  const digits = text.replace(/\D/g, '')
  // People also write +27 (0)82 ...
  return digits.length > 10 ? digits.replace(/^(00)?270?/, '0') : digits
}

/** Enough of a number for its owner to know it: +27****4567. */
export function maskPhone(phone: string): string {
  return `${/^\+?\d{0,2}/.exec(phone)![0]}****${phone.slice(-4)}`
}

/** The international form of a South African mobile number; null for landlines, numbers abroad and everything else. */
export function southAfricanMobile(text: string): string | null {
  const digits = text.replace(/[^\d+]/g, '')
  const full = /^(\+|27)/.test(digits) ? digits.replace(/^27/, '+27') : `+27${digits.replace(/^0/, '')}`
  return /^\+27[6-8]\d{8}$/.test(full) ? full : null
}

/** A number is stored as it was typed once: with the country's code, with a 0, or with neither. Its texts are those to look for. */
export function numbersLike(text: string): string[] {
  const typed = text.trim()
  const digits = typed.replace(/[^\d+]/g, '')
  const [, prefix, rest] = /^(0|\+?27)(\d{6,})$/.exec(digits) ?? []
  const forms = !prefix ? [digits] : prefix === '0' ? [`+27${rest}`, `27${rest}`, rest] : [`0${rest}`, rest]
  return [...new Set([typed, ...forms])].filter((form): form is string => Boolean(form))
}

/** Calls a number, however it was written. */
export const telephoneLink = (phone: string): string => `tel:${phone.replace(/[^\d+]/g, '')}`
