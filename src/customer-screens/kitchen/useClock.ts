import { useEffect, useState } from 'react'

const CLOCK_MS = 15_000

/** The time, for a screen on which orders grow late and days pass while nothing else happens. */
export function useClock(): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), CLOCK_MS)
    return () => clearInterval(timer)
  }, [])
  return now
}
