import { Button } from '@/ui/Button'
import type { BoundField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'

interface PinFieldProps extends BoundField<string> {
  digits: number
  placeholder?: string
  /** For who types it where others look on. */
  hidden?: boolean
  /** Offers a new number. */
  onGenerate?: () => void
}

/** Browsers offer to keep what stands in a field for passwords. */
const HIDDEN = '[-webkit-text-security:disc] placeholder-shown:[-webkit-text-security:none]'

export function PinField({ digits, hidden, onGenerate, onValueChange, ...field }: PinFieldProps) {
  return (
    <div className="flex gap-2">
      <Input
        {...field}
        inputMode="numeric"
        autoComplete="off"
        className={hidden ? HIDDEN : undefined}
        onValueChange={(text) => onValueChange(text.replace(/\D/g, '').slice(0, digits))}
      />
      {onGenerate && (
        <Button variant="outline" onClick={onGenerate}>
          Generate
        </Button>
      )}
    </div>
  )
}
