/*
 * Copies the recipe of one product to another that the user picks. A pick passes the guard, then
 * cloneTo asks for consent if the target has a recipe already, and only then does the save run.
 * The copy adds lines and replaces none.
 */
import { useMemo } from 'react'
import { Field } from '@/ui/fields/Field'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { confirm } from '@/ui/layers/confirm'
import { useSave } from '@/ui/record/useSave'
import type { EditGuard } from './Recipe'
import { cloneRecipe, type RecipeBook, type RecipeProduct } from './recipes'

interface CloneRecipeProps extends EditGuard {
  product: RecipeProduct
  book: RecipeBook
}

export function CloneRecipe({ product, book: { products, recipes }, canEdit, guard }: CloneRecipeProps) {
  // A product without a recipe gives an empty list.
  const lines = recipes.get(product.id) ?? []
  const clone = useSave((target: RecipeProduct) => cloneRecipe(lines, target.id), {
    success: (_, { name }) => ({ title: 'Recipe cloned', description: `Recipe cloned to ${name}` }),
    failure: 'Clone failed',
    refresh: ['recipe_items'],
  })
  // Inactive products and the source itself can't be targets.
  const options = useMemo(
    () =>
      [...products.values()]
        .filter(({ id, is_active }) => is_active && id !== product.id)
        .map(({ id, name, sku }) => ({ value: id, label: name, detail: sku })),
    [products, product],
  )

  // A target without lines is copied to at once. With 3 lines there and 5 here, the question names
  // both numbers, and declining saves nothing.
  async function cloneTo(target: RecipeProduct) {
    const own = recipes.get(target.id)?.length ?? 0
    // Twice the same recipe would take everything from stock twice.
    const isAgreed =
      own === 0 ||
      (await confirm({
        title: `Add to the recipe of "${target.name}"?`,
        consequence: `It has ${own} component(s) already. They stay, and these ${lines.length} are added to them.`,
        action: 'Add',
      }))
    if (isAgreed) clone.mutate(target)
  }

  // The value stays null, so the field works as a trigger and is empty again after each pick. It
  // is disabled while a copy is being saved.
  return (
    <Field label="Clone recipe to another product:" className="max-w-sm">
      {(aria) => (
        <SearchSelect
          {...aria}
          options={options}
          value={null}
          placeholder="Select target product..."
          disabled={!canEdit || clone.isPending}
          onValueChange={(id) => guard('Clone recipe', () => cloneTo(products.get(id)!))}
        />
      )}
    </Field>
  )
}
