import { Button } from '@/ui/Button'
import type { BoundField } from '@/ui/Form'
import { Input } from '@/ui/Input'

interface PinFieldProps extends BoundField<string> {
  digits: number
  placeholder?: string
  /** Offers a new number. */
  onGenerate?: () => void
}

export function PinField({ digits, onGenerate, onValueChange, ...field }: PinFieldProps) {
  return (
    <div className="flex gap-2">
      <Input
        {...field}
        inputMode="numeric"
        autoComplete="off"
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
