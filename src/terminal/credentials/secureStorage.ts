/*
 * Decides whether this device may keep credentials. The health check feeds a yes-or-no answer,
 * which in turn feeds a guard that throws, so callers can either skip quietly or stop with a
 * message.
 */
import { getShellBridge, type SecureStore } from '@/core/shell/bridge'
import { isAndroidTerminal } from '@/core/shell/platform'

export const SECURE_STORAGE_UNAVAILABLE_MESSAGE =
  'Secure storage is unavailable on this device, so Tillora cannot store terminal credentials. This terminal cannot be activated or used for trading. Contact Tillora support.'

export const getSecureStoreBridge = (): SecureStore | null => getShellBridge()?.secureStore ?? null

export interface SecureStoreHealth {
  encrypted: boolean
  healthy: boolean
  available: boolean
}

/** Only Android terminals depend on the shell's store; elsewhere it is a backup. */
export async function checkSecureStoreHealth(): Promise<SecureStoreHealth> {
  // Elsewhere nothing is asked of the shell, so a missing bridge does not count against the
  // device.
  if (!isAndroidTerminal()) return { encrypted: true, healthy: true, available: true }
  try {
    const answer = await getSecureStoreBridge()?.health?.()
    // Anything but a literal true counts as no, including a missing bridge or health method.
    const encrypted = answer?.encrypted === true
    const healthy = answer?.healthy === true
    // Without a word on availability it follows from the other two: encrypted but unhealthy gives
    // false.
    return { encrypted, healthy, available: answer?.available ?? (encrypted && healthy) }
  } catch {
    return { encrypted: false, healthy: false, available: false }
  }
}

export async function isSecureStorageReady(): Promise<boolean> {
  const { encrypted, healthy, available } = await checkSecureStoreHealth()
  return encrypted && healthy && available
}

export async function requireSecureStorage(): Promise<void> {
  if (!(await isSecureStorageReady())) throw new Error(SECURE_STORAGE_UNAVAILABLE_MESSAGE)
}
