import { getShellBridge } from './bridge'
import { isAndroidTerminal } from './platform'

/** What a terminal needs to sign in again. The page's storage is the working copy, the shell's store the backup. */
export const CRED_KEYS = ['terminal_session', 'terminal_device_trust', 'terminal_locked_credentials'] as const
export type CredKey = (typeof CRED_KEYS)[number]

/** Whether the device is a till or a kiosk by itself. An administrator who takes one over leaves nothing of it behind. */
export function isRegisteredDevice(): boolean {
  try {
    return localStorage.getItem('terminal_locked_credentials' satisfies CredKey) !== null
  } catch {
    return false
  }
}

/**
 * Copies the credentials into the shell's encrypted store. Throws on Android only, where a terminal without
 * working secure storage must not trade.
 */
export async function mirrorToShell(): Promise<void> {
  const store = getShellBridge()?.secureStore
  if (!store) return
  try {
    const values: Record<string, string> = {}
    for (const key of CRED_KEYS) {
      const value = localStorage.getItem(key)
      if (value) values[key] = value
    }
    if (Object.keys(values).length === 0) return
    const reply = await store.set?.(values)
    if (reply?.ok === false) throw new Error(reply.error || 'Secure terminal storage failed.')
  } catch (error) {
    if (isAndroidTerminal()) throw error
  }
}

/** Fills in what the page's storage has lost; what it still holds is newer and stays. */
export async function rehydrateFromShell(): Promise<void> {
  try {
    const values = (await getShellBridge()?.secureStore?.get?.()) ?? {}
    for (const key of CRED_KEYS) {
      const value = values[key]
      if (!localStorage.getItem(key) && typeof value === 'string' && value) localStorage.setItem(key, value)
    }
  } catch {
    // The terminal then asks for its sign-in, as it would without a shell.
  }
}

export async function clearShellCreds(keys: readonly CredKey[]): Promise<void> {
  try {
    await getShellBridge()?.secureStore?.clear?.([...keys])
  } catch {
    // Signing out goes on: the page's own copy is gone already.
  }
}
