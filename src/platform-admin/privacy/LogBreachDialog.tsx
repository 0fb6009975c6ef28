import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { typedOf } from '@/shared/typedMoment'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { breachSchema, logBreach, SEVERITIES } from './privacy'

interface LogBreachDialogProps {
  tenantId: string
  open: boolean
  onClose: () => void
}

export function LogBreachDialog({ tenantId, ...dialog }: LogBreachDialogProps) {
  return (
    <FormDialog {...dialog}>
      <BreachForm tenantId={tenantId} />
    </FormDialog>
  )
}

const REFRESH = ['breach_notifications', 'dsar_requests']

const newBreach = () => ({
  breach_date: typedOf(new Date().toISOString()),
  severity: 'medium',
  data_subjects_affected: 0,
})

function BreachForm({ tenantId }: { tenantId: string }) {
  const { user } = useAuth()
  const [record] = useState(newBreach)
  const form = useRecordForm({
    schema: breachSchema,
    record,
    save: logBreach(tenantId, user?.id),
    success: 'Breach notification logged',
    failure: 'Failed to log breach',
    refresh: REFRESH,
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Log Data Breach"
      saveLabel="Log Breach"
      savingLabel="Logging..."
      incomplete={!form.watch('description').trim()}
    >
      <FormField control={control} name="breach_date" label="Breach Date & Time" required>
        {(field) => <Input {...field} type="datetime-local" className="w-56" />}
      </FormField>
      <FormField control={control} name="description" label="Description" required>
        {(field) => <Textarea {...field} rows={3} />}
      </FormField>
      <FormField control={control} name="severity" label="Severity">
        {(field) => <Select {...field} options={SEVERITIES} />}
      </FormField>
      <FormField control={control} name="data_subjects_affected" label="Subjects Affected">
        {(field) => <NumberField {...field} min={0} decimals={0} className="w-32" />}
      </FormField>
      <FormField control={control} name="data_types_affected" label="Data Types Affected (comma-separated)">
        {(field) => <Input {...field} placeholder="e.g. names, emails, ID numbers" autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}
