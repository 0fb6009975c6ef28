/*
 * Checks the details a visitor gives before chatting and words the greeting made from them.
 */
import { isEmailAddress } from '@/shared/emailAddress'
import { isE164Phone, normalizePhoneE164 } from '@/shared/phone'

export interface Visitor {
  name: string
  email: string
  phone: string
}

/** Why these details don't do, in words for the visitor. */
export function problemOf({ name, email, phone }: Visitor): string | null {
  // The checks go in the order of the fields, and only the first problem is told.
  if (!name.trim() || !email.trim() || !phone.trim()) return 'Please fill in all fields to continue.'
  if (!isEmailAddress(email)) return 'Please enter a valid email address.'
  // Normalised only for the check: the details go on as they were typed.
  return isE164Phone(normalizePhoneE164(phone)) ? null : 'Please enter a valid phone number.'
}

/**
 * Uses the first word of the name: 'Thandi Nkosi' is greeted as 'Thandi'.
 */
export const greetingFor = ({ name }: Visitor): string =>
  `Hi ${name.trim().split(' ')[0]}! 👋 I'm Zippi, your Tillora assistant. I can help answer questions about our POS platform, pricing, and features. What would you like to know?`
