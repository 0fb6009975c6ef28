import { type ComponentProps, type MouseEvent, type PointerEvent, useRef } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

/**
 * A worn touch screen loses a resting finger for some milliseconds. Whoever types the same digit twice in a hurry
 * lifts his finger for 50 at least.
 */
const BOUNCE_MS = 30

interface KeypadKeyProps
  extends Pick<
    ComponentProps<typeof Button>,
    'children' | 'className' | 'disabled' | 'variant' | 'tabIndex' | 'aria-label'
  > {
  onPress: () => void
}

/**
 * A key of an on-screen pad. It acts when the finger lands, also while another finger still rests on the key before:
 * people who type fast use two, and a lost digit is a wrong amount. Its pad carries `data-rollover`.
 */
export function KeypadKey({ onPress, className, variant = 'outline', ...props }: KeypadKeyProps) {
  const lastRelease = useRef(Number.NEGATIVE_INFINITY)
  return (
    <Button
      variant={variant}
      instantTouch={false}
      // The focus stays in the field that is typed into.
      tabIndex={-1}
      className={cn('h-16 touch-none rounded-lg font-medium text-2xl tabular-nums [&_svg]:size-6', className)}
      onPointerDown={(event: PointerEvent) => {
        event.preventDefault()
        if (event.button === 0 && event.timeStamp - lastRelease.current > BOUNCE_MS) onPress()
      }}
      onPointerUp={(event: PointerEvent) => {
        lastRelease.current = event.timeStamp
      }}
      onMouseDown={(event: MouseEvent) => event.preventDefault()}
      onClick={(event: MouseEvent) => {
        // Screen readers and switches click without a pointer; a pointer's own click comes after the fact.
        if (event.detail === 0) onPress()
      }}
      {...props}
    />
  )
}
