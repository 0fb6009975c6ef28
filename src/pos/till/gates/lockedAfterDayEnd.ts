import { backendClient } from '@/core/backendClient'
import { clearDayEndTerminalLock, getDayEndTerminalLock } from '@/dayend/dayEndTerminalLock'
import { refreshDayEndTombstones } from '@/dayend/dayEndTombstones'
import { getLatestClosure, getNewestClosure } from '@/device/history/closureCache'
import { pullSalesDelta } from '@/device/history/pullSalesHistory'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { dayOfShift, sastDateString, type TradingDate } from '@/shared/tradingDay'
import { withTimeout } from '@/shared/withTimeout'
import { syncOfflineSales } from '@/terminal/queue/offlineQueue'
import { readCachedOpenSession } from '@/terminal/sessions/rememberedSession'
import { checkCashSession, type OpenCashSession } from './cashSession'

export type DayEndLock =
  | { locked: false }
  | {
      locked: true
      tradingDate: TradingDate
      closedAt: string
      /** The day was closed without this till. Its drawer is counted first, and the next day end banks it. */
      uncounted: OpenCashSession | null
    }

export const dayEndLockKey = (branchId?: string | null, terminalId?: string | null) =>
  ['day-end-lock-check', branchId, terminalId] as const

const UPLOAD_LIMIT_MS = 8000
const PULL_LIMIT_MS = 4000
const SESSION_LIMIT_MS = 2500

const OPEN: DayEndLock = { locked: false }

/**
 * Whether a day end has closed this till: today's, or an earlier one that was made without its open shift. Only a shift
 * that was opened after it opens the till again, not midnight. Never fails.
 */
export async function checkDayEndLock(branchId: string, terminalId: string | null): Promise<DayEndLock> {
  if (navigator.onLine) {
    await withTimeout(syncOfflineSales(), UPLOAD_LIMIT_MS, 'day-end-lock queue repair').catch(() => {})
    await withTimeout(pullSalesDelta(branchId), PULL_LIMIT_MS, 'day-end-lock delta').catch(() => {})
  }
  let closing = await lastClosing(branchId, terminalId)
  if (closing && navigator.onLine) {
    // A manager may have taken it back at another till.
    const refreshing = refreshDayEndTombstones(branchId)
    await withTimeout(refreshing, PULL_LIMIT_MS, 'day-end-lock removals').catch(() => {})
    closing = await lastClosing(branchId, terminalId)
  }
  if (!closing) return OPEN
  if (await hasShiftSince(branchId, terminalId, closing.closedAt)) {
    clearDayEndTerminalLock(branchId, terminalId)
    return OPEN
  }
  const uncounted = terminalId ? await checkCashSession(branchId, terminalId) : null
  // Counted on an earlier day, it only lacks today's float.
  if (!uncounted && closing.tradingDate !== sastDateString()) return OPEN
  return { locked: true, ...closing, uncounted }
}

/** Today's closing of the branch, by the till's own note or by the day end that the device has read. */
async function lastClosing(branchId: string, terminalId: string | null) {
  const today = sastDateString()
  let lock = getDayEndTerminalLock(branchId, terminalId)
  if (lock && lock.tradingDate !== today) {
    clearDayEndTerminalLock(branchId, terminalId)
    lock = null
  }
  const latest = await getLatestClosure(branchId).catch(() => null)
  const closure = latest?.trading_date === today ? latest : null
  const isLockNewer = lock?.closedAt && (!closure?.closed_at || later(lock.closedAt, closure.closed_at))
  const closedAt = isLockNewer ? lock!.closedAt : closure?.closed_at
  return closedAt ? { tradingDate: today, closedAt } : closingWithoutTill(branchId, terminalId)
}

/** A till that was left out may come back days later, with a shift that a day end should have banked. */
async function closingWithoutTill(branchId: string, terminalId: string | null) {
  const shift = readCachedOpenSession(branchId, terminalId)
  if (!shift) return null
  const day = dayOfShift(shift.opened_at, shift.trading_date)
  const closure = await getNewestClosure(
    branchId,
    // One of an earlier day that was made late doesn't concern it.
    ({ trading_date, closed_at }) =>
      (trading_date ?? '') >= day && Date.parse(closed_at ?? '') > Date.parse(shift.opened_at),
  ).catch(() => null)
  return closure?.trading_date && closure.closed_at
    ? { tradingDate: closure.trading_date, closedAt: closure.closed_at }
    : null
}

const later = (one: string, other: string) => Date.parse(one) >= Date.parse(other)

async function hasShiftSince(branchId: string, terminalId: string | null, closedAt: string) {
  const opensAfter = ({ opened_at }: { opened_at: string }) => Date.parse(opened_at) > Date.parse(closedAt)
  const remembered = readCachedOpenSession(branchId, terminalId)
  if (remembered && opensAfter(remembered)) return true
  if (!navigator.onLine || !terminalId) return false
  try {
    const reading = selectWithProxyFallback('cash_register_sessions', branchId, () =>
      backendClient
        .from('cash_register_sessions')
        .select('*')
        .eq('branch_id', branchId)
        .eq('terminal_id', terminalId)
        .eq('status', 'open')
        .gt('opened_at', closedAt),
    )
    const sessions = await withTimeout(reading, SESSION_LIMIT_MS, 'day-end-lock open-shift check')
    return sessions.some((session) => session.terminal_id === terminalId && opensAfter(session))
  } catch {
    return false
  }
}
