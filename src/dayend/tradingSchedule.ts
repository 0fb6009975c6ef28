/*
 * Reads the closing days of a branch and tells for a date whether and why the branch is closed. A
 * successful fetch also writes the schedule to localStorage, where it can be read synchronously
 * and without a line. The date functions work on a schedule handed to them. describeClosedDay
 * decides, and both the yes-or-no answer and the list of coming days rest on its text, so an empty
 * string has to mean that the branch trades.
 */
import { backendClient } from '@/core/backendClient'
import type { Row } from '@/core/writes'
import { selectWithProxyFallback } from '@/device/terminalProxy'
import { addDays, sastDateString, type TradingDate } from '@/shared/tradingDay'

/**
 * Closes days only when both ends are set, and both ends belong to it.
 */
export interface ClosedRange {
  from?: TradingDate | null
  to?: TradingDate | null
  reason?: string | null
}

/** The days on which a branch doesn't trade. Lists that an older record lacks count as empty. */
export interface TradingSchedule {
  branch_id: string
  tenant_id: string | null
  /** 0 is Sunday. */
  closed_weekdays?: number[] | null
  closed_dates?: TradingDate[] | null
  closed_ranges?: ClosedRange[] | null
  timezone?: string
  notes?: string | null
}

/**
 * describeClosedDay looks the label up by position, so each entry must stand at the index that
 * equals its value.
 */
export const WEEKDAY_OPTIONS = [
  { value: 0, label: 'Sunday', short: 'Sun' },
  { value: 1, label: 'Monday', short: 'Mon' },
  { value: 2, label: 'Tuesday', short: 'Tue' },
  { value: 3, label: 'Wednesday', short: 'Wed' },
  { value: 4, label: 'Thursday', short: 'Thu' },
  { value: 5, label: 'Friday', short: 'Fri' },
  { value: 6, label: 'Saturday', short: 'Sat' },
] as const

const cacheKey = (branchId: string) => `tillora.tradingSchedule.${branchId}`

export function readCachedTradingSchedule(branchId: string | null | undefined): TradingSchedule | null {
  if (!branchId) return null
  try {
    // A missing key is read as the text "null" and parses to null, while broken JSON throws and
    // ends in the catch. Either way the caller sees no schedule.
    const schedule = JSON.parse(localStorage.getItem(cacheKey(branchId)) ?? 'null')
    return schedule && typeof schedule === 'object' ? schedule : null
  } catch {
    return null
  }
}

/** The branch's schedule, or null when it has none. Without a line the last one read stands in. */
export async function fetchTradingSchedule(branchId: string): Promise<TradingSchedule | null> {
  let rows: Row<'branch_trading_schedules'>[]
  try {
    rows = await selectWithProxyFallback('branch_trading_schedules', branchId, () =>
      backendClient.from('branch_trading_schedules').select('*').eq('branch_id', branchId).limit(1),
    )
  } catch (error) {
    // The error goes on only when nothing is cached, so that a failed read isn't taken for a
    // branch without a schedule, which gives null.
    const cached = readCachedTradingSchedule(branchId)
    if (cached) return cached
    throw error
  }
  const schedule = rows.find((row) => row.branch_id === branchId) as TradingSchedule | undefined
  if (!schedule) return null
  try {
    localStorage.setItem(cacheKey(branchId), JSON.stringify(schedule))
  } catch {
    // Full storage: the till keeps the schedule of its last good start.
  }
  return schedule
}

/**
 * Noon UTC read back with getUTCDay keeps the device's time zone out of it: 2024-12-22 gives 0, a
 * Sunday, on any till.
 */
export function weekdayOfTradingDate(date: TradingDate): number {
  return new Date(`${date}T12:00:00.000Z`).getUTCDay()
}

export function isClosedOnDate(
  schedule: TradingSchedule | null | undefined,
  date: TradingDate = sastDateString(),
): boolean {
  return describeClosedDay(schedule, date) !== ''
}

/** Why the branch is closed on that day; empty when it trades. */
export function describeClosedDay(
  schedule: TradingSchedule | null | undefined,
  date: TradingDate = sastDateString(),
): string {
  const weekday = weekdayOfTradingDate(date)
  // The first match gives the reason: weekday before single date, single date before range.
  if (schedule?.closed_weekdays?.includes(weekday)) return `Closed every ${WEEKDAY_OPTIONS[weekday]?.label}`
  if (schedule?.closed_dates?.includes(date)) return `Closed on ${date}`
  // Dates are compared as text, which for YYYY-MM-DD is also their order in time. 2024-12-26
  // therefore still lies in a range that ends on that day.
  const range = schedule?.closed_ranges?.find(({ from, to }) => from && to && from <= date && date <= to)
  if (!range) return ''
  return `Closed ${range.from} → ${range.to}${range.reason ? ` (${range.reason})` : ''}`
}

export function upcomingClosedDays(
  schedule: TradingSchedule | null | undefined,
  days = 30,
  first: TradingDate = sastDateString(),
): { date: TradingDate; reason: string }[] {
  // The first day is itself one of the days: 30 of them have the offsets 0 to 29.
  return Array.from({ length: days }, (_, offset) => addDays(first, offset))
    .map((date) => ({ date, reason: describeClosedDay(schedule, date) }))
    .filter(({ reason }) => reason !== '')
}
