import { useEffect, useReducer } from 'react'
import { backendNow } from '@/device/backendClock'

const TICK_MS = 15_000

/** The time, for a screen on which orders grow late and days pass while nothing else happens. */
export function useClock(): number {
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0)
  useEffect(() => {
    const timer = setInterval(tick, TICK_MS)
    return () => clearInterval(timer)
  }, [])
  // Read each time: what the backend says about its clock comes with the first orders.
  return backendNow().getTime()
}
