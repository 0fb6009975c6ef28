const set: Partial<Record<string, string>> = import.meta.env

const phone = set.VITE_OWNER_PHONE
const dialled = phone?.replace(/[^\d+]/g, '').replace(/^0/, '+27')

/** Who runs the system, as visitors see it. What the build wasn't told stands in brackets, as on the legal pages. */
export const OPERATOR_DETAILS = {
  tagline: set.VITE_OWNER_TAGLINE || 'Engineered to scale.',
  phone: phone || '[telephone number]',
  /** In international form. */
  phoneLink: dialled && `tel:${dialled}`,
  address: set.VITE_OWNER_OFFICE_ADDRESS || '[office address]',
  email: set.VITE_OWNER_EMAIL || '[email address]',
  emailLink: set.VITE_OWNER_EMAIL && `mailto:${set.VITE_OWNER_EMAIL}`,
  copyright: `© ${new Date().getFullYear()} ${set.VITE_OWNER_NAME || 'Tillora'}. All rights reserved.`,
}

const salesNumber = (set.VITE_SALES_WHATSAPP || dialled)?.replace(/\D/g, '')

/** Opens a chat with sales, or our own form while nobody has named a number. */
export const WHATSAPP_DEMO_LINK: string = salesNumber
  ? `https://wa.me/${salesNumber}?text=${encodeURIComponent("Hi, I'd like a Tillora demo")}`
  : '/#contact'
