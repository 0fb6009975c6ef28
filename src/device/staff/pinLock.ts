import type { ServerFunctionError } from '@/core/serverFunctions'
import { storedJson } from '@/shared/stored'
import { waitText } from '@/shared/waitText'

/*
 * Counts wrong PINs and staff codes on the device, as the backend does online: pulling the cable out of a till must
 * not buy more guesses. It lies in local storage, beside the roster it guards, so that a reload doesn't forget it.
 */

/** As the backend allows: any bystander can type wrong PINs, and a queue of customers waits with the till. */
const FREE_WRONG_PINS = 5
const FIRST_LOCK_MS = 30_000
/** After this long without a wrong one all are forgotten. At this pace half of all four-digit codes take ten days. */
const LONGEST_LOCK_MS = 15 * 60_000

interface WrongPins {
  /** Up to the number at which they are locked. */
  count: number
  lastAt: number
  /** How often they were locked since the last quiet time: each lock is twice as long as the one before. */
  locks: number
  lockedUntil: number
}

const NONE: WrongPins = { count: 0, lastAt: 0, locks: 0, lockedUntil: 0 }

const keyOf = (branchId: string) => `tillora.wrongManagerPins.${branchId}`

function read(branchId: string): WrongPins {
  const wrong = { ...NONE, ...storedJson<Partial<WrongPins> | null>(keyOf(branchId), null) }
  const now = Date.now()
  // A clock that was set back starts the wait anew instead of stretching it to hours.
  if (wrong.lastAt > now) {
    const lockedUntil = now + Math.max(0, wrong.lockedUntil - wrong.lastAt)
    return write(branchId, { ...wrong, lastAt: now, lockedUntil })
  }
  return now - wrong.lastAt < LONGEST_LOCK_MS ? wrong : NONE
}

function write(branchId: string, wrong: WrongPins): WrongPins {
  try {
    localStorage.setItem(keyOf(branchId), JSON.stringify(wrong))
  } catch {
    // A device without room for a number has no room for a roster to guess at either.
  }
  return wrong
}

/** How long manager PINs are refused on this device; 0 while they are taken. */
export const managerPinLockMs = (branchId: string): number =>
  Math.max(0, read(branchId).lockedUntil - Date.now())

/** Returns the guesses that are left before the next lock. */
export function noteWrongManagerPin(branchId: string): number {
  const before = read(branchId)
  const lastAt = Date.now()
  const count = Math.min(before.count + 1, FREE_WRONG_PINS)
  if (count < FREE_WRONG_PINS) write(branchId, { ...before, count, lastAt })
  else {
    const lockMs = Math.min(FIRST_LOCK_MS * 2 ** before.locks, LONGEST_LOCK_MS)
    write(branchId, { count, lastAt, locks: before.locks + 1, lockedUntil: lastAt + lockMs })
  }
  return FREE_WRONG_PINS - count
}

/** In the backend's own words. */
export const lockText = (ms: number): string => `Too many wrong PINs. Wait ${waitText(ms)} and try again.`

/** Undefined for a backend that doesn't say it yet. */
export const pinWaitMs = ({ reply }: ServerFunctionError): number | undefined =>
  Number(reply.waitSeconds) * 1000 || undefined

/** The backend has locked them for so long, and it has seen guesses from other devices too. */
export function lockManagerPins(branchId: string, lockMs = FIRST_LOCK_MS): void {
  const { locks } = read(branchId)
  const lastAt = Date.now()
  write(branchId, {
    count: FREE_WRONG_PINS,
    lastAt,
    locks: Math.max(locks, 1),
    lockedUntil: lastAt + lockMs,
  })
}

/**
 * Somebody's own code was right: that attempt doesn't count, and neither does one slip before it. The rest stays, or
 * whoever has a code of his own could try all others between two of his sign-ins.
 */
export function forgiveWrongPin(branchId: string): void {
  const { count, lastAt, locks, lockedUntil } = read(branchId)
  // Noted as a wrong one, it has locked them itself.
  const isLocked = lockedUntil > Date.now()
  write(branchId, {
    count: Math.max(0, count - 2),
    lastAt,
    locks: isLocked ? locks - 1 : locks,
    lockedUntil: 0,
  })
}

export function forgetWrongManagerPins(branchId: string): void {
  try {
    localStorage.removeItem(keyOf(branchId))
  } catch {
    // They are forgotten by themselves after the time of a lock.
  }
}
