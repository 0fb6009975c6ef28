import { newId } from '@/shared/ids'

const DEVICE_ID_KEY = 'mfa_device_id_v1'
const VERIFIED_KEY = 'mfa_verified'
const TRUSTED_FOR_MS = 24 * 60 * 60 * 1000

/** This browser, as far as trust in it is concerned. */
export function getMfaDeviceId(): string {
  try {
    const known = localStorage.getItem(DEVICE_ID_KEY)
    if (known) return known
    const id = newId()
    localStorage.setItem(DEVICE_ID_KEY, id)
    return id
  } catch {
    return 'no-storage'
  }
}

const trustKey = (userId: string) => `mfa_trusted_v1:${userId}:${getMfaDeviceId()}`

/** Whether the user has passed the second factor here within the last day and asked not to be asked again. */
export function isMfaDeviceTrusted(userId: string): boolean {
  if (!userId) return false
  try {
    const key = trustKey(userId)
    const until = localStorage.getItem(key)
    if (until === null) return false
    if (Number.isFinite(Number(until)) && Number(until) > Date.now()) return true
    localStorage.removeItem(key)
    return false
  } catch {
    return false
  }
}

export function markMfaDeviceTrusted(userId: string): void {
  try {
    localStorage.setItem(trustKey(userId), String(Date.now() + TRUSTED_FOR_MS))
  } catch {
    // The user is asked again next time.
  }
}

/** The second factor was passed in this tab, or the device is trusted. */
export const isMfaVerified = (): boolean => sessionStorage.getItem(VERIFIED_KEY) === 'true'
export const markMfaVerified = (): void => sessionStorage.setItem(VERIFIED_KEY, 'true')
export const clearMfaVerified = (): void => sessionStorage.removeItem(VERIFIED_KEY)
