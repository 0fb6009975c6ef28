import { useState, useSyncExternalStore } from 'react'
import { useIsOccupied, useTill, useTillState } from '../useTill'
import { dayOffOf } from './dayOff'

const MINUTE_MS = 60_000

function everyMinute(look: () => void) {
  const timer = setInterval(look, MINUTE_MS)
  return () => clearInterval(timer)
}

/** Why the branch doesn't trade today. Nobody who is being served is sent away. */
export function useDayOff() {
  const till = useTill()
  useTillState(({ screen }) => screen.tradingDayReadAt)
  useTillState(({ screen }) => screen.dayUnderWay)
  useTillState(({ shift }) => shift.openedAt)
  const [, look] = useState(0)
  // Tills stay on for weeks: a closed day shuts them and the next one opens them again.
  const reason = useSyncExternalStore(everyMinute, () => dayOffOf(till)?.reason ?? '')
  const isOccupied = useIsOccupied(reason !== '')
  const closed = dayOffOf(till)
  if (!closed || isOccupied) return null
  return { ...closed, onOverrideApproved: () => look((times) => times + 1) }
}
