import type { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'

interface SentCode {
  /** The number with most digits hidden. */
  phone: string
  /** False where the last code is still good, and stays so. */
  isNew: boolean
}

interface Sending {
  client?: typeof backendClient
  unlessGood?: boolean
  /** A new number of theirs. It takes the place of the old one once the code was entered. */
  phone?: string
}

/** Texts a code to the signed-in person's mobile number. */
export async function sendMobileCode({ client, unlessGood, phone }: Sending = {}): Promise<SentCode> {
  const { masked_phone, sent } = await callServerFunction(
    'mfa-send-code',
    { unless_good: unlessGood, phone },
    { fallback: 'Failed to send code', client },
  )
  return { phone: masked_phone ?? '', isNew: sent !== false }
}

interface Verification {
  client?: typeof backendClient
  /** Asks for a secret that takes the place of a code here. */
  trustBrowser?: boolean
  /** The new number that the code was sent to. */
  phone?: string
  /** From here on each sign-in asks for a code. */
  turnOn?: boolean
}

/** Throws unless the server accepts the code in so many words. */
export async function verifyMobileCode(
  code: string,
  fallback: string,
  { client, trustBrowser, phone, turnOn }: Verification = {},
): Promise<Record<string, unknown>> {
  const input = { otp_code: code, trust_browser: trustBrowser, phone, turn_on: turnOn }
  const reply = await callServerFunction('mfa-verify-code', input, { fallback, client })
  if (reply.success !== true) throw new Error(fallback)
  return reply
}
