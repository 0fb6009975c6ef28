import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { actOnDocument, DOCUMENT_LISTS } from '../salesDocuments'

const schema = z.object({ reason: z.string().check(z.trim(), z.minLength(1, 'Say why it is cancelled')) })

export function CancelSlip({ slip }: { slip: { id: string; slip_number: string | null } }) {
  const form = useRecordForm({
    schema,
    record: {},
    save: ({ values: { reason } }) => actOnDocument({ action: 'cancel_pick', slipId: slip.id, reason }),
    success: 'Slip cancelled',
    failure: 'Failed',
    refresh: DOCUMENT_LISTS,
  })
  return (
    <RecordForm
      form={form}
      title={`Cancel Picking Slip ${slip.slip_number}`}
      subtitle="What it lists stays set aside for the order."
      saveLabel="Cancel Slip"
    >
      <FormField control={form.control} name="reason" label="Reason for cancellation?" required>
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
    </RecordForm>
  )
}
