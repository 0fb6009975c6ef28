import type { PartialPlace } from '@/core/place'
import { callServerFunction } from '@/core/serverFunctions'
import { getTerminalAuth } from '@/device/terminalAuth'
import { isE164Phone, normalizePhoneE164 } from '@/shared/phone'

export interface CheckedPerson extends PartialPlace {
  userId: string
}

/** A text message has to leave the house before the answer comes. */
const ANSWER_LIMIT_MS = 15_000

/** In the terminal's name, for on most tills nobody is signed in. */
function requestFor({ branchId, tenantId, userId }: CheckedPerson) {
  const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
  return { user_id: userId, customer_id: tenantId, branchId, terminalAuth }
}

/** Texts a code to the number and returns how the screen may show that number. */
export async function sendPhoneCode(person: CheckedPerson, typed: string): Promise<string> {
  if (!navigator.onLine) {
    throw new Error('No internet connection — SMS verification is disabled while offline.')
  }
  const phone = normalizePhoneE164(typed)
  if (!isE164Phone(phone)) throw new Error('Enter a valid mobile number (e.g. 0791234567)')
  const { masked_phone } = await callServerFunction(
    'pin-cashier-send-phone-otp',
    { ...requestFor(person), phone },
    { timeoutMs: ANSWER_LIMIT_MS, mustConfirm: true, fallback: 'Failed to send code' },
  )
  return typeof masked_phone === 'string' && masked_phone ? masked_phone : phone
}

/** Throws unless the backend accepts the code in so many words. */
export async function verifyPhoneCode(person: CheckedPerson, code: string): Promise<void> {
  const { success } = await callServerFunction(
    'pin-cashier-verify-phone-otp',
    { ...requestFor(person), otp_code: code },
    { timeoutMs: ANSWER_LIMIT_MS, mustConfirm: true, fallback: 'Invalid code' },
  )
  if (success !== true) throw new Error('Invalid code')
}
