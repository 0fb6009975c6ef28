import { roundCents } from '@/shared/money'
import {
  addDays,
  type ClosureTimes,
  getClosureBoundaryIso,
  sastDateString,
  type TradingDate,
} from '@/shared/tradingDay'

const HOUR_MS = 3_600_000
/** A long Friday with its cleaning up takes less; whoever is past this has forgotten the cash-up. */
const SOFT_WARN_HOURS = 20
/** Longer than any trading day, so takings of two days would be counted as one. */
const HARD_LOCK_HOURS = 24
const OVERRIDE_MISSED_DAYS = 3
/** A branch that never closed a day must not keep a till busy with years of dates. */
const MAX_EXAMINED_DATES = 60

export type TradingWindowLevel = 'ok' | 'soft-warn' | 'hard-lock' | 'manager-override'

export interface TradingWindowStatus {
  lastClosureAt: string | null
  windowStartAt: string | null
  hoursOpen: number
  /** Past trading days in the window without a day end, the oldest first. */
  missedDays: TradingDate[]
  level: TradingWindowLevel
  /** For the cashier; empty when all is well. */
  message: string
}

export interface MissedDayPlan {
  /** The cashier must choose how to close the missed days before selling. */
  requiresDecision: boolean
  missedDates: TradingDate[]
  windowAgeHours: number
  combinedSalesCount: number
  combinedSalesValue: number
  windowStartAt: string | null
  level: TradingWindowLevel
}

export type CachedClosureTimes = ClosureTimes & { status?: string | null }

const isOpen = () => false

/**
 * `tradingSince` is the first sale or shift since the last day end: a branch that was closed on Sunday has not been open
 * since Saturday.
 */
export function evaluateTradingWindow(
  closures: readonly CachedClosureTimes[] = [],
  tradingSince: string | null = null,
  now: Date = new Date(),
  isClosedDay: (date: TradingDate) => boolean = isOpen,
): TradingWindowStatus {
  // A reopened day waits for its next closure, so it ends no window.
  const closed = closures.filter(
    (closure) => (closure.closed_at || closure.trading_date) && closure.status !== 'reopened',
  )
  // By instant: the backend and this device write the same moment differently.
  const lastClosureAt = closed
    .map((closure) => getClosureBoundaryIso(closure)!)
    .reduce<string | null>(
      (latest, boundary) => (latest && Date.parse(latest) >= Date.parse(boundary) ? latest : boundary),
      null,
    )
  const windowStartAt = lastClosureAt ?? tradingSince
  const openSince = tradingSince && Math.max(Date.parse(tradingSince), Date.parse(lastClosureAt ?? '') || 0)
  const hoursOpen = openSince ? Math.max(0, (now.getTime() - openSince) / HOUR_MS) : 0
  const closedDates = new Set(
    closed.map(({ trading_date, closed_at }) => trading_date?.slice(0, 10) ?? sastDateString(closed_at!)),
  )
  const missedDays = windowStartAt
    ? missedDaysSince(sastDateString(windowStartAt), sastDateString(now), closedDates, isClosedDay)
    : []
  return { lastClosureAt, windowStartAt, hoursOpen, missedDays, ...judge(missedDays, hoursOpen) }
}

function missedDaysSince(
  windowStart: TradingDate,
  today: TradingDate,
  closedDates: ReadonlySet<TradingDate>,
  isClosedDay: (date: TradingDate) => boolean,
): TradingDate[] {
  const missed: TradingDate[] = []
  let date = closedDates.has(windowStart) ? addDays(windowStart, 1) : windowStart
  for (let examined = 0; date < today && examined < MAX_EXAMINED_DATES; examined++) {
    if (!closedDates.has(date) && !isClosedDay(date)) missed.push(date)
    date = addDays(date, 1)
  }
  return missed
}

function judge(
  missed: readonly TradingDate[],
  hoursOpen: number,
): Pick<TradingWindowStatus, 'level' | 'message'> {
  const hours = `${hoursOpen.toFixed(1)}h`
  if (missed.length >= OVERRIDE_MISSED_DAYS) {
    return {
      level: 'manager-override',
      message: `${missed.length} trading days have no cash-up. Manager override required to continue.`,
    }
  }
  if (missed.length > 0) {
    const days = missed.length === 1 ? 'day' : 'days'
    const have = missed.length === 1 ? 'has' : 'have'
    return {
      level: 'hard-lock',
      message: `${missed.length} previous trading ${days} (${missed.join(', ')}) ${have} no cash-up. Run the missed day-end before continuing.`,
    }
  }
  if (hoursOpen > HARD_LOCK_HOURS) {
    return {
      level: 'hard-lock',
      message: `Till has been open for ${hours} without a cash-up. A day-end is required before new sales.`,
    }
  }
  if (hoursOpen > SOFT_WARN_HOURS) {
    return {
      level: 'soft-warn',
      message: `Till has been open for ${hours}. Please cash-up before the 24h mark.`,
    }
  }
  return { level: 'ok', message: '' }
}

/** What a till that starts must know about days that nobody closed. `sales` are those of the open window. */
export function getMissedDayPlan(
  closures: readonly CachedClosureTimes[] = [],
  sales: readonly { total_amount?: unknown; created_at?: string }[] = [],
  shiftStart: string | null = null,
  now: Date = new Date(),
  isClosedDay: (date: TradingDate) => boolean = isOpen,
): MissedDayPlan {
  const beginnings = [shiftStart, ...sales.map(({ created_at }) => created_at)].flatMap((at) => at ?? [])
  const first = beginnings.sort((a, b) => Date.parse(a) - Date.parse(b))[0]
  const status = evaluateTradingWindow(closures, first, now, isClosedDay)
  const isNewBranch = closures.length === 0 && sales.length === 0
  return {
    requiresDecision: !isNewBranch && (status.missedDays.length > 0 || status.hoursOpen > HARD_LOCK_HOURS),
    missedDates: status.missedDays,
    windowAgeHours: status.hoursOpen,
    combinedSalesCount: sales.length,
    combinedSalesValue: roundCents(sales.reduce((sum, sale) => sum + (Number(sale.total_amount) || 0), 0)),
    windowStartAt: status.windowStartAt,
    level: status.level,
  }
}

export function formatHoursOpen(hours: number): string {
  if (!Number.isFinite(hours) || hours <= 0) return '0h'
  // Rounded before it is split, or 1.999 hours would read "1h 60m".
  const minutes = Math.round(hours * 60)
  return `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}
