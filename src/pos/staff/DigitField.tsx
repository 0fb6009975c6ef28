import type { ComponentProps } from 'react'
import { typeOnKeypad } from '@/device/staff/PinKeypad'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'

interface DigitFieldProps extends Omit<ComponentProps<typeof Input>, 'value' | 'onChange' | 'onSubmit'> {
  value: string
  onChange: (value: string) => void
  onSubmit: () => void
  maxLength: number
}

/** Shows what the keypad below it types. No screen keyboard opens over that keypad; a real one works too. */
export function DigitField({ value, onChange, onSubmit, maxLength, className, ...props }: DigitFieldProps) {
  return (
    <Input
      readOnly
      autoFocus
      inputMode="none"
      autoComplete="off"
      value={value}
      className={cn('h-14 bg-card! text-center text-2xl tabular-nums tracking-widest', className)}
      onKeyDown={(event) => {
        if (event.key === 'Enter') {
          event.preventDefault()
          if (!event.repeat) onSubmit()
          return
        }
        const typed = typeOnKeypad(value, event.key, maxLength)
        if (typed === null || props.disabled) return
        event.preventDefault()
        onChange(typed)
      }}
      {...props}
    />
  )
}
