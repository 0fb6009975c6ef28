import { backendNow } from './backendClock'

/**
 * A trading date is the calendar date at UTC+2, written `YYYY-MM-DD`. The offset is fixed: South Africa has no
 * daylight saving, and a till whose clock is set to another zone must still file its sales under the right day.
 * The fixed width makes text order date order.
 */
export type TradingDate = string

const OFFSET_MS = 2 * 60 * 60 * 1000
const DAY_MS = 24 * 60 * 60 * 1000

type Instant = Date | string | number

/** Date and time as a clock at UTC+2 shows them. */
export function sastClock(instant: Instant): string {
  // `new Date(null)` is 1970: a missing time stamp must not file a sale there.
  if (instant === null) throw new RangeError('Invalid time value')
  return new Date(new Date(instant).getTime() + OFFSET_MS).toISOString()
}

/**
 * The trading date of an instant, or of now without one: by the backend's clock, for a device whose own is a day behind files
 * under the right day all the same. Throws for an instant that can't be read.
 */
export const sastDateString = (instant: Instant = backendNow()): TradingDate =>
  sastClock(instant).slice(0, 10)

/** The time of day of an instant, such as "15:00", on the trading date's own clock. */
export const sastTimeString = (instant: Instant): string => sastClock(instant).slice(11, 16)

/** For time stamps that may be damaged: today's trading date stands in. */
export function safeTradingDate(timestamp: Instant | null | undefined): TradingDate {
  try {
    return sastDateString(timestamp ?? Number.NaN)
  } catch {
    return sastDateString()
  }
}

/**
 * The day with which a shift's cash is banked: the one that was chosen at its float. A shift that an earlier release has
 * stored names none, and belongs to the day on which it was opened.
 */
export const dayOfShift = (openedAt: Instant, chosen?: string | null): TradingDate =>
  chosen?.slice(0, 10) || sastDateString(openedAt)

function utcMidnight(date: TradingDate): number {
  // Refuses what `Date` would quietly accept: a text with a time part, or 30 February.
  const midnight = new Date(`${date}T00:00:00.000Z`)
  if (midnight.toISOString().slice(0, 10) !== date) throw new RangeError(`Not a date: ${date}`)
  return midnight.getTime()
}

export function startOfTradingDayIso(date: TradingDate): string {
  return new Date(utcMidnight(date) - OFFSET_MS).toISOString()
}

export function endOfTradingDayIso(date: TradingDate): string {
  return new Date(utcMidnight(date) - OFFSET_MS + DAY_MS - 1).toISOString()
}

export function addDays(date: TradingDate, days: number): TradingDate {
  return new Date(utcMidnight(date) + days * DAY_MS).toISOString().slice(0, 10)
}

export function isBackDated(date: TradingDate): boolean {
  return date < sastDateString()
}

export function isFutureTradingDay(date: TradingDate): boolean {
  return date > sastDateString()
}

export interface QuickPickDay {
  date: TradingDate
  /** Such as "Fri, 01 Mar". */
  label: string
  relative: string
}

const DAY_LABEL = new Intl.DateTimeFormat('en-ZA', {
  weekday: 'short',
  day: '2-digit',
  month: 'short',
  timeZone: 'UTC',
})

/** The last days for a row of buttons, newest first. */
export function quickPickDays(count = 7): QuickPickDay[] {
  const today = sastDateString()
  return Array.from({ length: Math.max(0, count) }, (_, daysAgo) => {
    const date = addDays(today, -daysAgo)
    return {
      date,
      label: DAY_LABEL.format(utcMidnight(date)),
      relative: daysAgo === 0 ? 'Today' : daysAgo === 1 ? 'Yesterday' : `${daysAgo} days ago`,
    }
  })
}

export interface ClosureTimes {
  trading_date?: string | null
  closed_at?: string | null
}

/**
 * Where a closure ends its trading window: at the close, but never later than the end of its own day. Sales
 * rung after that belong to the next window, also when the day was closed long after midnight.
 */
export function getClosureBoundaryIso(closure: ClosureTimes | null | undefined): string | null {
  if (!closure) return null
  const closedAt = closure.closed_at ?? null
  const tradingDate = closure.trading_date?.slice(0, 10)
  if (!tradingDate) return closedAt
  const endOfDay = endOfTradingDayIso(tradingDate)
  if (!closedAt) return endOfDay
  const closedMs = Date.parse(closedAt)
  const isEarlier = Number.isNaN(closedMs) ? closedAt < endOfDay : closedMs < Date.parse(endOfDay)
  return isEarlier ? closedAt : endOfDay
}
