import { offlineStorage, STORES } from '@/core/offline/offlineStorage'
import { backendNow, noteBackendTime } from '../backendClock'
import { storePulledReconciliations } from '../cachedReconciliations'
import { storePulledPayouts } from '../drawerPayouts'
import { getTerminalAuth } from '../terminalAuth'
import { askForBranch } from '../terminalProxy'
import { isKiosk } from '../terminalSession'
import type { SalesHistory } from './cachedSales'
import { storeClosures } from './closureCache'
import { forgetOldSales } from './oldSales'
import { storePulledSales } from './storeSales'

const DAY_MS = 24 * 60 * 60 * 1000

/** What a terminal that is new to its branch wants to know: two weeks of sales are some 15 MB of a busy branch. */
const SALES_DELTA_LOOKBACK_MS = 14 * DAY_MS

/** One reply is 3 MB at most, and a bad line needs a minute for that. */
const PULL_LIMIT_MS = 60_000

/** Numbers of rows that a pull has brought. */
export interface PullCounts {
  sales: number
  payments: number
  payouts: number
  sessions: number
  closures: number
}

const salesDeltaCursorKey = (branchId: string) => `tillora.salesDelta.v1.${branchId}`

const readCursor = (branchId: string) => localStorage.getItem(salesDeltaCursorKey(branchId))

/** The next pull goes two weeks back, for when the branch's past has changed. */
export function clearDeltaCursor(branchId: string | null | undefined): void {
  if (branchId) localStorage.removeItem(salesDeltaCursorKey(branchId))
}

const running = new Map<string, Promise<PullCounts>>()

/**
 * Brings the branch's sales, pay-outs, cash sessions, day ends and cash-ups up to date on this device. Never
 * throws: what is missing comes with the next pull. Who asks while one runs gets the same one.
 */
export function pullSalesDelta(branchId: string | null | undefined): Promise<PullCounts> {
  const counts: PullCounts = { sales: 0, payments: 0, payouts: 0, sessions: 0, closures: 0 }
  if (!branchId || isKiosk()) return Promise.resolve(counts)
  let pull = running.get(branchId)
  if (!pull) {
    pull = pullChanges(branchId, counts)
      .then(async () => {
        await forgetOldSales()
        return counts
      })
      .catch((error) => {
        console.warn('[salesHistoryCache] pullSalesDelta failed (will retry):', error)
        return counts
      })
      .finally(() => running.delete(branchId))
    running.set(branchId, pull)
  }
  return pull
}

async function pullChanges(branchId: string, counts: PullCounts): Promise<PullCounts> {
  let cursor = readCursor(branchId)
  const lookback = backendNow().getTime() - SALES_DELTA_LOOKBACK_MS
  let sinceISO: string | null = cursor ?? new Date(lookback).toISOString()
  while (sinceISO) {
    const history: SalesHistory = await askForHistory(branchId, sinceISO)
    await storeHistory(branchId, history, counts)
    // Cleared meanwhile it stays cleared: somebody wants everything read anew.
    if (history.cursorISO && readCursor(branchId) === cursor) {
      cursor = history.cursorISO
      localStorage.setItem(salesDeltaCursorKey(branchId), cursor)
    }
    if (history.nextSinceISO === sinceISO) throw new Error(`The backend does not get past ${sinceISO}`)
    sinceISO = history.nextSinceISO
  }
  return counts
}

async function askForHistory(branchId: string, sinceISO: string): Promise<SalesHistory> {
  const askedAt = Date.now()
  const history: SalesHistory = await askForBranch(
    'pull_sales_delta',
    branchId,
    getTerminalAuth({ branchId }),
    { sinceISO },
    { timeoutMs: PULL_LIMIT_MS, fallback: 'Trusted terminal sales-history sync failed' },
  )
  noteBackendTime(history.nowISO, askedAt)
  return history
}

async function storeHistory(branchId: string, history: SalesHistory, counts: PullCounts): Promise<void> {
  counts.payments += await storePulledSales(history)
  await storePulledPayouts(history.payouts)
  await offlineStorage.bulkSet(STORES.CASH_SESSIONS_CACHE, history.sessions)
  await storeClosures(branchId, history.closures)
  await storePulledReconciliations(history.reconciliations)
  counts.sales += history.sales.length
  counts.payouts += history.payouts.length
  counts.sessions += history.sessions.length
  counts.closures += history.closures.length
}
