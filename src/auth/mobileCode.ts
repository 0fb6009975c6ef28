import type { backendClient } from '@/core/backendClient'
import { callServerFunction } from '@/core/serverFunctions'

/** Texts a code to the signed-in person's mobile number and answers the number with most digits hidden. */
export async function sendMobileCode(client?: typeof backendClient): Promise<string> {
  const { masked_phone } = await callServerFunction(
    'mfa-send-code',
    {},
    { fallback: 'Failed to send code', client },
  )
  return typeof masked_phone === 'string' ? masked_phone : ''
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
