import { formatDistanceToNowStrict } from 'date-fns'
import { useEffect, useState } from 'react'

const MINUTE_MS = 60_000

/** "5 minutes ago" */
export function ago(at: string): string {
  const isNow = Date.now() - Date.parse(at) < MINUTE_MS
  return isNow ? 'just now' : formatDistanceToNowStrict(new Date(at), { addSuffix: true })
}

/** Draws again every minute: how long somebody has waited must not stand still. */
export function useMinutes(): void {
  const [, draw] = useState(0)
  useEffect(() => {
    const timer = setInterval(() => draw((minutes) => minutes + 1), MINUTE_MS)
    return () => clearInterval(timer)
  }, [])
}
