import type { Control } from 'react-hook-form'
import { money } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { packCost } from './recipeCosts'
import { type RecipeProduct, saveYield } from './recipes'
import { BASE_UNITS } from './recipeUnits'

const UNITS = Object.entries(BASE_UNITS).map(([value, label]) => ({ value, label }))

export interface YieldValues {
  base_unit: string
  pack_qty_base: number | null
}

/** What one of an ingredient holds: 500 g in a head of lettuce. */
export function YieldFields({ control }: { control: Control<YieldValues> }) {
  return (
    <>
      <div className="grid grid-cols-2 items-start gap-4">
        <FormField control={control} name="base_unit" label="Base unit (smallest used)">
          {(field) => <Select {...field} options={UNITS} />}
        </FormField>
        <FormField control={control} name="pack_qty_base" label="Base units per pack (yield)">
          {(field) => <NumberField {...field} min={0} decimals={3} trimZeros />}
        </FormField>
      </div>
      <p className="text-muted-foreground text-xs">
        e.g. 1 head of lettuce weighs 500 g → base unit "g", yield 500. Cost per gram = pack cost ÷ 500. It
        holds for every recipe with this ingredient.
      </p>
    </>
  )
}

const schema = z.object({
  base_unit: z.string(),
  pack_qty_base: z
    .number('Enter how much one holds')
    .check(z.refine((quantity) => quantity > 0, 'Enter more than 0')),
})

/** For an ingredient that stands in a recipe already. */
export function YieldForm({ product }: { product: RecipeProduct }) {
  const { base_unit, pack_qty_base } = product
  const form = useRecordForm({
    schema,
    record: { id: product.id, base_unit: base_unit ?? 'each', pack_qty_base },
    save: ({ values }) => saveYield(product, values),
    success: 'Yield saved',
    failure: 'Update failed',
    refresh: ['products'],
  })
  return (
    <RecordForm
      form={form}
      title={`Ingredient yield (${product.name})`}
      subtitle={`Pack cost ${money(packCost(product))}`}
    >
      <YieldFields control={form.control as unknown as Control<YieldValues>} />
    </RecordForm>
  )
}
