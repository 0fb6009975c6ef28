/*
 * Shows the form that adds one component to the recipe of a product. ComponentPicker lists the
 * products of the book, and choosing one fills the unit and yield fields of the form. On each
 * render the typed values are laid over the stored product, and from that come the line, its
 * problem and the estimate, so all three agree with what is on screen. Saving goes through
 * addComponent, and the guard wraps the form.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import type { Control } from 'react-hook-form'
import { type Guard, guarded } from '@/catalogue/governance/useHqEditGuard'
import { categoryChoices, departmentChoices } from '@/catalogue/products/productLookups'
import { count, money } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { cn } from '@/ui/cn'
import { Choices } from '@/ui/fields/Choices'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { YieldFields, type YieldValues } from './IngredientYield'
import { LineEstimate } from './LineEstimate'
import { LineFields, type LineValues } from './LineFields'
import { lineSchema } from './lineSchema'
import { packCost, recipeCost } from './recipeCosts'
import {
  addComponent,
  lineProblem,
  type RecipeBook,
  type RecipeProduct,
  soldUnitOf,
  yieldChange,
} from './recipes'
import { fittingUnit, isWeighed } from './recipeUnits'

/**
 * An empty component_id passes the schema. It is the incomplete flag of the form that holds back
 * saving until a product is chosen.
 */
const schema = z.extend(lineSchema, {
  component_id: z.string(),
  is_sub_recipe: z.boolean(),
  base_unit: z.string(),
  pack_qty_base: z.nullable(z.number().check(z.minimum(0, 'Enter more than 0'))),
})

/**
 * Besides starting the form, base_unit and pack_qty_base stand in for a chosen product that has
 * none of its own.
 */
const EMPTY = {
  ...{ component_id: '', is_sub_recipe: false, base_unit: 'each', pack_qty_base: 1 },
  ...{ quantity: 1, unit: 'unit', waste_factor: 0, notes: '' },
}

interface AddComponentProps {
  tenantId: string
  product: RecipeProduct
  book: RecipeBook
}

export function AddComponent({ tenantId, product, book, guard }: AddComponentProps & { guard: Guard }) {
  const { products, recipes } = book
  const form = useRecordForm({
    schema,
    record: EMPTY,
    save: addComponent(product.id, book),
    success: { title: 'Component added', description: 'Recipe component has been added' },
    failure: 'Error',
    refresh: ['recipe_items', 'products'],
  })
  const { control, setValue } = form
  // Watching the whole form renders anew on every change, which keeps the estimate and the problem
  // current while someone types.
  const typed = form.watch()
  const stored = products.get(typed.component_id)
  // The typed yield counts before it is saved. If a product is stored by the each and the user
  // types another base unit, the line is checked against the typed one, so the problem can be
  // solved within this form.
  const newYield = stored && yieldChange(stored, typed)
  const component = stored && { ...stored, ...newYield }
  // A sub-recipe is measured in the unit its product is sold in, whatever unit the form still
  // holds. Switching back brings the typed unit into force again.
  const line = {
    ...{ product_id: product.id, component_id: typed.component_id, component: component ?? null },
    ...{ quantity: typed.quantity, waste_factor: typed.waste_factor, is_sub_recipe: typed.is_sub_recipe },
    unit: typed.is_sub_recipe ? soldUnitOf(component) : typed.unit,
  }
  // Undefined as long as nothing is chosen, null when the line is fine. The incomplete flag
  // depends on that difference.
  const problem = component && lineProblem(line, component, recipes)

  // Overwrites the yield fields with those of the new product, so values typed for the one chosen
  // before don't carry over. A product without a base unit gets 'each', and one without a pack
  // quantity gets 1. Quantity, waste and notes stay.
  function choose(chosen: RecipeProduct) {
    setValue('component_id', chosen.id, { shouldDirty: true })
    setValue('base_unit', chosen.base_unit ?? EMPTY.base_unit)
    setValue('pack_qty_base', chosen.pack_qty_base ?? EMPTY.pack_qty_base)
    setValue('unit', fittingUnit(chosen, typed.unit))
    // Nobody buys the sauce that this kitchen cooks: as an ingredient it would cost nothing.
    setValue('is_sub_recipe', recipes.has(chosen.id))
  }

  // The incomplete flag has three outcomes: a text when an ingredient's unit doesn't fit, plain
  // true when nothing is chosen or a sub-recipe has a problem, and false when the line can be
  // added. The text points to the yield fields, which is why a sub-recipe, for which they are
  // hidden, doesn't get it. Those fields are also hidden for a weighed product, and this is judged
  // by the stored product: typing a new base unit can't make them vanish. The pack cost beside
  // them is the stored one too.
  return (
    <RecordForm
      form={guarded(form, guard, 'Add component')}
      title="Add Component to Recipe"
      subtitle={`Add a component to ${product.name}`}
      saveLabel="Add Component"
      savingLabel="Adding..."
      incomplete={
        component && problem && !typed.is_sub_recipe
          ? 'Set a compatible base unit for this ingredient (below) or change the recipe unit before adding.'
          : !component || problem !== null
      }
    >
      <div className="grid gap-x-8 gap-y-4 md:grid-cols-2">
        <ComponentPicker
          tenantId={tenantId}
          product={product}
          book={book}
          chosen={typed.component_id}
          onChoose={choose}
        />
        <div className="grid content-start gap-4">
          <div className="grid grid-cols-2 gap-4 sm:grid-cols-[1fr_1.5fr_1fr]">
            <LineFields
              control={control as unknown as Control<LineValues>}
              fixedUnit={typed.is_sub_recipe ? line.unit : null}
            />
          </div>
          <FormSwitch
            control={control}
            name="is_sub_recipe"
            label="This component is a sub-recipe (cost calculated from its own recipe)"
          />
          <FormField control={control} name="notes" label="Notes">
            {(field) => (
              <Textarea {...field} rows={2} className="min-h-0" placeholder="Preparation notes (optional)" />
            )}
          </FormField>
          {component && <LineEstimate line={{ ...line, component }} book={book} problem={problem ?? null} />}
          {stored && !typed.is_sub_recipe && !isWeighed(stored) && (
            <section className="grid gap-3 border-t pt-4">
              <div className="flex items-baseline justify-between gap-4">
                <h3 className="font-semibold">Ingredient yield ({stored.name})</h3>
                <span className="shrink-0 text-muted-foreground tabular-nums">
                  Pack cost {money(packCost(stored))}
                </span>
              </div>
              <YieldFields control={control as unknown as Control<YieldValues>} />
            </section>
          )}
        </div>
      </div>
    </RecordForm>
  )
}

/**
 * Having an entry in recipes decides, the same test that presets the sub-recipe switch, so the
 * listed cost matches the way the component will first be counted.
 */
const costOf = (product: RecipeProduct, { recipes }: RecipeBook) =>
  recipes.has(product.id) ? recipeCost(product.id, recipes) : packCost(product)

interface PickerProps extends AddComponentProps {
  chosen: string
  onChoose: (product: RecipeProduct) => void
}

/**
 * The two filters live here and not in the form: changing them neither touches the record nor
 * drops a product already chosen, even if the list no longer shows it.
 */
function ComponentPicker({ tenantId, product, book, chosen, onChoose }: PickerProps) {
  const departments = useQuery(departmentChoices(tenantId))
  const categories = useQuery(categoryChoices(tenantId))
  const [departmentId, setDepartmentId] = useState('')
  const [categoryId, setCategoryId] = useState('')
  // Working out a cost may mean going through a recipe, so the list is rebuilt when the book, the
  // product or a filter changes and not on every keystroke in the form. The product itself is left
  // out, as it can't be its own component. Both filters must match, and an empty one lets
  // everything through.
  const options = useMemo(
    () =>
      [...book.products.values()]
        .filter(({ id, is_active }) => is_active && id !== product.id)
        .filter((each) => !departmentId || each.department_group_id === departmentId)
        .filter((each) => !categoryId || each.category_id === categoryId)
        .map((each) => ({
          value: each.id,
          label: each.name,
          under: `${each.sku} · cost ${money(costOf(each, book))}`,
          words: `${each.sku} ${each.barcode ?? ''} ${each.plu_code ?? ''}`,
          note: book.recipes.has(each.id) ? 'Recipe' : undefined,
        })),
    [book, product, departmentId, categoryId],
  )
  // The empty value is the one the filters start with and treat as no restriction. Until the query
  // has its rows, the default leaves this single choice.
  const withAll = (all: string, rows: readonly { id: string; name: string }[] = []) => [
    { value: '', label: all },
    ...rows.map(({ id, name }) => ({ value: id, label: name })),
  ]
  // The lookup in onChoose relies on products being keyed by id, since the options carry the id as
  // their value. The number below counts what the two filters leave.
  return (
    <div className="grid content-start gap-2">
      <div className="grid grid-cols-2 gap-2">
        <SearchSelect
          aria-label="Department"
          options={withAll('All departments', departments.data)}
          value={departmentId}
          onValueChange={setDepartmentId}
        />
        <SearchSelect
          aria-label="Category"
          options={withAll('All categories', categories.data)}
          value={categoryId}
          onValueChange={setCategoryId}
        />
      </div>
      <div className="rounded-md border focus-within:border-ring">
        <Choices
          options={options}
          isChosen={(id) => id === chosen}
          onChoose={({ value }) => onChoose(book.products.get(value)!)}
          searchLabel="Search by name, SKU, barcode or PLU…"
          nothingFound="No items match your filters"
          // On a phone what it costs shall be in sight.
          className={cn('md:h-96 md:max-h-none', chosen ? 'h-24' : 'h-56')}
        />
      </div>
      <p className="text-muted-foreground text-xs">{`${count(options.length)} item(s)`}</p>
    </div>
  )
}
