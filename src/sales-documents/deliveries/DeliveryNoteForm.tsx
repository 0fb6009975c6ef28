import { useState } from 'react'
import type { PartialPlace } from '@/core/place'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { FormDocumentLines } from '../lines/DocumentLineEditor'
import { newDocumentLine } from '../lines/documentLines'
import { DOCUMENT_LISTS } from '../salesDocuments'
import { createDeliveryNote, noteSchema } from './deliveryNotes'

export function DeliveryNoteForm({ place }: { place: PartialPlace }) {
  const [record] = useState(() => ({ lines: [newDocumentLine()] }))
  const form = useRecordForm({
    schema: noteSchema,
    record,
    save: createDeliveryNote(place),
    success: ({ number }) => `Delivery note ${number} created`,
    refresh: DOCUMENT_LISTS,
  })
  const { control } = form
  return (
    <RecordForm form={form} title="New Delivery Note" saveLabel="Create Note" savingLabel="Creating...">
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="customer_name" label="Customer" required>
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="delivery_address" label="Delivery Address">
          {(field) => <Textarea {...field} rows={1} />}
        </FormField>
      </div>
      <FormField control={control} name="notes" label="Notes">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <FormDocumentLines
        control={control}
        name="lines"
        tenantId={place.tenantId ?? ''}
        branchId={place.branchId}
        allowSerials
        showTopAddButtons={false}
      />
    </RecordForm>
  )
}
