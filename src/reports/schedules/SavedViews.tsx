import { Plus, Star } from 'lucide-react'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { useAuth } from '@/core/session/AuthProvider'
import { deleteRow, saveRow } from '@/core/writes'
import { day } from '@/shared/officeText'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable, type RowOf } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'

const DASHBOARDS = [
  { value: 'bi-performance', label: 'BI Performance' },
  { value: 'franchise-control', label: 'Franchise Control' },
  { value: 'finance-bi', label: 'Finance BI' },
  { value: 'platform-bi', label: 'Platform BI' },
]

const viewsOf = () => backendClient.from('bi_saved_views').select('*')
type View = RowOf<typeof viewsOf>

const COLUMNS: DataColumn<View>[] = [
  {
    key: 'name',
    header: 'Name',
    cell: ({ name, is_default }) => (
      <span className="inline-flex items-center gap-1.5">
        {is_default && <Star role="img" aria-label="Default" className="size-3.5" />}
        {name}
      </span>
    ),
  },
  {
    key: 'dashboard_key',
    header: 'Dashboard',
    width: 180,
    sortable: false,
    cell: ({ dashboard_key }) =>
      DASHBOARDS.find(({ value }) => value === dashboard_key)?.label ?? dashboard_key,
  },
  {
    key: 'created_at',
    header: 'Created',
    width: 130,
    hideOnPhone: true,
    cell: ({ created_at }) => day(created_at),
  },
]

const schema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Enter a name')),
  dashboard_key: z.string(),
})

function ViewForm() {
  const { user } = useAuth()
  const form = useRecordForm({
    schema,
    record: { dashboard_key: 'bi-performance' },
    save: saveRow('bi_saved_views', { user_id: user?.id }),
    success: 'View saved',
    failure: 'Failed to save view',
    refresh: ['bi_saved_views'],
  })
  return (
    <RecordForm form={form} title="Save Current View" saveLabel="Save View">
      <FormField control={form.control} name="name" label="View Name" required>
        {(field) => <Input {...field} placeholder="e.g. Weekly Sales Overview" autoComplete="off" />}
      </FormField>
      <FormField control={form.control} name="dashboard_key" label="Dashboard">
        {(field) => <Select {...field} options={DASHBOARDS} />}
      </FormField>
    </RecordForm>
  )
}

/** Names that somebody has given to what he looks at often. */
export function SavedViews() {
  const [isSaving, setSaving] = useState(false)
  const removing = useSave((id: string) => deleteRow('bi_saved_views', id), {
    success: 'View deleted',
    refresh: ['bi_saved_views'],
  })
  return (
    <>
      <DataTable
        label="Saved Views"
        named
        name="views"
        source={viewsOf}
        columns={COLUMNS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        rowMenu={({ id }) => [{ label: 'Delete', onSelect: () => removing.mutate(id), destructive: true }]}
        actions={
          <Button size="sm" variant="outline" onClick={() => setSaving(true)}>
            <Plus /> Save View
          </Button>
        }
        empty={{ title: 'No saved views yet', className: 'py-6' }}
      />
      <FormDialog open={isSaving} onClose={() => setSaving(false)}>
        <ViewForm />
      </FormDialog>
    </>
  )
}
