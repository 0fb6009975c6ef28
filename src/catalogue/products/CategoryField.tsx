import { useQuery } from '@tanstack/react-query'
import { backendClient } from '@/core/backendClient'
import { FormField } from '@/ui/fields/Form'
import { useSave } from '@/ui/record/useSave'
import { OptionalSelect } from './OptionalSelect'
import type { ProductControl } from './ProductFields'
import { categoryChoices } from './productLookups'

export function CategoryField({ control, tenantId }: { control: ProductControl; tenantId: string }) {
  const { data } = useQuery(categoryChoices(tenantId))
  return (
    <FormField control={control} name="category_id" label="Category" className="sm:col-span-2">
      {(field) => <CategorySelect field={field} rows={data} tenantId={tenantId} />}
    </FormField>
  )
}

type SelectProps = Parameters<typeof OptionalSelect>[0]
type CategorySelectProps = {
  field: Omit<SelectProps, 'rows' | 'placeholder' | 'nothing'>
  rows: SelectProps['rows']
  tenantId: string
}

function CategorySelect({ field, rows, tenantId }: CategorySelectProps) {
  const { mutate: create } = useSave((name: string) => createCategory(tenantId, name, rows?.length ?? 0), {
    success: 'Category created',
    failure: 'Failed',
    refresh: ['product_categories'],
    onSaved: ({ id }) => field.onValueChange(id),
  })
  return (
    <OptionalSelect
      {...field}
      rows={rows}
      placeholder="Select category"
      nothing="No categories yet"
      onCreate={create}
      newLabel="New category…"
    />
  )
}

async function createCategory(tenantId: string, name: string, displayOrder: number) {
  const { data } = await backendClient
    .from('product_categories')
    .insert({ name, customer_id: tenantId, is_active: true, display_order: displayOrder })
    .select('id')
    .single()
    .throwOnError()
  return data
}
