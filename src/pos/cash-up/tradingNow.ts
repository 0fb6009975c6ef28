import { backendNow } from '@/device/backendClock'
import { dayOfShift, endOfTradingDayIso, type TradingDate } from '@/shared/tradingDay'
import { nextMorning } from '@/terminal/cashup/dayUnderWay'

interface OpenShift {
  openedAt: string | null
  tradingDate?: TradingDate | null
}

/**
 * The day of a shift goes on with it: after midnight a bar has missed nothing. In the morning it is no night any more, but a
 * cash-up that was forgotten, and better asked for before the shop is full.
 */
export function tradingNow({ openedAt, tradingDate }: OpenShift): Date {
  const now = backendNow()
  if (!openedAt) return now
  const dayEnds = Date.parse(endOfTradingDayIso(dayOfShift(openedAt, tradingDate)))
  // One that was opened for a past day has the rest of today.
  const isForgotten = now.getTime() >= nextMorning(Math.max(Date.parse(openedAt), dayEnds))
  return isForgotten ? now : new Date(Math.min(now.getTime(), dayEnds))
}
