/*
 * Creates a product from a name, an optional SKU and an optional cost, and hands it on as a
 * choice. The save step writes the row and then reads it back by the same id, so the caller gets
 * the product in the same shape as one picked from the catalogue.
 */
import { type ProductChoice, readProductChoice } from '@/catalogue/productChoices'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { saveRow } from '@/core/writes'
import { timeDocumentNumber } from '@/shared/ids'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'

/**
 * The name is trimmed before its length is checked, so spaces alone are refused. A null cost means
 * that none was given.
 */
const schema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  sku: z.string(),
  cost_excl: z.nullable(z.number()),
})

interface QuickProductProps {
  /** What was searched for. */
  name: string
  /**
   * Gets the product as it was read back after the save.
   */
  onCreated: (product: ProductChoice) => void
}

/** Goods that nobody knew are carried in with the rest. They cost what they cost until somebody prices them. */
export function QuickProduct({ name, onCreated }: QuickProductProps) {
  const { tenantId } = usePortalContext().context
  const form = useRecordForm({
    schema,
    record: { name },
    async save({ id, values, ...change }) {
      const { name, sku, cost_excl } = values
      // A blank SKU is replaced by a generated one. A cost of 85 also becomes the base price of
      // 85, while a missing cost stays null and gives a base price of 0.
      const columns = {
        name,
        sku: sku.trim() || timeDocumentNumber('QA'),
        cost_excl,
        base_price: cost_excl ?? 0,
      }
      // The write has to be finished before the read below it, which looks for the row by this id.
      await saveRow('products', { customer_id: tenantId })({ ...change, id, changes: columns })
      return (await readProductChoice(id))!
    },
    success: ({ name }) => `${name} added`,
    refresh: ['products'],
    onSaved: onCreated,
  })
  const { control } = form
  return (
    <RecordForm form={form} title="Quick Add Product" saveLabel="Add">
      <FormField control={control} name="name" label="Product name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="sku" label="SKU (optional)">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="cost_excl" label="Cost price (optional)">
        {(field) => <NumberField {...field} min={0} className="w-32" />}
      </FormField>
    </RecordForm>
  )
}
