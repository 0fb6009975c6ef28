/*
 * Shows one batch of price and sale changes, new or stored, and saves it through `saveBatch`. Its
 * lines come in two ways: a product picked in a line, or many at once from the `ChooseProducts`
 * dialog. Both take their price fields from `pricedLine`, and both start from `NO_CHANGE`. Saving
 * leaves the products' prices to the separate Execute step.
 */
import { ProductSelect } from '@/catalogue/ProductSelect'
import { useAuth } from '@/core/session/AuthProvider'
import { newId } from '@/shared/ids'
import { money } from '@/shared/officeText'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { FormLines, type LineColumn } from '@/ui/record/FormLines'
import type { FormValues } from '@/ui/record/formValues'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type BatchWithLines, batchSchema, saveBatch } from './batchUpdates'
import { ChooseProducts } from './ChooseProducts'
import { pricedLine } from './productSets'

type Item = FormValues<typeof batchSchema>['items'][number]

/**
 * Text instead of booleans, because there are three answers: the empty one leaves the sale state
 * alone and must match `is_active` in `NO_CHANGE`.
 */
const SALE_CHANGES = [
  { value: '', label: 'As it is' },
  { value: 'true', label: 'Switch on' },
  { value: 'false', label: 'Switch off' },
]

const COLUMNS: LineColumn<Item>[] = [
  {
    name: 'product_id',
    label: 'Product',
    // Picking a product fills the other fields of its line too, so that the present price shown
    // beside it belongs to the new choice.
    field: (field, _item, change) => (
      <ProductSelect {...field} placeholder="Product" onProduct={(product) => change(pricedLine(product))} />
    ),
  },
  { label: 'Price now', width: 90, numeric: true, text: ({ asked }) => asked !== null && money(asked) },
  {
    name: 'new_price',
    label: 'New price',
    width: 110,
    numeric: true,
    // Zero is a price that can be entered. A line without a new price holds null.
    field: (field) => <NumberField {...field} min={0} placeholder="Price" />,
  },
  {
    name: 'is_active',
    label: 'On sale',
    width: 130,
    field: (field) => <Select {...field} options={SALE_CHANGES} />,
  },
]

/**
 * Spread first wherever a line is made, so that the fields named after it win.
 */
const NO_CHANGE = { new_price: null, is_active: '' }

interface BatchFormProps {
  tenantId: string
  /**
   * Null for a batch that is yet to be created.
   */
  batch: BatchWithLines | null
  /**
   * Not enough by itself: a stored batch can be changed just while its status is draft, whereas a
   * new one needs nothing more than this.
   */
  mayChange: boolean
}

export function BatchForm({ tenantId, batch, mayChange }: BatchFormProps) {
  const { user } = useAuth()
  const form = useRecordForm({
    schema: batchSchema,
    record: batch ?? {},
    save: saveBatch(tenantId, user?.id, batch),
    success: batch ? 'Saved' : 'Batch update created',
  })
  const { control } = form
  // Watched, so that the dialog's `has` and `onChosen` work with the lines as they are now.
  // `onChosen` replaces the whole array: with 2 lines here and 3 products chosen, it must write
  // all 5, or the first 2 would be lost. Each added line gets an id of its own, apart from its
  // `product_id`.
  const items = form.watch('items')
  return (
    <RecordForm
      form={form}
      title={batch?.name ?? 'Create Batch Update'}
      state={batch && <State>{batch.status}</State>}
      readOnly={!mayChange || (batch !== null && batch.status !== 'draft')}
      saveLabel={batch ? 'Save' : 'Create Batch'}
      savingLabel={batch ? undefined : 'Creating...'}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => (
          <Input {...field} autoComplete="off" placeholder="Batch name (e.g., Summer Price Increase)" />
        )}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={2} placeholder="Description (optional)" />}
      </FormField>
      <FormField
        control={control}
        name="activation_date"
        label="Activation date"
        hint="For your planning: the changes hold once you press Execute."
        required
      >
        {(field) => <DateField {...field} className="w-44" />}
      </FormField>
      <div>
        <div className="flex items-center justify-between">
          <h3>
            <span className="font-semibold">Changes</span>{' '}
            <span className="text-muted-foreground text-xs">prices incl VAT</span>
          </h3>
          <ChooseProducts
            tenantId={tenantId}
            has={(productId) => items.some(({ product_id }) => product_id === productId)}
            onChosen={(products) =>
              form.setValue(
                'items',
                [
                  ...items,
                  ...products.map((product) => ({
                    ...NO_CHANGE,
                    ...pricedLine(product),
                    id: newId(),
                    product_id: product.id,
                  })),
                ],
                { shouldDirty: true },
              )
            }
          />
        </div>
        <FormLines
          control={control}
          name="items"
          empty={{ ...NO_CHANGE, product_id: '', vat_type: '', asked: null }}
          columns={COLUMNS}
        />
      </div>
    </RecordForm>
  )
}
