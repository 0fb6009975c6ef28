/*
 * Shows a warning bar with the day that sales are stamped with, who started the capture and how
 * much time is left, and offers a button to end it. Session and time left are copies of what the
 * device module holds, refreshed both by its notices and by a timer of one second. Without a
 * session nothing is rendered.
 */
import { Clock, TriangleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import {
  endHDCSession,
  formatRemaining,
  getActiveHDCSession,
  getHDCRemainingMs,
  type HDCSession,
  subscribeHDC,
} from '@/device/historicalDayCapture'
import { Button } from '@/ui/Button'
import { notify } from '@/ui/layers/toast'
import './pastDay.css'

/** Stands at the top of the till for as long as its sales land on another day. */
export function HDCBanner() {
  const [session, setSession] = useState<HDCSession | null>(null)
  const [remaining, setRemaining] = useState(0)

  useEffect(() => {
    const show = (current: HDCSession | null) => {
      setSession(current)
      setRemaining(getHDCRemainingMs())
    }
    const unsubscribe = subscribeHDC(show)
    // Beside counting down, each tick reads the session again, so the bar follows it even when no
    // notice came.
    const timer = setInterval(() => show(getActiveHDCSession()), 1000)
    return () => {
      unsubscribe()
      clearInterval(timer)
    }
  }, [])

  if (!session) return null

  async function end() {
    // The bar is not hidden here: it goes once show is handed null. The message waits until the
    // session has ended.
    await endHDCSession('manual')
    notify.success('Historical Day Capture ended')
  }

  return (
    <section
      aria-label="Historical Day Capture"
      className="sticky top-0 z-40 flex w-full items-center gap-3 bg-destructive px-4 py-2 text-destructive-foreground"
    >
      <TriangleAlert aria-hidden className="size-5 shrink-0" />
      <p className="min-w-0 flex-1 text-sm leading-5">
        HISTORICAL DAY CAPTURE — sales will be stamped{' '}
        <strong className="whitespace-nowrap">{session.effective_trading_date}</strong>
        {session.activated_by_name && ` · by ${session.activated_by_name}`}
      </p>
      <span role="timer" className="flex shrink-0 items-center gap-1.5 font-mono text-base tabular-nums">
        <Clock aria-hidden className="size-4" />
        {formatRemaining(remaining)}
      </span>
      <Button size="sm" className="bg-white text-black" onClick={end}>
        End now
      </Button>
    </section>
  )
}
