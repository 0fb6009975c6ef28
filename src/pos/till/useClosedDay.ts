import { useState, useSyncExternalStore } from 'react'
import { hasLocalTradingOverride } from '@/dayend/tradingDayOverride'
import { describeClosedDay, readCachedTradingSchedule } from '@/dayend/tradingSchedule'
import { sastDateString } from '@/shared/tradingDay'
import { useIsOccupied, useTillState } from './useTill'

const MINUTE_MS = 60_000

function everyMinute(look: () => void) {
  const timer = setInterval(look, MINUTE_MS)
  return () => clearInterval(timer)
}

/** Why the branch doesn't trade today, unless somebody has opened the day all the same. */
export function useClosedDay() {
  const branchId = useTillState(({ place }) => place.session?.branch_id)
  useTillState(({ screen }) => screen.tradingDayReadAt)
  const [, look] = useState(0)
  // Tills stay on for weeks: midnight closes them and opens them again.
  const tradingDate = useSyncExternalStore(everyMinute, () => sastDateString())
  const isOpened = hasLocalTradingOverride(branchId, tradingDate)
  const reason = isOpened ? '' : describeClosedDay(readCachedTradingSchedule(branchId), tradingDate)
  const isOccupied = useIsOccupied(reason !== '')
  if (!reason || isOccupied) return null
  return { tradingDate, reason, onOverrideApproved: () => look((times) => times + 1) }
}
