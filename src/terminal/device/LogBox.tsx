import { useLayoutEffect, useRef } from 'react'
import { cn } from '@/ui/cn'

interface LogBoxProps {
  text: string
  empty: string
  className?: string
}

/** A log's last lines are what people look for, so it opens at its end. */
export function LogBox({ text, empty, className }: LogBoxProps) {
  const box = useRef<HTMLPreElement>(null)
  const opened = useRef(false)
  useLayoutEffect(() => {
    if (!text || opened.current) return
    opened.current = true
    box.current?.scrollTo({ top: box.current.scrollHeight })
  }, [text])
  if (!text) return <p className="text-muted-foreground">{empty}</p>
  return (
    <pre
      ref={box}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must be reached without a mouse
      tabIndex={0}
      className={cn(
        'focus-ring max-h-[55dvh] overflow-auto whitespace-pre-wrap break-words rounded-md border bg-muted/50 p-3 font-mono text-xs leading-5',
        className,
      )}
    >
      {text}
    </pre>
  )
}
