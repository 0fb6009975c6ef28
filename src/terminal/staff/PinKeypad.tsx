import { Delete } from 'lucide-react'
import { type MouseEvent, type PointerEvent, type ReactNode, useRef } from 'react'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'

const PIN_LENGTH = 8

/**
 * A worn touch screen loses a resting finger for some milliseconds. Whoever types the same digit twice in a hurry
 * lifts his finger for 50 at least.
 */
const BOUNCE_MS = 30

interface KeypadProps {
  value: string
  onChange: (value: string) => void
  maxLength?: number
  disabled?: boolean
  className?: string
}

const DIGITS = ['1', '2', '3', '4', '5', '6', '7', '8', '9']

/** What a key makes of a value, on the screen or on a keyboard; null when it changes nothing. */
export function typeOnKeypad(value: string, key: string, maxLength = PIN_LENGTH): string | null {
  if (key === 'Backspace') return value.slice(0, -1)
  if (key === 'Clear' || key === 'Delete') return ''
  if (!/^\d$/.test(key)) return null
  return value.length < maxLength ? value + key : null
}

/**
 * The keys for PINs and amounts. Each acts when the finger lands, also while another finger still rests on the key
 * before: people who type fast use two, and a lost digit is a wrong amount.
 */
export function PinKeypad({
  value,
  onChange,
  maxLength = PIN_LENGTH,
  disabled = false,
  className,
}: KeypadProps) {
  const lastRelease = useRef({ key: '', at: 0 })

  const keyFor = (key: string, label: ReactNode = key, name?: string) => {
    const press = () => {
      const typed = typeOnKeypad(value, key, maxLength)
      if (typed !== null) onChange(typed)
    }
    return (
      <Button
        key={key}
        variant="outline"
        instantTouch={false}
        disabled={disabled}
        // The focus stays in the field that is typed into.
        tabIndex={-1}
        aria-label={name}
        className="h-16 touch-none rounded-lg font-medium text-2xl tabular-nums [&_svg]:size-6"
        onPointerDown={(event: PointerEvent) => {
          event.preventDefault()
          if (event.button !== 0) return
          const { key: last, at } = lastRelease.current
          if (last !== key || event.timeStamp - at > BOUNCE_MS) press()
        }}
        onPointerUp={(event: PointerEvent) => {
          lastRelease.current = { key, at: event.timeStamp }
        }}
        onMouseDown={(event: MouseEvent) => event.preventDefault()}
        onClick={(event: MouseEvent) => {
          // Screen readers and switches click without a pointer; a pointer's own click comes after the fact.
          if (event.detail === 0) press()
        }}
      >
        {label}
      </Button>
    )
  }

  return (
    <div data-rollover className={cn('grid touch-none select-none grid-cols-3 gap-2', className)}>
      {DIGITS.map((digit) => keyFor(digit))}
      {keyFor('Clear', <span className="text-base">Clear</span>)}
      {keyFor('0')}
      {keyFor('Backspace', <Delete aria-hidden />, 'Delete the last digit')}
    </div>
  )
}
