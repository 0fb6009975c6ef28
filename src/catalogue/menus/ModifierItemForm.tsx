import { useState } from 'react'
import { type Guard, guarded } from '@/catalogue/governance/useHqEditGuard'
import { ProductSelect } from '@/catalogue/ProductSelect'
import { saveRow } from '@/core/writes'
import { cn } from '@/ui/cn'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { itemSchema, type ModifierItem, NEW_ITEM } from './modifierGroups'

interface ModifierItemFormProps {
  groupId: string
  /** Null for a new one. */
  item: ModifierItem | null
  /** Of a new one, behind all others. */
  place: number
  guard: Guard
}

export function ModifierItemForm({ groupId, item, place, guard }: ModifierItemFormProps) {
  const form = useRecordForm({
    schema: itemSchema,
    record: item ?? NEW_ITEM,
    save: saveRow('modifier_items', { group_id: groupId, display_order: place }),
    success: item ? 'Modifier item updated' : 'Modifier item added',
    refresh: ['modifier_items'],
  })
  const { control } = form
  const [stockUnit, setStockUnit] = useState(item?.stock_item?.sold_unit)
  return (
    <RecordForm
      form={guarded(form, guard, item ? 'Update modifier item' : 'Add modifier item')}
      title={item ? 'Edit Modifier Item' : 'Add Modifier Item'}
      subtitle="Configure the item, optional quantity prompt, and stock linkage."
      saveLabel={item ? 'Save Changes' : 'Add'}
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Sugar, Almond Milk" />}
      </FormField>
      <FormField control={control} name="price_adjustment" label="Price Adjustment (R)">
        {(field) => <NumberField {...field} prefix="R" />}
      </FormField>
      <FormSwitch
        control={control}
        name="ask_quantity"
        label="Ask quantity at POS"
        hint='Prompt the cashier for a number (e.g. "How many sugars?")'
      />
      {form.watch('ask_quantity') && (
        <div className="grid grid-cols-3 gap-4">
          <FormField control={control} name="quantity_prompt" label="Quantity prompt" className="col-span-3">
            {(field) => <Input {...field} autoComplete="off" placeholder="How many sugars?" />}
          </FormField>
          <FormField control={control} name="quantity_min" label="Min">
            {(field) => <NumberField {...field} min={0} decimals={0} />}
          </FormField>
          <FormField control={control} name="quantity_max" label="Max">
            {(field) => <NumberField {...field} min={0} decimals={0} />}
          </FormField>
          <FormField control={control} name="default_quantity" label="Default">
            {(field) => <NumberField {...field} min={0} decimals={0} />}
          </FormField>
        </div>
      )}
      <h3 className="border-t pt-4 font-semibold">Stock link (optional)</h3>
      <FormField
        control={control}
        name="stock_item_id"
        label="Stock product"
        hint="Link to a stock product so each sale deducts inventory automatically."
      >
        {(field) => (
          <ProductSelect
            {...field}
            placeholder="— No stock link —"
            onProduct={({ sold_unit }) => setStockUnit(sold_unit)}
          />
        )}
      </FormField>
      {form.watch('stock_item_id') && (
        <FormField
          control={control}
          name="stock_qty_per_unit"
          label="Stock used per unit"
          hint='For "Sugar" linked to a 1 kg sugar bag at 0.005 = 5g per spoon.'
        >
          {(field) => (
            <NumberField
              {...field}
              min={0}
              decimals={3}
              trimZeros
              suffix={stockUnit}
              className={cn(stockUnit && 'pr-14')}
            />
          )}
        </FormField>
      )}
    </RecordForm>
  )
}
