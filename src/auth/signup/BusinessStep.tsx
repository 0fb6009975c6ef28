/*
 * Draws the signup fields about the business: a text input for the name and four selects built
 * from one table. It keeps no state: values come from form, and each edit goes to onChange as an
 * object with just the changed field, so the parent has to keep the others.
 */
import { Field } from '@/ui/fields/Field'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { BUSINESS_TYPES, COUNTRIES, CURRENCIES, STORE_COUNTS, type StepProps } from './signup'

/**
 * Each name is both the key read from form and the key sent to onChange. `as const` keeps the
 * names as literal types, so form[name] is checked against the form's fields. What remains besides
 * name and label is spread onto the Select.
 */
const CHOICES = [
  { name: 'business_type', label: 'Business Type', options: BUSINESS_TYPES, placeholder: 'Select type' },
  { name: 'expected_store_count', label: 'Expected Number of Stores', options: STORE_COUNTS },
  { name: 'country', label: 'Country', options: COUNTRIES },
  { name: 'currency', label: 'Currency', options: CURRENCIES },
] as const

export function BusinessStep({ form, onChange }: StepProps) {
  return (
    <div className="grid grid-cols-2 gap-4">
      <Field label="Business Name" required className="col-span-2">
        {(aria) => (
          <Input
            {...aria}
            className="h-control-lg"
            autoFocus
            autoComplete="organization"
            maxLength={100}
            placeholder="Awesome Restaurant Group"
            value={form.business_name}
            onValueChange={(business_name) => onChange({ business_name })}
          />
        )}
      </Field>
      {CHOICES.map(({ name, label, ...choice }) => (
        <Field key={name} label={label} className="max-sm:col-span-2">
          {(aria) => (
            <Select
              {...aria}
              {...choice}
              className="h-control-lg"
              value={form[name]}
              onValueChange={(value) => onChange({ [name]: value })}
            />
          )}
        </Field>
      ))}
    </div>
  )
}
