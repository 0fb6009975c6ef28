/*
 * Counts whole seconds while the run goes on, and writes them as minutes and seconds.
 */
import { useEffect, useState } from 'react'

/** Seconds since something began. They stay when it has ended. */
export function useElapsed(isRunning: boolean): number {
  const [seconds, setSeconds] = useState(0)
  useEffect(() => {
    if (!isRunning) return
    const began = Date.now()
    setSeconds(0)
    // Measured from the start and not added up, so a late tick, as in a background tab, loses no
    // time.
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - began) / 1000)), 1000)
    return () => clearInterval(timer)
  }, [isRunning])
  return seconds
}

/** 3:07 */
export const elapsedText = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
