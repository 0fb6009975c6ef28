/*
 * Counts wrong PINs and staff codes on the device, as the backend does online: pulling the cable out of a till must
 * not buy more guesses. It lies in local storage, beside the roster it guards, so that a reload doesn't forget it.
 */

/** As the backend allows. At this pace trying half of all four-digit codes takes ten days. */
const MAX_WRONG_PINS = 5
const LOCK_MS = 15 * 60_000

interface WrongPins {
  count: number
  lastAt: number
}

const keyOf = (branchId: string) => `tillora.wrongManagerPins.${branchId}`

function read(branchId: string): WrongPins {
  try {
    const { count, lastAt } = JSON.parse(localStorage.getItem(keyOf(branchId)) ?? 'null') ?? {}
    // A clock that was set back starts the wait anew instead of stretching it to hours.
    const since = lastAt > Date.now() ? write(branchId, { count, lastAt: Date.now() }).lastAt : lastAt
    return count > 0 && Date.now() - since < LOCK_MS ? { count, lastAt: since } : { count: 0, lastAt: 0 }
  } catch {
    return { count: 0, lastAt: 0 }
  }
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
export function managerPinLockMs(branchId: string): number {
  const { count, lastAt } = read(branchId)
  return count >= MAX_WRONG_PINS ? lastAt + LOCK_MS - Date.now() : 0
}

/** Returns the guesses that are left. */
export function noteWrongManagerPin(branchId: string): number {
  const { count } = write(branchId, { count: read(branchId).count + 1, lastAt: Date.now() })
  return Math.max(0, MAX_WRONG_PINS - count)
}

/** The backend has locked them, and it has seen guesses from other devices too. */
export function lockManagerPins(branchId: string): void {
  // Asking again while they are locked doesn't make it longer.
  if (managerPinLockMs(branchId) > 0) return
  write(branchId, { count: MAX_WRONG_PINS, lastAt: Date.now() })
}

/**
 * Somebody's own code was right: that attempt doesn't count, and neither does one slip before it. The rest stays, or
 * whoever has a code of his own could try all others between two of his sign-ins.
 */
export function forgiveWrongPin(branchId: string): void {
  const { count, lastAt } = read(branchId)
  write(branchId, { count: Math.max(0, count - 2), lastAt })
}

export function forgetWrongManagerPins(branchId: string): void {
  try {
    localStorage.removeItem(keyOf(branchId))
  } catch {
    // They are forgotten by themselves after the time of a lock.
  }
}
