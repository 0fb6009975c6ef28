/*
 * Works out what a key does to a PIN and draws the pad that offers those keys. PinField uses the
 * same typeOnKeypad for a keyboard, so both follow one set of rules. The pad keeps no value: it
 * computes from the one it is given and reports the result.
 */
import { Delete } from 'lucide-react'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { KeypadKey } from '@/ui/touch/KeypadKey'

const PIN_LENGTH = 8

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
  // On an empty value this gives an empty string, not null, so the key still counts as handled.
  if (key === 'Backspace') return value.slice(0, -1)
  if (key === 'Clear' || key === 'Delete') return ''
  if (!/^\d$/.test(key)) return null
  // A digit too many gives null rather than the old value, by which PinField notices a scan.
  return value.length < maxLength ? value + key : null
}

export function PinKeypad({
  value,
  onChange,
  maxLength = PIN_LENGTH,
  disabled = false,
  className,
}: KeypadProps) {
  const keyFor = (key: string, label: ReactNode = key, name?: string) => (
    <KeypadKey
      key={key}
      className="low:h-12"
      disabled={disabled}
      aria-label={name}
      onPress={() => {
        const typed = typeOnKeypad(value, key, maxLength)
        if (typed !== null) onChange(typed)
      }}
    >
      {label}
    </KeypadKey>
  )

  return (
    <div
      data-rollover
      data-remote-block
      className={cn('grid touch-none select-none grid-cols-3 gap-2', className)}
    >
      {DIGITS.map((digit) => keyFor(digit))}
      {keyFor('Clear', <span className="text-base">Clear</span>)}
      {keyFor('0')}
      {keyFor('Backspace', <Delete aria-hidden />, 'Delete the last digit')}
    </div>
  )
}
