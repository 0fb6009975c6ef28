import { useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import type { Place } from '@/core/place'
import { useAuth } from '@/core/session/AuthProvider'
import { counted } from '@/shared/counted'
import { figure, money } from '@/shared/officeText'
import {
  Table,
  TableBody,
  TableCell,
  TableFooter,
  TableHead,
  TableHeader,
  TableRow,
} from '@/ui/dataTable/Table'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { notify } from '@/ui/layers/toast'
import { type Fact, Facts } from '@/ui/page/Facts'
import type { FormValues } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import {
  batchSchema,
  createProductionBatch,
  forBatch,
  QUANTITY_DECIMALS,
  readBatchRecipe,
  varianceText,
  yieldVariance,
} from './batches'

type Line = FormValues<typeof batchSchema>['ingredients'][number]

const costOf = (line: Line, quantity: number | null) =>
  forBatch(line.actual, quantity) * (line.unit_cost ?? 0)

export function NewBatch({ place }: { place: Pick<Place, 'tenantId' | 'branchId'> }) {
  const { user } = useAuth()
  const client = useQueryClient()
  const form = useRecordForm({
    schema: batchSchema,
    record: { unit: 'unit' },
    save: createProductionBatch(place, user?.id),
    success: { title: 'Production batch created', description: 'Batch and ingredients recorded' },
    failure: 'Error',
    refresh: ['production_batches'],
  })
  const { control } = form
  const [productId, quantity, unit, cost, expected, actual, lines] = form.watch([
    'product_id',
    'quantity_produced',
    'unit',
    'cost_per_unit',
    'expected_yield',
    'actual_yield',
    'ingredients',
  ])

  const latest = useRef('')
  async function applyRecipe(id: string) {
    latest.current = id
    form.setValue('ingredients', [])
    const recipe = await client
      .fetchQuery({ queryKey: ['recipe_items', 'batch', id], queryFn: () => readBatchRecipe(id) })
      .catch((error: Error) => void notify.error(error))
    // Another product may have been chosen before the answer came.
    if (!recipe || latest.current !== id) return
    form.setValue('unit', recipe.unit)
    if (recipe.ingredients.length === 0) return
    form.setValue('ingredients', recipe.ingredients)
    notify.success('Recipe loaded', {
      description: `${counted(recipe.ingredients.length, 'ingredient')} auto-populated from recipe`,
    })
    form.setValue('cost_per_unit', recipe.cost)
  }

  const total = lines.reduce((sum, line) => sum + costOf(line, quantity), 0)
  return (
    <RecordForm
      form={form}
      title="New Production Batch"
      subtitle="Record a batch — recipe ingredients are auto-populated. Its ingredients leave the stock, and what was made comes in, when the batch is completed."
      saveLabel="Create Batch"
      savingLabel="Creating..."
      incomplete={!productId || !quantity}
    >
      <FormField control={control} name="product_id" label="Product">
        {(field) => <ProductSelect {...field} onProduct={({ id }) => void applyRecipe(id)} />}
      </FormField>
      <div className="grid grid-cols-2 gap-4 sm:grid-cols-3">
        <FormField control={control} name="quantity_produced" label={`Quantity (${unit})`}>
          {(field) => <NumberField {...field} min={0} decimals={3} trimZeros />}
        </FormField>
        <FormField control={control} name="cost_per_unit" label="Cost/Unit">
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
        <FormField control={control} name="expiry_date" label="Expiry Date">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="expected_yield" label="Expected Yield">
          {(field) => (
            <NumberField
              {...field}
              min={0}
              decimals={3}
              trimZeros
              placeholder={quantity ? String(quantity) : ''}
            />
          )}
        </FormField>
        <FormField control={control} name="actual_yield" label="Actual Yield">
          {(field) => (
            <NumberField
              {...field}
              min={0}
              decimals={3}
              trimZeros
              placeholder={quantity ? String(quantity) : ''}
            />
          )}
        </FormField>
      </div>
      {lines.length > 0 && (
        <div>
          <h3 className="font-semibold">Bill of Materials (from recipe)</h3>
          <Ingredients
            lines={lines}
            quantity={quantity}
            total={total}
            onChange={(changed) =>
              form.setValue(
                'ingredients',
                lines.map((line) => (line.id === changed.id ? changed : line)),
                { shouldDirty: true },
              )
            }
          />
        </div>
      )}
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} placeholder="Batch notes, quality checks..." />}
      </FormField>
      {quantity !== null && quantity > 0 && (
        <Facts
          facts={[
            { label: 'Total Production Cost', value: money(quantity * (cost ?? 0)) },
            ...varianceFact(expected || quantity, actual || quantity),
          ]}
        />
      )}
    </RecordForm>
  )
}

const varianceFact = (expected: number, actual: number): Fact[] =>
  expected === actual
    ? []
    : [{ label: 'Yield Variance', value: varianceText(yieldVariance(expected, actual)) }]

interface IngredientsProps {
  lines: readonly Line[]
  quantity: number | null
  total: number
  onChange: (line: Line) => void
}

function Ingredients({ lines, quantity, total, onChange }: IngredientsProps) {
  return (
    <Table>
      <TableHeader>
        <TableRow>
          <TableHead>Ingredient</TableHead>
          <TableHead numeric>Expected</TableHead>
          <TableHead numeric>Actual</TableHead>
          <TableHead numeric className="max-sm:hidden">
            Unit Cost
          </TableHead>
          <TableHead numeric>Line Cost</TableHead>
        </TableRow>
      </TableHeader>
      <TableBody>
        {lines.map((line) => (
          <TableRow key={line.id}>
            <TableCell>{line.name}</TableCell>
            <TableCell numeric>{`${figure(forBatch(line.expected, quantity))} ${line.unit}`}</TableCell>
            <TableCell numeric>
              <NumberField
                aria-label={`Actual quantity of ${line.name}`}
                className="ml-auto w-24"
                min={0}
                decimals={QUANTITY_DECIMALS}
                trimZeros
                disabled={!quantity}
                value={line.actual === null ? null : forBatch(line.actual, quantity)}
                onValueChange={(typed) =>
                  onChange({ ...line, actual: typed === null || !quantity ? null : typed / quantity })
                }
              />
            </TableCell>
            <TableCell numeric className="max-sm:hidden">
              {money(line.unit_cost)}
            </TableCell>
            <TableCell numeric>{money(costOf(line, quantity))}</TableCell>
          </TableRow>
        ))}
      </TableBody>
      <TableFooter>
        <TableRow>
          <TableCell>Total Ingredient Cost</TableCell>
          <TableCell colSpan={2} />
          <TableCell className="max-sm:hidden" />
          <TableCell numeric>{money(total)}</TableCell>
        </TableRow>
      </TableFooter>
    </Table>
  )
}
