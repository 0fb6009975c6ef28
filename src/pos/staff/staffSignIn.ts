import { logTerminalActivity } from '@/core/activityLog/activityLog'
import { answerInTime, isLineHanging } from '@/core/connectivity/patience'
import { ServerFunctionError } from '@/core/serverFunctions'
import { backendNow } from '@/device/backendClock'
import { isNoConnection } from '@/device/queue/uploadErrors'
import { managerLevel } from '@/device/staff/managerRights'
import {
  cacheOfflineWaiter,
  findOfflineWaiterByCode,
  hasOfflineWaiterRoster,
} from '@/device/staff/offlineRoster'
import {
  forgetWrongManagerPins,
  forgiveWrongPin,
  lockManagerPins,
  lockText,
  managerPinLockMs,
  noteWrongManagerPin,
  pinWaitMs,
} from '@/device/staff/pinLock'
import { type ActionReply, askAtTill } from '@/device/terminalProxy'
import type { SignedInStaff } from '@/sale/saleSnapshot'
import { isE164Phone } from '@/shared/phone'

/** A new till knows nobody yet, and its first minute is also the backend's busiest. */
const ANSWER_LIMIT_MS = 15_000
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

/**
 * Whose code it is: the backend says so, and where nobody answers in time the branch's roster on this device. On a line
 * that hangs the roster comes first, and only for a code that it doesn't know is the backend asked.
 */
export async function signInWithStaffCode(
  branchId: string | null | undefined,
  code: string,
): Promise<SignIn> {
  if (!branchId) return refused('Terminal is not bound to a branch. Please re-authorize this device.')
  if (!navigator.onLine) return (await signInFromRoster(branchId, code)) ?? refusedOffline(branchId)
  const hasRoster = hasOfflineWaiterRoster(branchId)
  const isRosterFirst = hasRoster && isLineHanging()
  const known = isRosterFirst && (await signInFromRoster(branchId, code))
  if (known) return known
  let person: Person | null
  try {
    const asking = askWhoseCode(branchId, code)
    person = await (hasRoster ? answerInTime(asking) : asking)
  } catch (error) {
    const message = (error as Error).message || 'Unknown error'
    if (isNoConnection(error)) {
      const found = isRosterFirst ? null : await signInFromRoster(branchId, code)
      return found ?? refusedWithoutAnswer(branchId, message)
    }
    // A backend that says no is not overruled by an older list.
    if (error instanceof ServerFunctionError && error.reply.code === '1004') {
      lockManagerPins(branchId, pinWaitMs(error))
      return locked(message, managerPinLockMs(branchId))
    }
    return refused(message)
  }
  if (!person) {
    // The roster has counted it already.
    if (!isRosterFirst) noteWrongManagerPin(branchId)
    return refused('Invalid waiter code')
  }
  forgiveWrongPin(branchId)
  return signInPerson(branchId, person)
}

type Person = NonNullable<ActionReply<'lookup_waiter_by_code'>['staff']>

async function askWhoseCode(branchId: string, code: string): Promise<Person | null> {
  const options = { timeoutMs: ANSWER_LIMIT_MS, fallback: 'Unknown error' }
  const { staff } = await askAtTill('lookup_waiter_by_code', branchId, { code }, options)
  // The same code then passes when the line is gone, or when this answer comes too late. The sign-in doesn't wait for it.
  if (staff) {
    cacheOfflineWaiter(branchId, staff).catch((error) =>
      console.warn('[offlineWaiters] not remembered on this device', error),
    )
  }
  return staff
}

function signInPerson(branchId: string, person: Person): SignIn {
  const { id, waiter_code } = person
  const staff = { id, full_name: person.full_name || 'Staff', waiter_code }
  const phone = isE164Phone(person.phone) ? person.phone : null
  // Whoever trains types made-up numbers, and theirs are the phones of strangers.
  const isCheckDue = !person.is_training && (!phone || !isChecked(person.phone_mfa_verified_at))
  // No message can be sent once the line has gone, and it may have gone with this very answer.
  if (isCheckDue && navigator.onLine) return { outcome: 'phone check', staff, phone }
  const text = 'Staff PIN accepted online and cached for offline use'
  logTerminalActivity('auth', text, { waiterId: id, branchId }, 'success')
  return { outcome: 'signed in', staff }
}

const isChecked = (at: string | null) =>
  at !== null && backendNow().getTime() - Date.parse(at) < PHONE_CHECKED_FOR_MS

/** Null for a code that is not on the roster. It has been counted as a wrong one. */
async function signInFromRoster(branchId: string, code: string): Promise<SignIn | null> {
  const lockedMs = managerPinLockMs(branchId)
  if (lockedMs > 0) return locked(lockText(lockedMs), lockedMs)
  // Counted before it is checked, so that closing the page in between doesn't save a guess.
  noteWrongManagerPin(branchId)
  const person = await findOfflineWaiterByCode(branchId, code)
  if (!person) return null
  if (managerLevel(person)) forgetWrongManagerPins(branchId)
  else forgiveWrongPin(branchId)
  const { id, full_name, waiter_code } = person
  const text = 'Staff PIN accepted from offline cache'
  logTerminalActivity('auth', text, { waiterId: id, branchId }, 'success')
  return { outcome: 'signed in', staff: { id, full_name, waiter_code } }
}

function refusedOffline(branchId: string): SignIn {
  const text = 'Offline staff PIN rejected — not found in cached roster'
  logTerminalActivity('auth', text, { branchId }, 'error')
  return refused('Offline — this PIN is not in the cached roster')
}

/** `failure` is why the backend could not be asked, where the device believed that it could. */
function refusedWithoutAnswer(branchId: string, failure: string): SignIn {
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
