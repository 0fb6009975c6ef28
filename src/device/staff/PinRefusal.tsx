import { useEffect, useState } from 'react'
import { lockText } from './pinLock'

interface PinRefusalProps {
  text: string
  /** Until then no PIN is looked at. */
  lockedUntil?: number
}

/** Why a PIN was refused. A wait runs down before whoever has to sit it out; screen readers hear of it once. */
export function PinRefusal({ text, lockedUntil }: PinRefusalProps) {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!lockedUntil) return
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [lockedUntil])
  if (!lockedUntil) return text
  return (
    <>
      <span className="sr-only">{text}</span>
      <span aria-hidden>{now < lockedUntil ? lockText(lockedUntil - now) : 'You can try again now.'}</span>
    </>
  )
}
