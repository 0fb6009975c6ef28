import { callServerFunction, ServerFunctionError } from '@/core/serverFunctions'
import { getDesktopOnlineStatus } from '@/core/shell/desktopBridge'
import { getDeviceTrust, getOrCreateDeviceId, saveDeviceTrust } from '@/core/shell/deviceTrust'
import { isDesktop } from '@/core/shell/platform'
import { mirrorToShell } from '@/core/shell/shellCreds'
import { forgetTerminalRefusal } from '@/device/terminalAuth'
import {
  endTerminalSession,
  readTerminalSession,
  type TerminalKind,
  writeTerminalSession,
} from '@/device/terminalSession'
import {
  clearLockedCredentials,
  loadLockedCredentials,
  maskLoginName,
  saveLockedCredentials,
} from '../credentials/lockedCredentials'
import { requireSecureStorage } from '../credentials/secureStorage'
import { raceLoginTimeout } from '../credentials/terminalLogin'
import { signOutPerson } from './signOutPerson'

/** A mobile connection may take this long to wake up; after that the device decides by itself. */
const SIGN_IN_LIMIT_MS = 20_000
/** The till opens without the newest staff list rather than late. */
const ROSTER_LIMIT_MS = 3_500
/** By then a small catalogue is there. A large one arrives while the till is open. */
const BOOT_SYNC_LIMIT_MS = 4_000

const TIMED_OUT = 'Terminal sign-in timed out. Check the connection and try again.'
const ONLINE_FIRST = 'This terminal must sign in online once before offline sign-in is available.'

export interface Credentials {
  username: string
  password: string
}

export interface SignedIn {
  kind: TerminalKind
  /** Says how it was accepted. */
  message: string
}

/** Why a terminal isn't let in, in words for the people who stand before it. */
export class SignInRefusal extends Error {
  override readonly name = 'SignInRefusal'

  constructor(
    message: string,
    /** What to do, where the message doesn't say it. */
    readonly hint?: string,
    /** The backend keeps this terminal out: the device has forgotten it. */
    readonly shutOut = false,
    /** Nobody who may open the terminal on this device has signed in on it. */
    readonly needsManager = false,
  ) {
    super(message)
  }
}

/** Where a signed-in terminal works. */
export const workplaceOf = (kind: TerminalKind = 'pos'): `/${TerminalKind}` => `/${kind}`

/**
 * Signs the terminal in, with the backend's word where it can be had. Only where nobody answers does the device
 * decide by what it remembers: a refusal of the backend is final.
 */
export async function signInTerminal(credentials: Credentials): Promise<SignedIn> {
  await requireSecureStorage()
  if (await isTerminalOffline()) {
    const signedIn = await signInOffline(credentials)
    if (signedIn) return signedIn
    throw new SignInRefusal(ONLINE_FIRST, await offlineHint())
  }
  try {
    return await signInOnline(credentials)
  } catch (error) {
    if (!isUnanswered(error)) throw error
    const signedIn = await signInOffline(credentials)
    if (signedIn) return signedIn
    throw new SignInRefusal(wordsFor(error), await offlineHint())
  }
}

/** The desktop shell knows better than the browser inside it. */
export async function isTerminalOffline(): Promise<boolean> {
  if (isDesktop() && (await getDesktopOnlineStatus()) === false) return true
  return !navigator.onLine
}

/** A device that is registered already only lacks the right words. */
const offlineHint = async () =>
  (await loadLockedCredentials())
    ? 'Without a connection, only the username and password that this device signed in with last are accepted.'
    : undefined

class NoAnswer extends Error {}

const isUnanswered = (error: unknown): error is Error =>
  error instanceof NoAnswer || (error instanceof ServerFunctionError && error.kind === 'connection')

/** The library's own text for a lost line speaks of its inner parts. */
const wordsFor = (error: Error): string =>
  error instanceof ServerFunctionError && error.status === null
    ? 'The server did not answer. Check the connection and try again.'
    : error.message

async function authenticate(credentials: Credentials) {
  const device_id = getOrCreateDeviceId()
  const request = callServerFunction(
    'authenticate-terminal',
    { ...credentials, device_id },
    { fallback: 'Authentication failed', mustConfirm: true },
  )
  const limited = raceLoginTimeout(request, SIGN_IN_LIMIT_MS, TIMED_OUT)
  const reply = await limited.catch(async (error: Error) => {
    if (!(error instanceof ServerFunctionError)) throw new NoAnswer(error.message, { cause: error })
    await forgetIfShutOut(credentials, error)
    throw error
  })
  if (!reply.terminal) throw new SignInRefusal('Authentication failed')
  return { terminal: reply.terminal, deviceId: reply.device_id ?? device_id }
}

async function signInOnline(credentials: Credentials): Promise<SignedIn> {
  const { terminal, deviceId } = await authenticate(credentials)
  const { id: terminalId, branch_id: branchId, customer_id: tenantId, kind = 'pos' } = terminal
  const now = new Date().toISOString()
  saveDeviceTrust({ deviceId, terminalId, branchId, tenantId, issuedAt: now })
  const { terminal_code: terminalCode } = terminal
  await saveLockedCredentials({ ...credentials, terminalId, terminalCode, tenantId, branchId, kind })
  await openSession({
    terminal_id: terminalId,
    terminal_code: terminalCode,
    branch_id: branchId,
    customer_id: tenantId,
    kind,
    logged_in_at: now,
  })
  forgetTerminalRefusal()
  await signOutPerson()
  await refreshRoster(branchId, tenantId)
  await refreshDesktop()
  return { kind, message: 'Terminal authenticated successfully!' }
}

/** On Android a terminal must not trade while the app's secure store fails, so nothing may stay behind. */
async function openSession(session: Parameters<typeof writeTerminalSession>[0]): Promise<void> {
  writeTerminalSession(session)
  try {
    await mirrorToShell()
  } catch (error) {
    await endTerminalSession()
    throw error
  }
}

async function refreshRoster(branchId: string, tenantId: string): Promise<void> {
  try {
    const sync = import('@/device/staff/syncRoster').then(({ syncOfflineWaiterRoster }) =>
      syncOfflineWaiterRoster(branchId, tenantId),
    )
    await raceLoginTimeout(sync, ROSTER_LIMIT_MS, 'Waiter cache timed out')
  } catch (error) {
    console.warn('[TerminalLogin] Offline PIN roster sync failed after terminal sign-in', error)
  }
}

async function refreshDesktop(): Promise<void> {
  if (!isDesktop()) return
  try {
    const sync = import('../bootSync/desktopBootSync').then(({ runDesktopBootSync }) =>
      runDesktopBootSync({ force: true }),
    )
    await Promise.race([sync, new Promise((resolve) => setTimeout(resolve, BOOT_SYNC_LIMIT_MS))])
  } catch (error) {
    console.warn('[TerminalLogin] Windows login sync failed', error)
  }
}

/** The office has made another kind of terminal of this one. Returns where it works from now on. */
export async function becomeKind(kind: TerminalKind) {
  const session = readTerminalSession()
  const locked = await loadLockedCredentials()
  // Without a line the device signs in by these.
  if (locked && locked.terminalId === session?.terminal_id) await saveLockedCredentials({ ...locked, kind })
  if (session) await openSession({ ...session, kind })
  return workplaceOf(kind)
}

/** Null when the credentials aren't those that the device signed in with last. */
async function signInOffline({ username, password }: Credentials): Promise<SignedIn | null> {
  const locked = await loadLockedCredentials()
  if (!locked || locked.username !== username || locked.password !== password) return null
  const trust = getDeviceTrust()
  const terminalId = locked.terminalId || trust?.terminalId
  const branchId = locked.branchId || trust?.branchId
  const tenantId = locked.tenantId || trust?.tenantId
  if (!terminalId || !branchId || !tenantId) return null
  const { kind } = locked
  await openSession({
    terminal_id: terminalId,
    terminal_code: locked.terminalCode || maskLoginName(username),
    branch_id: branchId,
    customer_id: tenantId,
    kind,
    offline_login: true,
    logged_in_at: new Date().toISOString(),
  })
  const offline = await isTerminalOffline()
  return {
    kind,
    message: offline ? 'Offline terminal sign-in accepted' : 'Trusted terminal sign-in accepted',
  }
}

const NEEDS_MANAGER = new Set(['DEVICE_REVOKED', 'DEVICE_UNKNOWN'])
const SHUT_OUT = new Set([...NEEDS_MANAGER, 'TERMINAL_BLOCKED'])

/**
 * What the device remembers must not open the till once the backend has said no: pulling the cable would be enough
 * to get back in. A typing error leaves it alone.
 */
async function forgetIfShutOut(credentials: Credentials, { message, reply }: ServerFunctionError) {
  const code = String(reply.code)
  const locked = await loadLockedCredentials()
  const isOwn = locked?.username === credentials.username
  const isOutdated = isOwn && locked.password === credentials.password && code === 'WRONG_CREDENTIALS'
  if (!isOutdated && !SHUT_OUT.has(code)) return
  if (isOwn) await forgetTerminal()
  // Whoever has the new password may type it at once, without a manager's own sign-in before it.
  if (isOwn && !isOutdated) forgetTrust()
  const needsManager = NEEDS_MANAGER.has(code)
  // Whoever is signed in isn't one, and the office's sign-in would only send him back here.
  if (needsManager) await signOutPerson()
  const hint = isOutdated ? 'The password was changed. Ask your manager for the new one.' : undefined
  throw new SignInRefusal(message, hint, true, needsManager)
}

async function forgetTerminal(): Promise<void> {
  await clearLockedCredentials()
  await endTerminalSession()
}

/** The device's id stays: by it the backend knows a device that was blocked. */
function forgetTrust(): void {
  const trust = getDeviceTrust()
  if (trust) saveDeviceTrust({ deviceId: trust.deviceId, issuedAt: trust.issuedAt })
}

/**
 * Asks the backend once more whether this terminal may work, after it refused the device. True when it may, and
 * null when nobody answered. Throws the refusal when it may not; the terminal is signed out then.
 */
export async function confirmTerminal(): Promise<true | null> {
  const session = readTerminalSession()
  const locked = await loadLockedCredentials()
  if (!session || locked?.terminalId !== session.terminal_id) {
    await endTerminalSession()
    throw new SignInRefusal('This device is no longer registered. Please sign in again.', undefined, true)
  }
  try {
    await signInOnline(locked)
    return true
  } catch (error) {
    if (error instanceof SignInRefusal && error.shutOut) throw error
    return null
  }
}
