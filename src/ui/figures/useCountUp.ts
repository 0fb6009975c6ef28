import { useEffect, useRef, useState } from 'react'

/** Rolls a figure from where it stands to its new value, quickly at first and slower towards the end. */
export function useCountUp(target: number, duration = 2000): number {
  const [value, setValue] = useState(0)
  const shown = useRef(0)

  useEffect(() => {
    const show = (next: number) => {
      shown.current = next
      setValue(next)
    }
    const still = window.matchMedia?.('(prefers-reduced-motion: reduce)').matches
    if (target === 0 || duration <= 0 || still) {
      show(target)
      return
    }
    const from = shown.current
    let startedAt: number | undefined
    let frame = requestAnimationFrame(function step(now) {
      startedAt ??= now
      const progress = Math.min(1, (now - startedAt) / duration)
      const eased = 1 - (1 - progress) ** 3
      show(progress === 1 ? target : Math.floor(from + eased * (target - from)))
      if (progress < 1) frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [target, duration])

  return value
}
