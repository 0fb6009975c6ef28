import { clearShellCreds, mirrorToShell } from '@/core/shell/shellCreds'
import type { TerminalKind } from '@/device/terminalSession'
import { bytesFromBase64, textFromBase64, toBase64 } from '@/shared/base64'
import { decryptOnDevice, encryptForDevice } from './deviceKey'
import { isSecureStorageReady } from './secureStorage'

const STORAGE_KEY = 'terminal_locked_credentials'

/** Stands before a password that the device's key protects. Older records hold one in base64, which has no colon. */
const PROTECTED = 'device:'

/** What a registered terminal signs in with, so that one press is enough. */
export interface LockedCredentials {
  username: string
  password: string
  terminalId: string | null
  terminalCode: string | null
  tenantId: string | null
  branchId: string | null
  kind: TerminalKind
  savedAt: string
}

interface StoredCredentials {
  u: string
  p: string
  tid: string | null
  tc: string | null
  cid: string | null
  bid: string | null
  k: TerminalKind
  s: string
}

/** A device that can't keep the credentials asks for them at the next sign-in. */
export async function saveLockedCredentials(
  credentials: Omit<LockedCredentials, 'savedAt'> & { savedAt?: string },
): Promise<void> {
  try {
    if (!(await isSecureStorageReady())) return
    const stored: StoredCredentials = {
      u: toBase64(credentials.username),
      p: PROTECTED + toBase64(await encryptForDevice(credentials.password)),
      tid: credentials.terminalId,
      tc: credentials.terminalCode,
      cid: credentials.tenantId,
      bid: credentials.branchId,
      k: credentials.kind,
      s: credentials.savedAt ?? new Date().toISOString(),
    }
    localStorage.setItem(STORAGE_KEY, JSON.stringify(stored))
    await mirrorToShell()
  } catch (error) {
    console.warn('[terminal] credentials not kept on this device', error)
  }
}

/** Null for a device that isn't registered, and for a record that only another device could read. */
export async function loadLockedCredentials(): Promise<LockedCredentials | null> {
  try {
    const stored: Partial<StoredCredentials> | null = JSON.parse(localStorage.getItem(STORAGE_KEY) ?? 'null')
    if (!stored?.u || !stored.p || !(await isSecureStorageReady())) return null
    const isProtected = stored.p.startsWith(PROTECTED)
    const credentials: LockedCredentials = {
      username: decodeOr(stored.u),
      password: isProtected
        ? await decryptOnDevice(bytesFromBase64(stored.p.slice(PROTECTED.length)))
        : decodeOr(stored.p),
      terminalId: stored.tid ?? null,
      terminalCode: stored.tc ?? null,
      tenantId: stored.cid ?? null,
      branchId: stored.bid ?? null,
      kind: stored.k ?? 'pos',
      savedAt: stored.s ?? '',
    }
    if (!isProtected) await saveLockedCredentials(credentials)
    return credentials
  } catch {
    return null
  }
}

export async function clearLockedCredentials(): Promise<void> {
  try {
    localStorage.removeItem(STORAGE_KEY)
  } catch {
    // The shell's copy must go all the same.
  }
  await clearShellCreds([STORAGE_KEY])
}

/** Older releases kept what they could not encode as it was. */
function decodeOr(text: string): string {
  try {
    return textFromBase64(text)
  } catch {
    return text
  }
}

const HIDDEN = '•'

/** The login name as bystanders may see it: enough to tell two terminals apart. */
export function maskLoginName(name: string): string {
  if (name.includes('@')) {
    const [person = '', domain] = name.split('@')
    return `${person.slice(0, 2)}${HIDDEN.repeat(Math.max(2, person.length - 2))}@${domain}`
  }
  if (name.length <= 4) return name.slice(0, 1) + HIDDEN.repeat(Math.max(0, name.length - 1))
  return name.slice(0, 3) + HIDDEN.repeat(name.length - 5) + name.slice(-2)
}
