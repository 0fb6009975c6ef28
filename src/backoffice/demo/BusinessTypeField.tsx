import { DEMO_BUSINESS_TYPES, type DemoBusinessType } from '@/shared/businessTypes'
import { Field } from '@/ui/fields/Field'
import { Select } from '@/ui/fields/Select'

interface BusinessTypeFieldProps {
  value: DemoBusinessType
  onChange: (type: DemoBusinessType) => void
  disabled: boolean
  className?: string
}

/** What the demonstration shall be like. */
export function BusinessTypeField({ value, onChange, disabled, className }: BusinessTypeFieldProps) {
  return (
    <Field label="Business Type" className={className}>
      {(aria) => (
        <Select
          {...aria}
          options={DEMO_BUSINESS_TYPES}
          value={value}
          onValueChange={onChange}
          placeholder="Select type"
          disabled={disabled}
        />
      )}
    </Field>
  )
}
