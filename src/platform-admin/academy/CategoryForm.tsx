import type { Category } from '@/backoffice/academy/academy'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { categorySchema, NEW_CATEGORY, REFRESH, saveCategory } from './academyAdmin'
import { PortalLevels } from './fields'

export function CategoryForm({ category }: { category?: Category }) {
  const form = useRecordForm({
    schema: categorySchema,
    record: category ?? NEW_CATEGORY,
    save: saveCategory,
    success: category ? 'Category updated' : 'Category created',
    refresh: REFRESH,
  })
  const { control } = form
  return (
    <RecordForm form={form} title={category ? 'Edit Category' : 'New Category'}>
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="icon" label="Icon">
          {(field) => <Input {...field} autoComplete="off" placeholder="BookOpen" />}
        </FormField>
        <FormField control={control} name="sort_order" label="Sort Order">
          {(field) => <NumberField {...field} min={0} decimals={0} />}
        </FormField>
      </div>
      <FormField control={control} name="portal_levels" label="Portal Levels">
        {(field) => <PortalLevels {...field} />}
      </FormField>
    </RecordForm>
  )
}
