import { LoaderCircle } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn } from '@/ui/cn'
import { Progress } from '@/ui/figures/Progress'

/** It comes near the end and never says that it is there: nobody knows how long a report takes. */
const MOST = 92

export const nextProgress = (value: number, elapsedMs: number): number =>
  Math.min(MOST, value + (Math.max(0.2, (MOST - value) * 0.04) * elapsedMs) / 16)

function useProgress(): number {
  const [value, setValue] = useState(10)
  useEffect(() => {
    let last = performance.now()
    let frame = requestAnimationFrame(function step(now) {
      const elapsed = now - last
      last = now
      setValue((before) => nextProgress(before, elapsed))
      frame = requestAnimationFrame(step)
    })
    return () => cancelAnimationFrame(frame)
  }, [])
  return value
}

export function ReportLoading({ message = 'Loading report…', compact = false }) {
  const value = useProgress()
  return (
    <div
      role="status"
      data-unread
      className={cn('flex flex-col items-center px-4 text-center', compact ? 'py-8' : 'py-16')}
    >
      <span className="flex size-12 items-center justify-center rounded-full bg-muted text-muted-foreground">
        <LoaderCircle aria-hidden className="size-6 animate-spin" />
      </span>
      <p className="mt-4 font-medium">{message}</p>
      <Progress label={message} value={value} className="mt-3 max-w-64" />
      <p className="mt-3 text-muted-foreground text-xs">
        This may take a few moments for larger date ranges.
      </p>
    </div>
  )
}
