import { ServerFunctionError } from '@/core/serverFunctions'
import { isE164Phone } from '@/shared/phone'
import { logTerminalActivity } from '@/terminal/activityLog/activityLog'
import { isNoConnection } from '@/terminal/queue/uploadErrors'
import { managerLevel } from '@/terminal/staff/managerRights'
import {
  cacheOfflineWaiter,
  findOfflineWaiterByCode,
  hasOfflineWaiterRoster,
} from '@/terminal/staff/offlineRoster'
import {
  forgetWrongManagerPins,
  forgiveWrongPin,
  lockManagerPins,
  lockText,
  managerPinLockMs,
  noteWrongManagerPin,
  pinWaitMs,
} from '@/terminal/staff/pinLock'
import { getTerminalAuth } from '@/terminal/terminalAuth'
import { type ActionReply, askForBranch } from '@/terminal/terminalProxy'
import type { SignedInStaff } from '../sale/saleSnapshot'

/** A queue of customers watches. The roster on the device knows most people as well. */
const ANSWER_LIMIT_MS = 2500
/** A new till knows nobody yet, and its first minute is also the backend's busiest. */
const FIRST_ANSWER_LIMIT_MS = 15_000
const PHONE_CHECKED_FOR_MS = 24 * 60 * 60 * 1000

export type SignIn =
  | { outcome: 'signed in'; staff: SignedInStaff }
  /** Signed in once the code texted to the phone has been entered. */
  | { outcome: 'phone check'; staff: SignedInStaff; phone: string | null }
  | { outcome: 'refused'; reason: string /** Until then no code is looked at. */; lockedUntil?: number }

const refused = (reason: string): SignIn => ({ outcome: 'refused', reason })
const locked = (reason: string, ms: number): SignIn => ({
  outcome: 'refused',
  reason,
  lockedUntil: Date.now() + ms,
})

/** Whose code it is: the backend says so, and where nobody answers the branch's roster on this device. */
export async function signInWithStaffCode(
  branchId: string | null | undefined,
  code: string,
): Promise<SignIn> {
  if (!branchId) return refused('Terminal is not bound to a branch. Please re-authorize this device.')
  if (!navigator.onLine) return signInFromRoster(branchId, code)
  let person: ActionReply<'lookup_waiter_by_code'>['staff']
  try {
    const terminalAuth = getTerminalAuth({ branchId, evenIfRefused: true })
    const timeoutMs = hasOfflineWaiterRoster(branchId) ? ANSWER_LIMIT_MS : FIRST_ANSWER_LIMIT_MS
    const options = { timeoutMs, fallback: 'Unknown error' }
    const reply = await askForBranch('lookup_waiter_by_code', branchId, terminalAuth, { code }, options)
    person = reply.staff
  } catch (error) {
    const message = (error as Error).message || 'Unknown error'
    if (isNoConnection(error)) return signInFromRoster(branchId, code, message)
    // A backend that says no is not overruled by an older list.
    if (error instanceof ServerFunctionError && error.reply.code === '1004') {
      lockManagerPins(branchId, pinWaitMs(error))
      return locked(message, managerPinLockMs(branchId))
    }
    return refused(message)
  }
  if (!person) {
    noteWrongManagerPin(branchId)
    return refused('Invalid waiter code')
  }
  forgiveWrongPin(branchId)
  // The same code then passes when the line is gone. The sign-in doesn't wait for it.
  cacheOfflineWaiter(branchId, person).catch((error) =>
    console.warn('[offlineWaiters] not remembered on this device', error),
  )
  const { id, waiter_code } = person
  const staff = { id, full_name: person.full_name || 'Staff', waiter_code }
  const phone = isE164Phone(person.phone) ? person.phone : null
  const isCheckDue = !phone || !isChecked(person.phone_mfa_verified_at)
  // No message can be sent once the line has gone, and it may have gone with this very answer.
  if (isCheckDue && navigator.onLine) return { outcome: 'phone check', staff, phone }
  const text = 'Staff PIN accepted online and cached for offline use'
  logTerminalActivity('auth', text, { waiterId: id, branchId }, 'success')
  return { outcome: 'signed in', staff }
}

const isChecked = (at: string | null) => at !== null && Date.now() - Date.parse(at) < PHONE_CHECKED_FOR_MS

/** `failure` is why the backend could not be asked, where the device believed that it could. */
async function signInFromRoster(branchId: string, code: string, failure?: string): Promise<SignIn> {
  const lockedMs = managerPinLockMs(branchId)
  if (lockedMs > 0) return locked(lockText(lockedMs), lockedMs)
  // Counted before it is checked, so that closing the page in between doesn't save a guess.
  noteWrongManagerPin(branchId)
  const person = await findOfflineWaiterByCode(branchId, code)
  if (person) {
    if (managerLevel(person)) forgetWrongManagerPins(branchId)
    else forgiveWrongPin(branchId)
    const { id, full_name, waiter_code } = person
    const text = 'Staff PIN accepted from offline cache'
    logTerminalActivity('auth', text, { waiterId: id, branchId }, 'success')
    return { outcome: 'signed in', staff: { id, full_name, waiter_code } }
  }
  if (failure === undefined) {
    const text = 'Offline staff PIN rejected — not found in cached roster'
    logTerminalActivity('auth', text, { branchId }, 'error')
    return refused('Offline — this PIN is not in the cached roster')
  }
  const text = 'Staff PIN lookup failed and was not in offline cache'
  logTerminalActivity('auth', text, { branchId, message: failure }, 'error')
  return refused(`Lookup failed: ${failure}`)
}

/** The code that a staff badge holds: our own QR code, or plain text. Null for any other QR code. */
export function readStaffBadge(text: string): string | null {
  let content: { type?: unknown; code?: unknown } | null
  try {
    content = JSON.parse(text)
  } catch {
    return text.trim()
  }
  return content?.type === 'staff_login' && content.code ? String(content.code).trim() : null
}
