/*
 * Asks for a child product, how many of it one parent holds and two switches, then saves them as a
 * link. The parent is no field of the form: it is bound into the save function by linkChild, which
 * also refuses links that cannot stand.
 */
import { ProductSelect } from '@/catalogue/ProductSelect'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { Product } from '../products'
import { bundleSchema, linkChild, NEW_BUNDLE } from './productBundles'

export function BundleForm({ product }: { product: Product }) {
  // The record leaves out the child, so the button counts the form as incomplete until one is
  // chosen. The quantity starts at 1 and may have three decimals: 1.5 passes the schema, 0.5 does
  // not.
  const form = useRecordForm({
    schema: bundleSchema,
    record: NEW_BUNDLE,
    save: linkChild(product),
    success: 'Bundle link added',
    refresh: ['product_bundles'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={`Link Child Product to "${product.name}"`}
      saveLabel="Add Link"
      savingLabel="Linking..."
      incomplete={!form.watch('child_product_id')}
    >
      <FormField control={control} name="child_product_id" label="Child Product" required>
        {(field) => <ProductSelect {...field} />}
      </FormField>
      <FormField
        control={control}
        name="child_quantity"
        label="Quantity of child in 1x parent"
        hint="e.g. Case of Cola = 24 × Cola Single"
        required
      >
        {(field) => <NumberField {...field} min={1} decimals={3} trimZeros className="w-32" />}
      </FormField>
      <FormSwitch control={control} name="auto_deduct_child" label="Auto-deduct child stock on sale" />
      <FormSwitch control={control} name="auto_break_down" label="Allow breakdown" />
    </RecordForm>
  )
}
