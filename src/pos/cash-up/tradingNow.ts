import { dayOfShift, endOfTradingDayIso, type TradingDate } from '@/shared/tradingDay'
import { backendNow } from '@/terminal/backendClock'

const DAY_MS = 24 * 60 * 60 * 1000

interface OpenShift {
  openedAt: string | null
  tradingDate?: TradingDate | null
}

/** The day of a shift goes on with it: after midnight a bar has missed nothing. */
export function tradingNow({ openedAt, tradingDate }: OpenShift): Date {
  const now = backendNow()
  if (!openedAt) return now
  const dayEnds = Date.parse(endOfTradingDayIso(dayOfShift(openedAt, tradingDate)))
  // By then it is no night any more, but a day end that was forgotten.
  const isForgotten = now.getTime() - Math.min(Date.parse(openedAt), dayEnds) > DAY_MS
  return isForgotten ? now : new Date(Math.min(now.getTime(), dayEnds))
}
