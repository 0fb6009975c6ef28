import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { COMMISSION_TYPES, type SalesRep, salesRepSchema, saveSalesRep } from './salesReps'

const NEW_REP = { commission_rate: 0, commission_type: 'percentage', is_active: true }

export function SalesRepForm({ tenantId, rep }: { tenantId: string; rep: SalesRep | null }) {
  const form = useRecordForm({
    schema: salesRepSchema,
    record: rep ?? NEW_REP,
    save: saveSalesRep(tenantId),
    success: rep ? 'Rep updated' : 'Rep added',
  })
  const { control } = form
  const isMissing = !form.watch('name').trim() || !form.watch('code').trim()
  return (
    <RecordForm
      form={form}
      title={rep ? 'Edit Sales Rep' : 'Add Sales Rep'}
      saveLabel={rep ? 'Update' : 'Add Rep'}
      savingLabel="Saving..."
      incomplete={isMissing}
    >
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} placeholder="e.g. Thandi Mokoena" />}
      </FormField>
      <FormField control={control} name="code" label="Rep Code" required>
        {(field) => <Input {...field} placeholder="REP-001" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="commission_rate" label="Commission Rate">
          {(field) => <NumberField {...field} min={0} trimZeros />}
        </FormField>
        <FormField control={control} name="commission_type" label="Type">
          {(field) => <Select {...field} options={COMMISSION_TYPES} />}
        </FormField>
      </div>
      <FormSwitch control={control} name="is_active" label="Active" />
    </RecordForm>
  )
}
