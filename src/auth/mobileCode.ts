import { callServerFunction } from '@/core/serverFunctions'

/** Texts a code to the signed-in person's mobile number and answers the number with most digits hidden. */
export async function sendMobileCode(): Promise<string> {
  const { masked_phone } = await callServerFunction('mfa-send-code', {}, { fallback: 'Failed to send code' })
  return typeof masked_phone === 'string' ? masked_phone : ''
}

/** Throws unless the server accepts the code in so many words. */
export async function verifyMobileCode(code: string, fallback: string): Promise<void> {
  const { success } = await callServerFunction('mfa-verify-code', { otp_code: code }, { fallback })
  if (success !== true) throw new Error(fallback)
}
