/*
 * A form that records who received a delivery note's goods, with an optional signature or
 * reference. Saving sends the values with the note's id to confirmDelivery, and the lists in
 * DOCUMENT_LISTS are named for refresh, as the note's state shows there.
 */
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { DOCUMENT_LISTS } from '../salesDocuments'
import { confirmDelivery, deliverySchema } from './deliveryNotes'

interface ConfirmDeliveryProps {
  note: { id: string; note_number: string | null }
}

export function ConfirmDelivery({ note }: ConfirmDeliveryProps) {
  // The record starts empty, so nothing already stored on the note is filled in. The success
  // message takes the name from the submitted values, not from the reply.
  const form = useRecordForm({
    schema: deliverySchema,
    record: {},
    save: ({ values }) => confirmDelivery(note.id, values),
    success: (_, { values }) => `Delivered to ${values.recipient_name}`,
    refresh: DOCUMENT_LISTS,
  })
  const { control } = form
  // The form counts as incomplete until the name holds more than blanks. Watching the field
  // renders this anew with each change, which keeps that check current.
  return (
    <RecordForm
      form={form}
      title={`Confirm delivery — ${note.note_number}`}
      saveLabel="Confirm delivery"
      incomplete={!form.watch('recipient_name')?.trim()}
    >
      <FormField control={control} name="recipient_name" label="Recipient name" required>
        {(field) => <Input {...field} autoComplete="off" placeholder="Who signed for it?" />}
      </FormField>
      <FormField control={control} name="signature_data" label="Signature / reference (optional)">
        {(field) => (
          <Textarea {...field} rows={2} placeholder="ID number, POD reference, or paste signature data" />
        )}
      </FormField>
      <p className="text-muted-foreground">
        Every serial-numbered unit on this note will have a delivered event stamped on its timeline.
      </p>
    </RecordForm>
  )
}
