import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Textarea } from '@/ui/fields/Textarea'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type RowDocument, voidDocument } from './documentActions'

const schema = z.object({
  reason: z.string().check(z.trim(), z.minLength(1, 'Reason is required to void a document')),
})

interface VoidDocumentDialogProps {
  open: boolean
  onClose: () => void
  /** "Tax Invoice INV-000001". */
  name: string
  document: RowDocument
  refresh: readonly string[]
}

export function VoidDocumentDialog({ open, onClose, refresh, ...props }: VoidDocumentDialogProps) {
  return (
    <FormDialog open={open} onClose={onClose} refresh={refresh}>
      <VoidForm {...props} />
    </FormDialog>
  )
}

function VoidForm({ name, document }: Pick<VoidDocumentDialogProps, 'name' | 'document'>) {
  const form = useRecordForm({
    schema,
    record: {},
    save: ({ values }) => voidDocument(document, values.reason),
    success: `${name} voided`,
    failure: 'Failed to void',
  })
  return (
    <RecordForm
      form={form}
      title={`Void ${name}`}
      subtitle="Its goods, its money and what stands in the books are taken back. This can't be undone."
      saveLabel="Void document"
      savingLabel="Voiding..."
    >
      <FormField control={form.control} name="reason" label="Reason (required — recorded in the audit log)">
        {(field) => (
          <Textarea {...field} rows={3} placeholder="e.g. Duplicate capture, customer cancelled…" />
        )}
      </FormField>
    </RecordForm>
  )
}
