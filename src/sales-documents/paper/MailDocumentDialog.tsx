import { z } from '@/shared/zod'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { notify } from '@/ui/layers/toast'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { A4Document } from './a4Document'
import { mailDocument } from './mailDocument'

const addressesIn = (text: string) =>
  text
    .split(',')
    .map((address) => address.trim())
    .filter(Boolean)

const isAddress = (text: string) => z.email().safeParse(text).success

const schema = z.object({
  to: z.string().check(
    z.trim(),
    z.refine((text) => isAddress(text), 'Enter a valid recipient email'),
  ),
  cc: z
    .string()
    .check(
      z.refine((text) => addressesIn(text).every(isAddress), 'Enter e-mail addresses, separated by commas'),
    ),
  subject: z.string(),
  message: z.string(),
  attachPdf: z.boolean(),
})

interface MailDocumentDialogProps {
  open: boolean
  onClose: () => void
  /** "Tax Invoice INV-000001". */
  name: string
  to: string | null | undefined
  docId: string
  buildA4Doc: (id: string) => Promise<A4Document>
  /** What is asked, and said when it is done, where the document was made for this mail. */
  words?: { to: string; done: string }
}

export function MailDocumentDialog({ open, onClose, ...props }: MailDocumentDialogProps) {
  return (
    <FormDialog open={open} onClose={onClose}>
      <MailForm {...props} />
    </FormDialog>
  )
}

function MailForm({ name, to, docId, buildA4Doc, words }: Omit<MailDocumentDialogProps, 'open' | 'onClose'>) {
  const form = useRecordForm({
    schema,
    record: {
      to,
      subject: name,
      message: `Hi,\n\nPlease find ${name} attached.\n\nKind regards`,
      attachPdf: true,
    },
    async save({ values: { cc, ...mail } }) {
      const isAttached = await mailDocument(await buildA4Doc(docId), { ...mail, docId, cc: addressesIn(cc) })
      if (mail.attachPdf && !isAttached) notify.warning('PDF attachment failed — sent as inline HTML instead')
    },
    success: (_, { values }) => (words ? { title: words.done, description: values.to } : `Emailed ${name}`),
    failure: 'Failed to send email',
  })
  const { control } = form
  return (
    <RecordForm form={form} title={`Email ${name}`} saveLabel="Send" savingLabel="Sending...">
      <FormField control={control} name="to" label={words?.to ?? 'To'} required>
        {(field) => <Input {...field} type="email" placeholder="client@example.com" />}
      </FormField>
      <FormField control={control} name="cc" label="Cc (optional, comma-separated)">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="subject" label="Subject">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="message" label="Message">
        {(field) => <Textarea {...field} rows={5} />}
      </FormField>
      <FormCheckbox
        control={control}
        name="attachPdf"
        label="Attach A4 PDF (falls back to inline HTML if PDF export fails)"
      />
    </RecordForm>
  )
}
