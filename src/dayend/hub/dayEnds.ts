import { backendClient } from '@/core/backendClient'
import type { PartialPlace } from '@/core/place'
import { listCachedClosures } from '@/device/history/closureCache'
import { readTerminalSession } from '@/device/terminalSession'
import { roundCents } from '@/shared/money'
import { dateTime, day } from '@/shared/officeText'
import {
  addDays,
  safeTradingDate,
  sastDateString,
  sastTimeString,
  startOfTradingDayIso,
  type TradingDate,
} from '@/shared/tradingDay'
import { readEachSaleOfWindow } from '@/terminal/cashup/cashUpWindow'
import { dayUnderWay } from '@/terminal/cashup/dayUnderWay'
import { syncCachedDayEndClosureRescue } from '../offlineCashUp'
import { forceRefreshClosures } from '../refreshClosures'
import { forceRefreshShiftClosures, reconcileLocalShiftClosuresWithCloud } from '../syncShiftClosures'
import { listLocalShiftClosures } from '../terminalShiftClosures'
import { closedDaysOf } from '../tradingDayOverride'
import { WEEKDAY_OPTIONS, weekdayOfTradingDate } from '../tradingSchedule'

/** How the last days of branches have ended: what is closed, what is missing, and what was sold. */

export type DayStatus = keyof typeof DAY_STATUS

export const DAY_STATUS = {
  closed: { label: 'Closed' },
  today: { label: 'In progress' },
  partial: { label: 'Shifts only', needs: 'soon' },
  open: { label: 'MISSING day-end', needs: 'now' },
  ok: { label: 'No trading' },
  /** Sold after midnight, on a day on which the branch was closed. */
  night: { label: 'Goes to the next day-end' },
} as const satisfies Record<string, { label: string; needs?: 'soon' | 'now' }>

export interface DayClosure {
  id: string
  /** A later day where missed days were closed together. */
  trading_date: TradingDate
  status: string
  closed_at: string | null
}

interface DayFacts {
  trading_date: TradingDate
  sales_count: number
  sales_total: number
  /** Terminals that have closed a shift, or were left out of the day end. */
  shifts: number
  closure: DayClosure | null
  /** The branch was closed, and sold something all the same after midnight. A backend of an earlier release doesn't say it. */
  is_day_off?: boolean
}

export interface DayOfBranch extends DayFacts {
  status: DayStatus
}

export interface BranchDays {
  branchId: string
  branchName: string | null
  terminals: number
  isManager: boolean
  /** Sales that wait for a manager's review. */
  lateSales: number
  /** The newest first. */
  days: DayOfBranch[]
}

export function statusOf(
  { closure, trading_date, shifts, sales_count, is_day_off }: DayFacts,
  today: TradingDate,
): DayStatus {
  if (closure) return 'closed'
  if (trading_date === today) return 'today'
  if (shifts > 0) return 'partial'
  if (is_day_off && sales_count > 0) return 'night'
  return sales_count > 0 ? 'open' : 'ok'
}

export const isMissing = ({ status }: Pick<DayOfBranch, 'status'>): boolean =>
  status === 'open' || status === 'partial'

/** A quiet week is worth seeing, a quiet month only hides the days that count. */
const QUIET_DAYS_SHOWN = 7

const withStatus = (days: readonly DayFacts[], today: TradingDate): DayOfBranch[] =>
  days
    .map((facts) => ({ ...facts, status: statusOf(facts, today) }))
    .filter(({ status }, place) => status !== 'ok' || place < QUIET_DAYS_SHOWN)

/** Mon 5 Jan 2026 */
export const dayLabel = (date: TradingDate): string =>
  `${WEEKDAY_OPTIONS[weekdayOfTradingDate(date)]!.short} ${day(date)}`

/** The time alone where a day was closed on its own date. */
export const closingMoment = (date: TradingDate, closedAt: string): string =>
  sastDateString(closedAt) === date ? sastTimeString(closedAt) : dateTime(closedAt)

/** Of one branch, or of all branches of a company where the user works. */
export async function readDayEnds({ branchId, tenantId }: PartialPlace, days: number): Promise<BranchDays[]> {
  const { data } = await backendClient
    .rpc('day_end_status', { _days: days, _customer_id: tenantId ?? null, _branch_id: branchId ?? null })
    .throwOnError()
  return data.map((branch) => ({
    branchId: branch.branch_id,
    branchName: branch.branch_name,
    terminals: branch.terminals,
    isManager: branch.is_manager,
    lateSales: branch.late_sales ?? 0,
    days: withStatus(branch.days as unknown as DayFacts[], branch.today),
  }))
}

/** The same from what this device knows, with or without a line. */
export async function readDayEndsOnDevice(branchId: string, days: number): Promise<BranchDays[]> {
  const today = await dayUnderWay(branchId, readTerminalSession()?.terminal_id)
  const first = addDays(today, 1 - days)
  const since = startOfTradingDayIso(first)
  const [closures, allShifts, { copies, waiting }] = await Promise.all([
    listCachedClosures(branchId),
    listLocalShiftClosures({ branchId }),
    readEachSaleOfWindow(branchId, since),
  ])
  const sales = [
    ...copies,
    ...waiting.map(({ sale, created_at }) => ({
      ...sale,
      created_at: sale.created_at ?? created_at,
      trading_date: null,
    })),
  ].map((sale) => ({
    date: sale.trading_date ?? sale.effective_trading_date ?? safeTradingDate(sale.created_at),
    total: Number(sale.total_amount ?? 0),
  }))
  const closed = closures.filter(({ status }) => status !== 'reopened')
  const isDayOff = closedDaysOf(branchId)
  const facts = Array.from({ length: days }, (_, daysAgo): DayFacts => {
    const date = addDays(today, -daysAgo)
    const sold = sales.filter((sale) => sale.date === date)
    const closure =
      closed.find(({ trading_date }) => trading_date === date) ??
      closed.find(({ covered_dates }) => covered_dates?.includes(date))
    const shifts = allShifts.filter(({ trading_date }) => trading_date === date)
    // What was rung since belongs to the next day end, though its date is still this one.
    const counted = closure?.trading_date === date && closure.total_revenue != null ? closure : null
    return {
      trading_date: date,
      sales_count: counted?.transaction_count ?? sold.length,
      sales_total: counted?.total_revenue ?? roundCents(sold.reduce((sum, { total }) => sum + total, 0)),
      shifts: new Set(shifts.map(({ terminal_id }) => terminal_id)).size,
      closure: closure
        ? {
            id: closure.id,
            trading_date: closure.trading_date ?? date,
            status: closure.status ?? 'closed',
            closed_at: closure.closed_at ?? null,
          }
        : null,
      is_day_off: isDayOff(date),
    }
  })
  const terminals = Math.max(1, new Set(allShifts.map(({ terminal_id }) => terminal_id)).size)
  return [
    {
      branchId,
      branchName: null,
      terminals,
      // A manager gives his word for each change.
      isManager: true,
      lateSales: 0,
      days: withStatus(facts, today),
    },
  ]
}

/** Devices forget a day end, or the backend does, for three weeks at the most. */
const SYNC_DAYS = 21

/** Sends what this device holds and the backend lacks, then learns anew what the backend has. */
export async function syncDayEnds(
  branchId: string,
  shownDays: number,
): Promise<{ pushed: number; failed: number; pulled: number }> {
  const lookbackDays = Math.max(shownDays, SYNC_DAYS)
  const sent = { synced: 0, failed: 0 }
  for (const push of [syncCachedDayEndClosureRescue, reconcileLocalShiftClosuresWithCloud]) {
    const { synced, failed } = await push({ branchId, lookbackDays }).catch((error) => {
      console.warn('[DayEndDashboard] push failed', error)
      return { synced: 0, failed: 1 }
    })
    sent.synced += synced
    sent.failed += failed
  }
  const { closures, shifts } = await pullDayEnds(branchId, shownDays)
  return { pushed: sent.synced, failed: sent.failed, pulled: closures + shifts }
}

export async function pullDayEnds(branchId: string, shownDays: number) {
  const lookbackDays = Math.max(shownDays, SYNC_DAYS)
  return {
    closures: await forceRefreshClosures(branchId, lookbackDays),
    shifts: await forceRefreshShiftClosures(branchId, lookbackDays),
  }
}
