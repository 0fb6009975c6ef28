import { newId } from '@/shared/ids'

const DEVICE_ID_KEY = 'mfa_device_id_v1'
const VERIFIED_KEY = 'mfa_verified'

/** This browser, as far as trust in it is concerned. */
function getMfaDeviceId(): string {
  const known = localStorage.getItem(DEVICE_ID_KEY)
  if (known) return known
  const id = newId()
  localStorage.setItem(DEVICE_ID_KEY, id)
  return id
}

const TRUST_PREFIX = 'mfa_trusted_v1:'
const trustKey = (userId: string) => `${TRUST_PREFIX}${userId}:${getMfaDeviceId()}`

/** What the backend takes in place of the user's code. It alone knows whether that still holds. */
export function trustedBrowserSecret(userId: string): string | null {
  try {
    return localStorage.getItem(trustKey(userId))
  } catch {
    return null
  }
}

export function trustBrowser(userId: string, secret: string): void {
  try {
    localStorage.setItem(trustKey(userId), secret)
  } catch {
    // The user is asked again next time.
  }
}

export const forgetTrustedBrowser = (userId: string): void => localStorage.removeItem(trustKey(userId))

/** Takes away what this browser holds in place of anybody's code, and returns it. */
export function forgetAllTrust(): string[] {
  const keys = Object.keys(localStorage).filter((key) => key.startsWith(TRUST_PREFIX))
  return keys.map((key) => {
    const secret = localStorage.getItem(key)!
    localStorage.removeItem(key)
    return secret
  })
}

/** The session in this tab owes no code: the backend has said so. Nobody gains anything by writing it himself. */
export const isMfaVerified = (): boolean => sessionStorage.getItem(VERIFIED_KEY) === 'true'
export const markMfaVerified = (): void => sessionStorage.setItem(VERIFIED_KEY, 'true')
export const clearMfaVerified = (): void => sessionStorage.removeItem(VERIFIED_KEY)
