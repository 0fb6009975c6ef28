import type { Control } from 'react-hook-form'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'

interface Terms {
  credit_limit: number | null
  payment_terms_days: number | null
}

/** How much somebody may owe, and for how long. */
export function TermsFields<Fields extends Terms>({ control: ofForm }: { control: Control<Fields> }) {
  const control = ofForm as unknown as Control<Terms>
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      <FormField
        control={control}
        name="credit_limit"
        label="Credit Limit (R)"
        hint="At 0 nothing is sold on account."
      >
        {(field) => <NumberField {...field} min={0} />}
      </FormField>
      <FormField control={control} name="payment_terms_days" label="Payment Terms (days)">
        {(field) => <NumberField {...field} min={0} decimals={0} />}
      </FormField>
    </div>
  )
}
