/*
 * Shows the form that records one stock adjustment for a branch. The chosen type and quantity
 * yield a signed change, which decides whether serial numbers are asked for, how many, and from
 * which units. `recordStockAdjustment` applies the same `signedChange` on saving, so what the form
 * asks for matches what is written. The last saved type outlives the form and fills in the next
 * one.
 */
import { useState } from 'react'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { useAuth } from '@/core/session/AuthProvider'
import { UnitPicks } from '@/inventory/lines/UnitPicks'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ADJUSTMENT_TYPES, adjustmentSchema, recordStockAdjustment, signedChange } from './adjustments'

/** Whoever throws away several things in a row chooses the type once. */
let lastType = 'waste'

export function AdjustmentForm({ branchId }: { branchId: string }) {
  const { user } = useAuth()
  // The tracking mode belongs to the product and not to the adjustment, so it is kept beside the
  // form's values.
  const [hasSerials, setHasSerials] = useState(false)
  const form = useRecordForm({
    schema: adjustmentSchema,
    record: { adjustment_type: lastType },
    save: recordStockAdjustment(branchId, user?.id),
    success: { title: 'Success', description: 'Stock adjustment recorded' },
    failure: 'Error',
    refresh: ['stock_adjustments', 'branch_stock', 'stock_list'],
    // Only a saved adjustment sets the type for the next form; one that is abandoned leaves it
    // alone. Being a module variable, it lasts until the page is reloaded.
    onSaved: (_, { values }) => {
      lastType = values.adjustment_type
    },
  })
  const [productId, type, quantity, units] = form.watch([
    'product_id',
    'adjustment_type',
    'quantity_change',
    'units',
  ])
  // An empty quantity counts as 0, which hides the serial numbers. Waste of 3 gives -3: three
  // units to pick from those in stock. A correction of 3 gives +3: three to pick from those
  // written off. A correction of -3 takes from stock again.
  const change = signedChange(type, quantity ?? 0)
  return (
    <RecordForm
      form={form}
      title="Record Adjustment"
      saveLabel="Record Adjustment"
      savingLabel="Recording..."
      incomplete={!productId || quantity === null}
    >
      <FormField control={form.control} name="product_id" label="Product">
        {(field) => (
          <ProductSelect
            {...field}
            onProduct={(product) => {
              // Units picked so far belong to the product chosen before, so they are dropped along
              // with the change of product.
              setHasSerials(product.tracking_mode === 'serial')
              form.setValue('units', [])
            }}
          />
        )}
      </FormField>
      <FormField control={form.control} name="adjustment_type" label="Adjustment Type">
        {(field) => <Select {...field} options={ADJUSTMENT_TYPES} />}
      </FormField>
      <FormField
        control={form.control}
        name="quantity_change"
        label="Quantity Change"
        hint={type === 'correction' ? undefined : 'So much is taken out of stock'}
      >
        {(field) => (
          <NumberField
            {...field}
            decimals={3}
            trimZeros
            placeholder={type === 'correction' ? 'Use negative for removal' : undefined}
          />
        )}
      </FormField>
      {hasSerials && change !== 0 && (
        <UnitPicks
          units={units}
          from={{ branchId, productId, status: change > 0 ? 'written_off' : 'in_stock' }}
          wanted={Math.abs(change)}
          onAdd={(unit) => form.setValue('units', [...units, unit])}
          onRemove={({ id }) =>
            form.setValue(
              'units',
              units.filter((unit) => unit.id !== id),
            )
          }
        />
      )}
      <FormField control={form.control} name="reason_code" label="Reason Code (Optional)">
        {(field) => <Input {...field} placeholder="e.g., EXPIRED, DAMAGED" />}
      </FormField>
      <FormField control={form.control} name="notes" label="Notes (Optional)">
        {(field) => <Textarea {...field} rows={3} placeholder="Additional details..." />}
      </FormField>
    </RecordForm>
  )
}
