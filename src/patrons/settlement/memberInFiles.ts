/** Files leave the system: they name a member by his first name, and by the end of his number. */
export const firstName = (name: string | null | undefined): string => name?.trim().split(/\s+/)[0] ?? ''

export const lastDigits = (phone: string | null | undefined): string => {
  const digits = phone?.replace(/\D/g, '').slice(-3) ?? ''
  return digits && `…${digits}`
}
