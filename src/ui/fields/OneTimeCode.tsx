import { OTPInput, REGEXP_ONLY_DIGITS } from 'input-otp'
import type { Ref } from 'react'
import { cn } from '@/ui/cn'

export interface OneTimeCodeProps {
  value: string
  onValueChange: (digits: string) => void
  /** Called once all digits are there, typed, pasted or filled in from the text message. */
  onComplete?: (digits: string) => void
  length?: number
  disabled?: boolean
  autoFocus?: boolean
  ref?: Ref<HTMLInputElement>
  id?: string
  name?: string
  onBlur?: () => void
  'aria-label'?: string
  'aria-invalid'?: boolean
  'aria-describedby'?: string
}

export function OneTimeCode({ length = 6, onValueChange, ...props }: OneTimeCodeProps) {
  return (
    <OTPInput
      maxLength={length}
      onChange={onValueChange}
      inputMode="numeric"
      autoComplete="one-time-code"
      pattern={REGEXP_ONLY_DIGITS}
      pasteTransformer={(text) => text.replace(/\D/g, '')}
      containerClassName="has-disabled:opacity-50"
      render={({ slots }) => (
        <div className="flex gap-2">
          {slots.map((slot, index) => (
            <div
              // biome-ignore lint/suspicious/noArrayIndexKey: a place is known by nothing but its position
              key={index}
              className={cn(
                'grid h-12 w-10 place-items-center rounded-md border border-input bg-card font-medium text-xl tabular-nums till:h-14 till:w-12',
                props['aria-invalid'] && 'border-destructive',
                slot.isActive && 'border-transparent outline-2 outline-ring',
              )}
            >
              {slot.char ?? (slot.hasFakeCaret && <span className="h-5 w-px animate-pulse bg-foreground" />)}
            </div>
          ))}
        </div>
      )}
      {...props}
    />
  )
}
