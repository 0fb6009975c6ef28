/*
 * Puts three numbers, full packs, the size of one pack and a loose remainder, together into one
 * count expression in text form. The expression is rebuilt and parsed again on every render, so
 * the total shown always belongs to what is in the fields. Nothing is stored here: the button
 * hands the text to the caller, and only while it parses.
 */
import { useState } from 'react'
import { parseCountQuantity } from '@/shared/countQuantity'
import { Button } from '@/ui/Button'
import { Field } from '@/ui/fields/Field'
import { NumberField } from '@/ui/fields/NumberField'

interface PackSizeHelperProps {
  unit: string
  /**
   * Gets the expression, not the total, so the sum can still be read in the count afterwards.
   */
  onApply: (expression: string) => void
}

/** For who has full packs and an open one, and no wish to do sums. */
export function PackSizeHelper({ unit, onApply }: PackSizeHelperProps) {
  const [packs, setPacks] = useState<number | null>(null)
  const [size, setSize] = useState<number | null>(null)
  const [loose, setLoose] = useState<number | null>(null)
  const own = unit.trim().toLowerCase()
  // Packs are in the large unit and the rest in the small one, whichever of the two the product is
  // counted in. Every unit other than kg and g takes the litre pair.
  const [packUnit, looseUnit] = own === 'kg' || own === 'g' ? ['kg', 'g'] : ['l', 'ml']
  // A part with an empty or zero field is left out: 19 packs of 2.5 and 698 loose, counted in kg,
  // give "19x2.5kg+698g", and without packs just "698g". Both packs and size are needed for the
  // first part.
  const expression = [packs && size ? `${packs}x${size}${packUnit}` : '', loose ? `${loose}${looseUnit}` : '']
    .filter(Boolean)
    .join('+')
  const total = parseCountQuantity(expression, own)
  const fields = [
    { label: 'Packs', example: 'e.g. 19', value: packs, change: setPacks },
    { label: `Pack size (${packUnit})`, example: 'e.g. 2.5', value: size, change: setSize },
    { label: `Loose (${looseUnit})`, example: 'e.g. 698', value: loose, change: setLoose },
  ]
  return (
    <div className="grid gap-3">
      <h3 className="font-semibold">Pack × size + loose</h3>
      {fields.map(({ label, example, value, change }) => (
        <Field key={label} label={label}>
          {(aria) => (
            <NumberField
              {...aria}
              min={0}
              decimals={3}
              trimZeros
              placeholder={example}
              value={value}
              onValueChange={change}
            />
          )}
        </Field>
      ))}
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
        <dt className="text-muted-foreground">Expression</dt>
        <dd className="wrap-anywhere text-right">{expression || '—'}</dd>
        <dt className="text-muted-foreground">Total</dt>
        <dd className="text-right font-semibold">{total.ok ? `${total.value} ${own}` : '—'}</dd>
      </dl>
      <Button disabled={!total.ok} onClick={() => onApply(expression)}>
        Apply
      </Button>
    </div>
  )
}
