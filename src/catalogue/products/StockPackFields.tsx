/*
 * Splits the fields it is given into two groups and draws the second, under its own heading, only
 * where the company has the recipe option on. Both groups go through ProductFields with the same
 * remaining props, so they write to the same form.
 */
import type { ComponentProps } from 'react'
import { useCompanyOption } from '@/device/options/useCompanyOptions'
import { ProductFields } from './ProductFields'

/**
 * A field named here leaves the upper group. With the option off it is not drawn at all, so a name
 * added here disappears for those companies.
 */
const RECIPE_YIELD: ReadonlySet<string> = new Set(['base_unit', 'pack_qty_base'])

export function StockPackFields({ fields, ...props }: ComponentProps<typeof ProductFields>) {
  const hasRecipes = useCompanyOption('catalogue.recipes_bom')
  return (
    <>
      <ProductFields {...props} fields={fields.filter(({ name }) => !RECIPE_YIELD.has(name))} />
      {hasRecipes && (
        <>
          <div className="sm:col-span-6">
            <h3 className="font-semibold">Recipe yield / unit conversion</h3>
            <p className="text-pretty text-muted-foreground text-xs">
              Used by recipe costing when the ingredient is purchased in one unit but used in another (e.g. 1
              head of lettuce = 500{'\u00a0'}g). Cost per base unit = pack cost ÷ base units per pack.
            </p>
          </div>
          <ProductFields {...props} fields={fields.filter(({ name }) => RECIPE_YIELD.has(name))} />
        </>
      )}
      <p className="text-muted-foreground text-xs sm:col-span-6">
        Min/Max quantities and reorder levels are managed per-branch in the Stock Management screen.
      </p>
    </>
  )
}
