import { z } from '@/shared/zod'
import { FormField } from '@/ui/Form'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Textarea } from '@/ui/Textarea'
import { actOnDocument, DOCUMENT_LISTS } from '../salesDocuments'

const schema = z.object({
  reason: z.string().check(z.trim(), z.minLength(1, 'Reason is required to void a document')),
})

export function VoidOrder({ order }: { order: { id: string; order_number: string | null } }) {
  const form = useRecordForm({
    schema,
    record: {},
    save: ({ values: { reason } }) =>
      actOnDocument({ action: 'void', document: 'sales_order', id: order.id, reason }),
    success: `Sales Order ${order.order_number} voided`,
    refresh: DOCUMENT_LISTS,
  })
  return (
    <RecordForm
      form={form}
      title={`Void Sales Order ${order.order_number}`}
      subtitle="What was set aside for it is for sale again. This can't be undone."
      saveLabel="Void document"
    >
      <FormField control={form.control} name="reason" label="Reason (required — recorded in the audit log)">
        {(field) => (
          <Textarea {...field} rows={3} placeholder="e.g. Duplicate capture, customer cancelled…" />
        )}
      </FormField>
    </RecordForm>
  )
}
