import { useState } from 'react'
import { useAuth } from '@/core/session/AuthProvider'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { TicketAttachmentUploader } from './TicketAttachments'
import { CATEGORIES, newTicketNumber, PRIORITIES } from './tickets'

const schema = z.object({
  subject: z.string(),
  description: z.string(),
  priority: z.string(),
  category: z.string(),
  attachments: z.array(z.string()),
})

/** For what reaches support by telephone, or what it finds itself. */
export function NewTicketForm() {
  const { user } = useAuth()
  const [isUploading, setUploading] = useState(false)
  const form = useRecordForm({
    schema,
    record: { priority: 'medium', category: 'technical' },
    save: (change) =>
      saveRow('support_tickets', { ticket_number: newTicketNumber(), created_by: user?.id })(change),
    success: { title: 'Success', description: 'Ticket created successfully' },
    failure: { title: 'Error', description: 'Failed to create ticket' },
  })
  const { control } = form
  return (
    <RecordForm form={form} title="Create Support Ticket" saveLabel="Create Ticket" incomplete={isUploading}>
      <FormField control={control} name="subject" label="Subject">
        {(field) => <Input {...field} placeholder="Brief description of the issue" />}
      </FormField>
      <FormField control={control} name="description" label="Description">
        {(field) => <Textarea {...field} rows={4} placeholder="Detailed description of the issue" />}
      </FormField>
      <div className="grid grid-cols-2 gap-4">
        <FormField control={control} name="priority" label="Priority">
          {(field) => <Select {...field} options={PRIORITIES} />}
        </FormField>
        <FormField control={control} name="category" label="Category">
          {(field) => <Select {...field} options={CATEGORIES} />}
        </FormField>
      </div>
      <FormField
        control={control}
        name="attachments"
        label="Attachments"
        hint="Upload screenshots, documents, or paste images (max 10MB each)"
      >
        {({ value, onValueChange }) => (
          <TicketAttachmentUploader
            folder="tickets"
            attachments={value}
            onAttachmentsChange={onValueChange}
            onUploading={setUploading}
          />
        )}
      </FormField>
    </RecordForm>
  )
}
