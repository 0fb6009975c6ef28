import { hasLocalTradingOverride } from '@/dayend/tradingDayOverride'
import { describeClosedDay, readCachedTradingSchedule } from '@/dayend/tradingSchedule'
import { sastDateString, type TradingDate } from '@/shared/tradingDay'
import { tradingNow } from '../../cash-up/tradingNow'
import type { Till } from '../till'

/**
 * Why the branch doesn't trade today, unless somebody has opened the day all the same. Midnight ends no evening: while this till's
 * shift or the branch's night goes on, its day is the one before.
 */
export function dayOffOf(till: Till): { tradingDate: TradingDate; reason: string } | null {
  const { place, screen, shift } = till.read()
  const branchId = place.session?.branch_id
  const tradingDate = sastDateString()
  const reason = describeClosedDay(readCachedTradingSchedule(branchId), tradingDate)
  if (!reason || hasLocalTradingOverride(branchId, tradingDate)) return null
  const underWay = shift.openedAt ? sastDateString(tradingNow(shift)) : screen.dayUnderWay
  return underWay && underWay !== tradingDate ? null : { tradingDate, reason }
}
