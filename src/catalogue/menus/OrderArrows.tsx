import { ArrowDown, ArrowUp } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { Button } from '@/ui/Button'
import type { Direction } from './order'

interface OrderArrowsProps {
  name: string
  place: number
  isLast: boolean
  disabled: boolean
  onMove: (direction: Direction) => void
}

export function OrderArrows({ name, place, isLast, disabled, onMove }: OrderArrowsProps) {
  const arrows = useRef<HTMLDivElement>(null)
  const wasPressed = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: after each move
  useLayoutEffect(() => {
    const { current: box } = arrows
    // At the end of the list the pressed arrow is switched off, and a keyboard would begin at the top of the page.
    if (wasPressed.current && !box?.querySelector('button:enabled:focus')) {
      box?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
    }
    wasPressed.current = false
  }, [place])
  function press(direction: Direction) {
    wasPressed.current = true
    onMove(direction)
  }
  const look = {
    variant: 'ghost',
    size: 'icon',
    instantTouch: false,
    className: 'text-muted-foreground',
  } as const
  return (
    <div ref={arrows} className="flex">
      <Button
        {...look}
        aria-label={`Move up: ${name}`}
        disabled={disabled || place === 0}
        onClick={() => press('up')}
      >
        <ArrowUp />
      </Button>
      <Button
        {...look}
        aria-label={`Move down: ${name}`}
        disabled={disabled || isLast}
        onClick={() => press('down')}
      >
        <ArrowDown />
      </Button>
    </div>
  )
}
