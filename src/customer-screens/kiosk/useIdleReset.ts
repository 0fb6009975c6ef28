import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { KIOSK_IDLE_TIMEOUT_MS, KIOSK_QUESTION_MS } from './kioskDefaults'

/**
 * Ends an order that nobody touches any more. True while the guest is asked whether he is still there. `screen` is what he
 * sees, and null where nothing may end: he has a minute on each.
 */
export function useIdleReset(screen: string | null, onIdle: () => void): boolean {
  const [isAsking, setAsking] = useState(false)
  const latest = useRef(onIdle)
  useLayoutEffect(() => {
    latest.current = onIdle
  })
  useEffect(() => {
    if (screen === null) return
    let timers: ReturnType<typeof setTimeout>[] = []
    function stop() {
      timers.forEach(clearTimeout)
    }
    function restart() {
      stop()
      timers = [
        setTimeout(() => setAsking(true), KIOSK_IDLE_TIMEOUT_MS - KIOSK_QUESTION_MS),
        setTimeout(() => latest.current(), KIOSK_IDLE_TIMEOUT_MS),
      ]
    }
    // Not when the finger lands: what lies under the question would get the rest of the touch.
    const answer = () => {
      // Support presses from afar, without a finger.
      restart()
      setAsking(false)
    }
    restart()
    const opening = { pointerdown: restart, keydown: restart, click: answer, keyup: answer }
    for (const [event, listener] of Object.entries(opening)) window.addEventListener(event, listener, true)
    return () => {
      stop()
      setAsking(false)
      for (const [event, listener] of Object.entries(opening))
        window.removeEventListener(event, listener, true)
    }
  }, [screen])
  return isAsking
}
