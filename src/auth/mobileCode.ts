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
}

/** Texts a code to the signed-in person's mobile number. */
export async function sendMobileCode({ client, unlessGood }: Sending = {}): Promise<SentCode> {
  const { masked_phone, sent } = await callServerFunction(
    'mfa-send-code',
    { unless_good: unlessGood },
    { fallback: 'Failed to send code', client },
  )
  return { phone: masked_phone ?? '', isNew: sent !== false }
}

interface Verification {
  client?: typeof backendClient
  /** Asks for a secret that takes the place of a code here. */
  trustBrowser?: boolean
}

/** Throws unless the server accepts the code in so many words. */
export async function verifyMobileCode(
  code: string,
  fallback: string,
  { client, trustBrowser }: Verification = {},
): Promise<Record<string, unknown>> {
  const input = { otp_code: code, trust_browser: trustBrowser }
  const reply = await callServerFunction('mfa-verify-code', input, { fallback, client })
  if (reply.success !== true) throw new Error(fallback)
  return reply
}
