import { useMemo } from 'react'

import { money } from '@/shared/officeText'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { Product } from '../products'
import { saveWithCode } from '../saveWithCode'
import { NEW_VARIANT, type ProductVariant, productVariantSchema, variantPrice } from './productVariants'

interface VariantFormProps {
  product: Product
  variant: ProductVariant | null
  /** What tills ask for the product itself. */
  price: number
  refresh: readonly string[]
}

export function VariantForm({ product, variant, price, refresh }: VariantFormProps) {
  const form = useRecordForm({
    schema: useMemo(() => productVariantSchema(price), [price]),
    record: variant ?? NEW_VARIANT,
    save: saveWithCode('product_variants', { product_id: product.id }),
    success: variant ? 'Variant updated successfully' : 'Variant created successfully',
    failure: variant ? 'Failed to update variant' : 'Failed to create variant',
    refresh,
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={variant ? 'Edit Variant' : 'Add New Variant'}
      subtitle="Create different variants of this product (sizes, colors, etc.)"
      saveLabel={variant ? 'Update Variant' : 'Create Variant'}
    >
      <FormField control={control} name="variant_name" label="Variant Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g., Large Red" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="sku" label="SKU" required>
          {(field) => <Input {...field} autoComplete="off" placeholder="PROD-001-LG-RED" />}
        </FormField>
        <FormField control={control} name="barcode" label="Barcode" hint="Tills sell it by a scan">
          {(field) => (
            <Input
              {...field}
              autoComplete="off"
              placeholder="123456789012"
              // A scanner ends its code with Enter, which would save what is half typed.
              onEnter={() => {}}
            />
          )}
        </FormField>
        <FormField control={control} name="size" label="Size">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g., Large, XL, 42" />}
        </FormField>
        <FormField control={control} name="color" label="Color">
          {(field) => <Input {...field} autoComplete="off" placeholder="e.g., Red, Blue" />}
        </FormField>
        <FormField
          control={control}
          name="price_adjustment"
          label="Price Adjustment"
          hint={`Final Price: ${money(variantPrice(price, form.watch('price_adjustment')))}`}
        >
          {(field) => <NumberField {...field} prefix="R" placeholder="0.00" />}
        </FormField>
        <FormField
          control={control}
          name="stock_quantity"
          label="Stock Quantity"
          hint="Kept by hand: sales lower the product's stock"
        >
          {(field) => <NumberField {...field} min={0} decimals={0} placeholder="0" />}
        </FormField>
      </div>
      <FormSwitch
        control={control}
        name="is_active"
        label="Active Variant"
        hint="Available for sale in POS"
      />
    </RecordForm>
  )
}
