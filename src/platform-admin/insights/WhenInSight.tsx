import { type ReactNode, useEffect, useRef, useState } from 'react'

/** So that it is there by the time somebody gets to it. */
const AHEAD = '200px'

/** What is far down a page asks the backend for nothing until somebody scrolls there. */
export function WhenInSight({ className, children }: { className?: string; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  const [isReached, setReached] = useState(false)
  useEffect(() => {
    const observer = new IntersectionObserver(
      (entries) => {
        if (!entries.some(({ isIntersecting }) => isIntersecting)) return
        setReached(true)
        observer.disconnect()
      },
      { rootMargin: AHEAD },
    )
    observer.observe(place.current!)
    return () => observer.disconnect()
  }, [])
  return (
    <div ref={place} className={className}>
      {isReached && children}
    </div>
  )
}
