import { type ComponentProps, useRef } from 'react'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { typeOnKeypad } from './PinKeypad'

interface PinFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onSubmit'> {
  value: string
  onChange: (value: string) => void
  /** Enter was pressed. */
  onSubmit?: () => void
  maxLength?: number
}

/**
 * Shows a PIN as dots and takes it from a keyboard too. The dots are plain text in a field that can't be written
 * to: no screen keyboard opens over the keypad, and no browser offers to save the PIN.
 */
export function PinField({
  value,
  onChange,
  onSubmit,
  maxLength,
  disabled,
  className,
  ...props
}: PinFieldProps) {
  // Goods scanned while a PIN is asked for must not count as wrong ones, or the fifth would lock the pad.
  const isTooLong = useRef(false)
  return (
    <Input
      data-secret
      data-remote-block
      readOnly
      inputMode="none"
      autoComplete="off"
      value={'•'.repeat(value.length)}
      className={cn(
        'h-14 cursor-default select-none bg-card! text-center text-2xl tracking-[0.4em]',
        'placeholder:text-base placeholder:tracking-normal',
        className,
      )}
      onKeyDown={(event) => {
        if (disabled || event.ctrlKey || event.metaKey || event.altKey) return
        if (event.key === 'Enter') {
          event.preventDefault()
          if (isTooLong.current) onChange('')
          else if (!event.repeat) onSubmit?.()
          isTooLong.current = false
          return
        }
        const typed = typeOnKeypad(value, event.key, maxLength)
        isTooLong.current = typed === null && /^\d$/.test(event.key)
        if (typed === null) return
        event.preventDefault()
        // A key that is held down repeats itself: wanted for deleting, never for digits.
        if (!event.repeat || typed.length < value.length) onChange(typed)
      }}
      {...props}
    />
  )
}
