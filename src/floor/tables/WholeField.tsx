import { useState } from 'react'
import { NumberField, type NumberFieldProps } from '@/ui/fields/NumberField'

interface WholeFieldProps extends Omit<NumberFieldProps, 'value' | 'onValueChange'> {
  value: number | null
  onValueChange: (value: number) => void
  /** Holds while the field is empty or says 0. */
  otherwise: number
}

/** A whole number above 0. There always is one, also while another is typed. */
export function WholeField({ value, onValueChange, otherwise, onBlur, ...props }: WholeFieldProps) {
  const [isEmpty, setEmpty] = useState(false)
  return (
    <NumberField
      {...props}
      decimals={0}
      min={1}
      value={isEmpty ? null : value}
      onValueChange={(typed) => {
        setEmpty(!typed)
        onValueChange(typed || otherwise)
      }}
      onBlur={(event) => {
        setEmpty(false)
        onBlur?.(event)
      }}
    />
  )
}
