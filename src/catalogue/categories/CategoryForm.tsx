import { saveRow } from '@/core/writes'
import { ColourInput } from '@/ui/fields/ColourInput'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { categorySchema, type ProductCategory, USUAL_COLOUR } from './categories'

interface CategoryFormProps {
  tenantId: string
  category: ProductCategory | null
  refresh: readonly string[]
}

export function CategoryForm({ tenantId, category, refresh }: CategoryFormProps) {
  const form = useRecordForm({
    schema: categorySchema,
    record: category ? { ...category, color: category.color || USUAL_COLOUR } : { color: USUAL_COLOUR },
    save: saveRow('product_categories', { customer_id: tenantId }),
    success: { title: 'Success', description: `Category ${category ? 'updated' : 'created'} successfully` },
    failure: { title: 'Error', description: 'Failed to save category' },
    refresh,
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={category ? 'Edit Category' : 'Create Category'}
      saveLabel={category ? 'Update Category' : 'Create Category'}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="Category name" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={3} placeholder="Optional description" />}
      </FormField>
      <FormField control={control} name="color" label="Color">
        {(field) => <ColourInput {...field} placeholder={USUAL_COLOUR} />}
      </FormField>
    </RecordForm>
  )
}
