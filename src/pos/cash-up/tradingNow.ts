import { endOfTradingDayIso, sastDateString } from '@/shared/tradingDay'
import { backendNow } from '@/terminal/backendClock'

const DAY_MS = 24 * 60 * 60 * 1000

/** The day on which a shift was opened goes on with it: after midnight a bar has missed nothing. */
export function tradingNow(openedAt: string | null): Date {
  const now = backendNow()
  if (!openedAt || now.getTime() - Date.parse(openedAt) > DAY_MS) return now
  const dayEnds = new Date(endOfTradingDayIso(sastDateString(openedAt)))
  return now < dayEnds ? now : dayEnds
}
