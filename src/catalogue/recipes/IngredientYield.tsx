import type { Control } from 'react-hook-form'
import { money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { FormField } from '@/ui/Form'
import { NumberField } from '@/ui/NumberField'
import { useSave } from '@/ui/record/useSave'
import { Select } from '@/ui/Select'
import { packCost } from './recipeCosts'
import { type RecipeProduct, saveYield, type Yield } from './recipes'
import { BASE_UNITS, unitFamilyOf } from './recipeUnits'

const UNITS = Object.entries(BASE_UNITS).map(([value, label]) => ({ value, label }))

export interface YieldValues {
  base_unit: string
  pack_qty_base: number | null
}

interface IngredientYieldProps {
  control: Control<YieldValues>
  product: RecipeProduct
  /** What was typed and differs from what is stored. */
  change: Yield | null
}

/** What one of an ingredient holds: 500 g in a head of lettuce. A kilogram needs nobody to say it. */
export function IngredientYield({ control, product, change }: IngredientYieldProps) {
  const saving = useSave((next: Yield) => saveYield(product, next), {
    success: 'Yield saved',
    failure: 'Update failed',
    refresh: ['products'],
  })
  const family = unitFamilyOf(product.sold_unit)
  if (family === 'mass' || family === 'volume') return null
  return (
    <section className="grid gap-3 border-t pt-4">
      <div className="flex items-baseline justify-between gap-4">
        <h3 className="font-semibold">Ingredient yield ({product.name})</h3>
        <span className="shrink-0 text-muted-foreground tabular-nums">
          Pack cost {money(packCost(product))}
        </span>
      </div>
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
      {change && (
        <Button
          variant="outline"
          size="sm"
          className="justify-self-start"
          disabled={saving.isPending}
          onClick={() => saving.mutate(change)}
        >
          Save Yield
        </Button>
      )}
    </section>
  )
}
