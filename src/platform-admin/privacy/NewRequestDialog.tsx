import { saveRow } from '@/core/writes'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { REQUEST_TYPES, requestSchema } from './privacy'

interface NewRequestDialogProps {
  tenantId: string
  open: boolean
  onClose: () => void
}

export function NewRequestDialog({ tenantId, ...dialog }: NewRequestDialogProps) {
  return (
    <FormDialog {...dialog}>
      <RequestForm tenantId={tenantId} />
    </FormDialog>
  )
}

const NEW_REQUEST = { request_type: 'access' }
const REFRESH = ['dsar_requests']

function RequestForm({ tenantId }: { tenantId: string }) {
  const form = useRecordForm({
    schema: requestSchema,
    record: NEW_REQUEST,
    save: saveRow('dsar_requests', { tenant_id: tenantId }),
    success: 'DSAR request created',
    failure: 'Failed to submit DSAR',
    refresh: REFRESH,
  })
  const { control } = form
  const { requester_name, requester_email } = form.watch()
  return (
    <RecordForm
      form={form}
      title="New Data Subject Access Request"
      saveLabel="Submit DSAR"
      savingLabel="Submitting..."
      incomplete={!requester_name.trim() || !requester_email.trim()}
    >
      <FormField control={control} name="requester_name" label="Requester Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="requester_email" label="Requester Email" required>
        {(field) => <Input {...field} type="email" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="request_type" label="Request Type">
        {(field) => <Select {...field} options={REQUEST_TYPES} />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={3} />}
      </FormField>
    </RecordForm>
  )
}
