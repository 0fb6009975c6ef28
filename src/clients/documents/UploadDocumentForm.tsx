import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { z } from '@/shared/zod'
import { DateField } from '@/ui/DateField'
import { Field } from '@/ui/Field'
import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Select } from '@/ui/Select'
import { NoStorageError, storage, uploadDocument } from './clientDocuments'
import {
  CLIENT_DOCUMENT_MIME_TYPES,
  CLIENT_DOCUMENT_TYPES,
  type ClientDocumentType,
  isSensitive,
  LAWFUL_BASES,
  type LawfulBasis,
} from './documentRules'

const schema = z.object({
  type: z.string(),
  issuedOn: z.string(),
  expiresOn: z.string(),
  lawfulBasis: z.string(),
})

const TYPES = CLIENT_DOCUMENT_TYPES.map(({ value, label, isSensitive }) => ({
  value,
  label: isSensitive ? `${label} (sensitive)` : label,
}))

export function UploadDocumentForm({ clientId }: { clientId: string }) {
  const client = useQueryClient()
  const [file, setFile] = useState<File | null>(null)
  const form = useRecordForm({
    schema,
    record: { type: 'other' },
    async save({ values }) {
      const type = values.type as ClientDocumentType
      const lawfulBasis = values.lawfulBasis as LawfulBasis | ''
      try {
        await uploadDocument(clientId, { ...values, file, type, lawfulBasis })
      } catch (error) {
        if (error instanceof NoStorageError) client.setQueryData(storage.queryKey, false)
        throw error
      }
    },
    success: 'Document uploaded',
    refresh: ['client_documents'],
    hasMore: file !== null,
  })
  const { control, watch, isSaving } = form
  // Closed halfway, the file would be stored and nobody told how it went.
  const mayLeave = async () => !isSaving && (await form.mayLeave())
  return (
    <RecordForm
      form={{ ...form, mayLeave }}
      title="Upload document"
      saveLabel="Upload"
      savingLabel="Uploading..."
      incomplete={!file}
    >
      <FormField control={control} name="type" label="Document type">
        {(field) => <Select {...field} options={TYPES} />}
      </FormField>
      <Field label="File" hint="JPEG, PNG, WebP or PDF · max 10 MB.">
        {(aria) => (
          <Input
            {...aria}
            type="file"
            accept={CLIENT_DOCUMENT_MIME_TYPES.join(',')}
            disabled={isSaving}
            onChange={({ target }) => setFile(target.files?.[0] ?? null)}
          />
        )}
      </Field>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="issuedOn" label="Issued on">
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="expiresOn" label="Expires on">
          {(field) => <DateField {...field} />}
        </FormField>
      </div>
      {isSensitive(watch('type')) && (
        <FormField
          control={control}
          name="lawfulBasis"
          label="Lawful basis (required)"
          hint="Personal identity documents must have a POPIA lawful basis to store."
        >
          {(field) => <Select {...field} options={LAWFUL_BASES} placeholder="Select basis…" />}
        </FormField>
      )}
    </RecordForm>
  )
}
