/*
 * Shows the form in which one unit of a product is added or edited. `useRecordForm` checks the
 * input against `productUnitSchema` and saves through `saveWithCode`, which refuses a barcode that
 * something else within the product already has. A save refreshes the units and the products.
 */
import { multiplyMoney } from '@/shared/money'
import { money } from '@/shared/officeText'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { Product } from '../products'
import { saveWithCode } from '../saveWithCode'
import { useTillPrice } from '../useTillPrice'
import { NEW_UNIT, type ProductUnit, productUnitSchema } from './productUnits'

/**
 * With `unit` null the form starts from `NEW_UNIT` and adds a row; otherwise it edits the given
 * one. The title, button and success message follow the same choice.
 */
export function UnitForm({ product, unit }: { product: Product; unit: ProductUnit | null }) {
  const price = useTillPrice(product)
  // Units added here share sort_order 0, so `unitsQuery` lists them by when they were created.
  const form = useRecordForm({
    schema: productUnitSchema,
    record: unit ?? NEW_UNIT,
    save: saveWithCode('product_units', {
      product_id: product.id,
      tenant_id: product.customer_id,
      sort_order: 0,
    }),
    success: unit ? 'Unit updated' : 'Unit added',
    refresh: ['product_units', 'products'],
  })
  const { control } = form
  // Watched, so the hint follows the typing: at a till price of 12.50 and a quantity of 6 it says
  // 75.00. An empty quantity counts as 1. The result is only shown; an empty override is not
  // filled with it.
  const asked = multiplyMoney(price, form.watch('quantity_per_unit') ?? 1)
  return (
    <RecordForm
      form={form}
      title={unit ? 'Edit Unit' : 'Add Unit'}
      saveLabel={unit ? 'Update' : 'Add Unit'}
      savingLabel="Saving..."
    >
      <FormField control={control} name="unit_name" label="Unit Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Each, 6-Pack, Case of 24" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="quantity_per_unit" label="Qty per Unit (base units)" required>
          {(field) => <NumberField {...field} min={1} decimals={3} trimZeros />}
        </FormField>
        <FormField
          control={control}
          name="sell_price"
          label="Sell Price (override)"
          hint={`Left empty, tills ask ${money(asked)}`}
        >
          {(field) => <NumberField {...field} prefix="R" min={0} placeholder="Optional" />}
        </FormField>
      </div>
      <FormField control={control} name="barcode" label="Barcode">
        {(field) => (
          <Input
            {...field}
            autoComplete="off"
            placeholder="Unit-specific barcode"
            // A scanner ends its code with Enter, which would save the unit before its price is typed.
            onEnter={() => {}}
          />
        )}
      </FormField>
      <div className="flex flex-wrap gap-x-8 gap-y-3">
        <FormSwitch control={control} name="is_base_unit" label="Base Unit" />
        <FormSwitch control={control} name="is_sell_unit" label="Sell" />
        <FormSwitch control={control} name="is_purchase_unit" label="Purchase" />
      </div>
    </RecordForm>
  )
}
