/*
 * Writes a trading date out in words. The date is read as noon UTC and formatted in UTC too, so
 * the device's time zone can't move it to a neighbouring day.
 */
import type { TradingDate } from '@/shared/tradingDay'

const LONG_DAY = new Intl.DateTimeFormat('en-ZA', {
  weekday: 'long',
  day: 'numeric',
  month: 'long',
  year: 'numeric',
  timeZone: 'UTC',
})
const WEEKDAY = new Intl.DateTimeFormat('en-ZA', { weekday: 'long', timeZone: 'UTC' })

const noonOf = (date: TradingDate) => new Date(`${date}T12:00:00Z`)

/** Friday, 1 January 2027 */
export const longDay = (date: TradingDate): string => LONG_DAY.format(noonOf(date))

export const weekday = (date: TradingDate): string => WEEKDAY.format(noonOf(date))
