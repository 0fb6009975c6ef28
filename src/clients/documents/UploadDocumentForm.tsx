/*
 * Collects a file and the facts about it, and hands them to uploadDocument as one document. The
 * file lives in state beside the record form, as the schema covers text fields only, and save
 * joins the two. When the backend turns out to have no storage, save notes that in the query cache
 * for the panel around it. While an upload runs, the form can't be left.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Paperclip } from 'lucide-react'
import { useRef, useState } from 'react'
import { z } from '@/shared/zod'
import { Button } from '@/ui/Button'
import { DateField } from '@/ui/fields/DateField'
import { Field } from '@/ui/fields/Field'
import { FormField } from '@/ui/fields/Form'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { NoStorageError, storage, uploadDocument } from './clientDocuments'
import {
  CLIENT_DOCUMENT_MIME_TYPES,
  CLIENT_DOCUMENT_TYPES,
  type ClientDocumentType,
  isSensitive,
  LAWFUL_BASES,
  type LawfulBasis,
} from './documentRules'

/**
 * Plain strings with no rules of their own. What makes a document unfit is decided by faultOf,
 * which uploadDocument calls before it sends anything.
 */
const schema = z.object({
  type: z.string(),
  issuedOn: z.string(),
  expiresOn: z.string(),
  lawfulBasis: z.string(),
})

/**
 * The mark goes into the label alone; the value stays what the backend expects.
 */
const TYPES = CLIENT_DOCUMENT_TYPES.map(({ value, label, isSensitive }) => ({
  value,
  label: isSensitive ? `${label} (sensitive)` : label,
}))

export function UploadDocumentForm({ clientId }: { clientId: string }) {
  const client = useQueryClient()
  // The form doesn't see this state by itself: hasMore tells it that there is something beside the
  // fields, and incomplete holds while no file is chosen.
  const [file, setFile] = useState<File | null>(null)
  const chooser = useRef<HTMLInputElement>(null)
  const form = useRecordForm({
    schema,
    record: { type: 'other' },
    async save({ values }) {
      // The schema knows only strings. The casts rest on the selects below, which offer nothing
      // but the listed types and bases.
      const type = values.type as ClientDocumentType
      const lawfulBasis = values.lawfulBasis as LawfulBasis | ''
      try {
        await uploadDocument(clientId, { ...values, file, type, lawfulBasis })
      } catch (error) {
        // The panel reads the same key, so its button is disabled and its warning appears without
        // another request. The error is thrown on, because for the form this is still a failed
        // upload.
        if (error instanceof NoStorageError) client.setQueryData(storage.queryKey, false)
        throw error
      }
    },
    success: 'Document uploaded',
    failure: 'Upload failed',
    refresh: ['client_documents'],
    hasMore: file !== null,
  })
  const { control, watch, isSaving } = form
  // Closed halfway, the file would be stored and nobody told how it went.
  const mayLeave = async () => !isSaving && (await form.mayLeave())
  // The stricter mayLeave has to come after the spread, or the form's own would replace it.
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
          <div className="flex min-w-0 items-center gap-3">
            <Button {...aria} variant="outline" disabled={isSaving} onClick={() => chooser.current?.click()}>
              <Paperclip />
              Choose file
            </Button>
            <span className="truncate">{file?.name ?? 'None chosen'}</span>
            <input
              ref={chooser}
              type="file"
              accept={CLIENT_DOCUMENT_MIME_TYPES.join(',')}
              hidden
              aria-label="File"
              onChange={({ target }) => {
                // Who thinks better of it in the chooser keeps the file that he has.
                if (target.files?.[0]) setFile(target.files[0])
                // A browser reports no change when the same file is picked twice running. Emptying
                // the input lets somebody correct a file on his disk and choose it again.
                target.value = ''
              }}
            />
          </div>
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
