import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { ONLY_ON_RECORD } from '@/catalogue/governance/onlyOnRecord'
import { type Guard, guarded, useHqEditGuard } from '@/catalogue/governance/useHqEditGuard'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { deleteRow, saveRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { ACTIVE_COLUMN } from '@/ui/dataTable/activeColumn'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { PageHeader } from '@/ui/page/PageHeader'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { type MealType, mealTypeSchema, mealTypesQuery, NEW_MEAL_TYPE } from './mealTypes'

const yesOrNo = (value: boolean) => (value ? 'Yes' : 'No')

const COLUMNS: DataColumn<MealType>[] = [
  { key: 'name', header: 'Name' },
  {
    key: 'is_main_meal',
    header: 'Main Meal',
    width: 130,
    value: ({ is_main_meal }) => yesOrNo(is_main_meal),
  },
  {
    key: 'reverse_ratio',
    header: 'Reverse Ratio',
    hideOnPhone: 'entirely',
    width: 130,
    value: ({ reverse_ratio }) => yesOrNo(reverse_ratio),
  },
  ACTIVE_COLUMN,
]

const REFRESHED = ['meal_types']

export default function MealTypesPage() {
  const { tenantId } = usePortalContext().context
  return tenantId ? <MealTypesOf tenantId={tenantId} /> : null
}

function MealTypesOf({ tenantId }: { tenantId: string }) {
  const { canEdit, guard, banner } = useHqEditGuard('Meal Types')
  const { data, error, refetch } = useQuery(mealTypesQuery(tenantId))
  const [isAdding, setAdding] = useState(false)
  const deletion = useSave(({ id }: MealType) => deleteRow('meal_types', id), {
    success: 'Meal type deleted',
    refresh: REFRESHED,
  })
  const add = () => guard('Add meal type', () => setAdding(true))
  return (
    <>
      <PageHeader
        title="Meal Types"
        subtitle={ONLY_ON_RECORD}
        actions={
          <Button disabled={!canEdit} onClick={add}>
            <Plus /> Add Meal Type
          </Button>
        }
      />
      {banner}
      <DataTable
        label="Meal types"
        columns={COLUMNS}
        rows={data}
        error={error}
        onRetry={refetch}
        rowMenu={
          canEdit
            ? (type) => [
                {
                  label: 'Delete',
                  onSelect: () => guard('Delete meal type', () => deletion.mutate(type)),
                  destructive: true,
                },
              ]
            : undefined
        }
        empty={{
          title: 'No meal types configured.',
          description: 'Add types like Breakfast, Lunch, Dinner for reporting.',
          action: canEdit ? { label: 'Add Meal Type', onClick: add } : undefined,
        }}
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        <MealTypeForm tenantId={tenantId} guard={guard} />
      </FormDialog>
    </>
  )
}

function MealTypeForm({ tenantId, guard }: { tenantId: string; guard: Guard }) {
  const form = useRecordForm({
    schema: mealTypeSchema,
    record: NEW_MEAL_TYPE,
    save: saveRow('meal_types', { tenant_id: tenantId }),
    success: 'Meal type created',
    refresh: REFRESHED,
  })
  const { control } = form
  return (
    <RecordForm
      form={guarded(form, guard, 'Create meal type')}
      title="Add Meal Type"
      saveLabel="Create"
      savingLabel="Creating..."
      incomplete={!form.watch('name').trim()}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="e.g. Lunch, Dinner" />}
      </FormField>
      <FormSwitch control={control} name="is_main_meal" label="Is Main Meal" />
      <FormSwitch control={control} name="reverse_ratio" label="Reverse Ratio (for upselling reports)" />
    </RecordForm>
  )
}
