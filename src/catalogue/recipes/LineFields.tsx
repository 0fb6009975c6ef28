import type { Control } from 'react-hook-form'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RECIPE_UNITS } from './recipeUnits'

const UNITS = Object.entries(RECIPE_UNITS).map(([value, label]) => ({ value, label }))

export interface LineValues {
  quantity: number | null
  unit: string
  waste_factor: number | null
}

interface LineFieldsProps {
  control: Control<LineValues>
  /** What a sub-recipe is counted in. There is nothing to choose. */
  fixedUnit: string | null
}

export function LineFields({ control, fixedUnit }: LineFieldsProps) {
  return (
    <>
      <FormField control={control} name="quantity" label="Quantity">
        {(field) => <NumberField {...field} min={0} decimals={4} trimZeros suffix={fixedUnit} />}
      </FormField>
      {!fixedUnit && (
        <FormField control={control} name="unit" label="Unit">
          {(field) => <Select {...field} options={UNITS} />}
        </FormField>
      )}
      <FormField control={control} name="waste_factor" label="Waste Factor %">
        {(field) => <NumberField {...field} min={0} decimals={2} trimZeros placeholder="e.g. 5" />}
      </FormField>
    </>
  )
}
