import { Calculator } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { isAndroidTerminal } from '@/core/shell/platform'
import { Button } from '@/ui/Button'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/fields/Input'
import { Popover, PopoverContent, PopoverTrigger } from '@/ui/layers/Popover'
import { LOW, useMediaQuery } from '@/ui/useMediaQuery'
import { NumericKeypad } from './NumericKeypad'
import { CENTS, isAmount } from './typedAmount'

interface AmountInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  value: string
  onChange: (value: string) => void
  decimals?: number
}

/** An amount as it is typed, with a pad for those who have no keyboard. */
export function AmountInput({
  value,
  onChange,
  decimals = CENTS,
  autoFocus,
  readOnly,
  onPointerDown,
  className,
  ...props
}: AmountInputProps) {
  const [isPadOpen, setIsPadOpen] = useState(false)
  const isLow = useMediaQuery(LOW)
  // The system's own keyboard would cover half of a hand-held till.
  const isHandheld = isAndroidTerminal()
  return (
    <div className="flex gap-2">
      <Input
        {...props}
        // Where only the pad types into it, it is still no dead field.
        className={cn('text-right tabular-nums', isHandheld && 'bg-card!', className)}
        autoComplete="off"
        inputMode={isHandheld ? 'none' : decimals > 0 ? 'decimal' : 'numeric'}
        readOnly={isHandheld || readOnly}
        autoFocus={autoFocus && !isHandheld}
        value={value}
        onValueChange={(text) => isAmount(text, decimals) && onChange(text)}
        onPointerDown={(event) => {
          if (!isHandheld) return onPointerDown?.(event)
          event.preventDefault()
          setIsPadOpen(true)
        }}
      />
      <Popover open={isPadOpen} onOpenChange={setIsPadOpen}>
        <PopoverTrigger asChild>
          <Button variant="outline" size="icon" aria-label="Open number pad" disabled={props.disabled}>
            <Calculator />
          </Button>
        </PopoverTrigger>
        {/* Beside the field where there is no room for it above or below. */}
        <PopoverContent align="end" side={isLow ? 'right' : 'bottom'} className="w-64 p-3">
          <output className="mb-3 block text-right font-semibold text-3xl tabular-nums">
            {value || '0'}
          </output>
          <NumericKeypad
            value={value}
            onChange={onChange}
            decimals={decimals}
            onSubmit={() => setIsPadOpen(false)}
          />
        </PopoverContent>
      </Popover>
    </div>
  )
}
