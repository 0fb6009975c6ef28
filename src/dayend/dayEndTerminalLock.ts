import { storedJson, storedKeys } from '@/shared/stored'
import type { TradingDate } from '@/shared/tradingDay'

/** Reminds a device that its branch closed the day, so that nobody sells on after a restart. */
export interface DayEndTerminalLock {
  branchId: string
  terminalId: string | null
  tradingDate: TradingDate
  closedAt: string
  closedBy: string
  /** The closure still waits on this device. */
  offline: boolean
}

const branchPrefix = (branchId: string) => `tillora.dayEndLock.${branchId}.`
const lockKey = (branchId: string, terminalId: string | null | undefined) =>
  branchPrefix(branchId) + (terminalId || 'branch')

export function setDayEndTerminalLock(lock: DayEndTerminalLock): void {
  if (!lock.branchId) return
  try {
    localStorage.setItem(lockKey(lock.branchId, lock.terminalId), JSON.stringify(lock))
  } catch {
    // The till also finds the closure in its cache and on the backend.
  }
}

export function getDayEndTerminalLock(
  branchId: string | null | undefined,
  terminalId?: string | null,
): DayEndTerminalLock | null {
  return branchId ? readLock(lockKey(branchId, terminalId)) : null
}

export function clearDayEndTerminalLock(
  branchId: string | null | undefined,
  terminalId?: string | null,
): void {
  if (branchId) removeLock(lockKey(branchId, terminalId))
}

/** Clears the branch's locks that `isOver` accepts, whichever terminal of this device they were set for. */
export function clearDayEndLocksOfBranch(
  branchId: string,
  isOver: (lock: DayEndTerminalLock) => boolean,
): void {
  if (!branchId) return
  for (const key of storedKeys(branchPrefix(branchId))) {
    const lock = readLock(key)
    if (lock && isOver(lock)) removeLock(key)
  }
}

const readLock = (key: string) => storedJson<DayEndTerminalLock | null>(key, null)

function removeLock(key: string): void {
  try {
    localStorage.removeItem(key)
  } catch {
    // Storage that can't be written holds no lock that could be read.
  }
}
