/*
 * Draws one labelled amount input with two ways in. The number field reports each change straight
 * to the parent, while the number pad collects a text that is parsed first and handed on only if
 * it holds. The amount lives with the parent; the only state here is whether the pad is open.
 */
import { Calculator } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'
import { readNumber } from '@/ui/fields/numberText'
import { notify } from '@/ui/layers/toast'
import { OnScreenKeyboardDialog } from '@/ui/touch/OnScreenKeyboardDialog'

interface AmountFieldProps {
  label: string
  hint: string
  /**
   * Null is an empty field, which differs from 0: the pad then opens blank, where 0 opens as
   * "0.00".
   */
  value: number | null
  onChange: (amount: number | null) => void
  className?: string
}

/** An amount of money, typed on a till's screen too. */
export function AmountField({ label, hint, value, onChange, className }: AmountFieldProps) {
  const [isTyping, setIsTyping] = useState(false)

  // What can't be read, or is negative, ends in an error message and leaves the parent's amount
  // untouched; 0 passes.
  function take(text: string) {
    const amount = readNumber(text, 2)
    if (amount === null || amount < 0) notify.error(`"${text}" is no amount`)
    else onChange(amount)
  }

  return (
    <Field label={label} hint={hint} className={className}>
      {(aria) => (
        <div className="grid grid-cols-[1fr_auto] gap-2">
          <NumberField {...aria} min={0} prefix="R" value={value} onValueChange={onChange} />
          <Button
            variant="outline"
            size="icon"
            aria-label="Open number pad"
            className="hidden till:inline-flex"
            onClick={() => setIsTyping(true)}
          >
            <Calculator />
          </Button>
          <OnScreenKeyboardDialog
            open={isTyping}
            onOpenChange={setIsTyping}
            mode="numeric"
            initialValue={value === null ? '' : value.toFixed(2)}
            title={label}
            placeholder="0.00"
            submitLabel="Save"
            onSubmit={take}
          />
        </div>
      )}
    </Field>
  )
}
