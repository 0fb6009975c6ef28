import { Delete } from 'lucide-react'
import { cn } from '@/ui/cn'
import { KeypadKey } from '@/ui/touch/KeypadKey'
import { CENTS, isAmount } from './typedAmount'

interface NumericKeypadProps {
  value: string
  onChange: (value: string) => void
  onSubmit?: () => void
  /** Without any, the pad has no point. */
  decimals?: number
  disabled?: boolean
  /** Off where the screen around it has Clear and OK. */
  hasOwnKeys?: boolean
  className?: string
}

const DIGITS = ['1', '2', '3', '4', '5', '6', '7', '8', '9']

/** The keys fill whatever height the pad is given. */
const KEY = 'h-auto min-h-14 text-3xl tight:min-h-11'

/** Beside the fields, as high as they are and no higher than a hand. */
export const PAD_BESIDE = 'auto-rows-[minmax(3.5rem,7rem)] content-end tight:auto-rows-[minmax(2.75rem,1fr)]'

/** What a key makes of an amount; null when it has no place there. */
export function typeAmount(value: string, key: string, decimals = CENTS): string | null {
  if (key === 'Clear') return ''
  if (key === 'Backspace') return value.slice(0, -1)
  return isAmount(value + key, decimals) ? value + key : null
}

/** The till's pad for amounts and weights. */
export function NumericKeypad({
  value,
  onChange,
  onSubmit,
  decimals = CENTS,
  disabled = false,
  hasOwnKeys = true,
  className,
}: NumericKeypadProps) {
  const types = (key: string) => ({
    disabled,
    className: KEY,
    onPress: () => {
      const typed = typeAmount(value, key, decimals)
      if (typed !== null) onChange(typed)
    },
  })
  const clear = (
    <KeypadKey {...types('Clear')}>
      <span className="text-base">Clear</span>
    </KeypadKey>
  )
  return (
    <div
      data-rollover
      className={cn('grid touch-manipulation select-none auto-rows-fr grid-cols-3 gap-2', className)}
    >
      {DIGITS.map((digit) => (
        <KeypadKey key={digit} {...types(digit)}>
          {digit}
        </KeypadKey>
      ))}
      {decimals > 0 ? <KeypadKey {...types('.')}>.</KeypadKey> : clear}
      <KeypadKey {...types('0')}>0</KeypadKey>
      <KeypadKey {...types('Backspace')} aria-label="Delete the last digit">
        <Delete aria-hidden />
      </KeypadKey>
      {hasOwnKeys && (
        <>
          {clear}
          <KeypadKey
            className={cn(KEY, 'col-span-2')}
            disabled={disabled || !onSubmit}
            onPress={() => onSubmit?.()}
          >
            OK
          </KeypadKey>
        </>
      )}
    </div>
  )
}
