/*
 * Records how, to whom and under which reference a weekly return was submitted. The return passed
 * in opens the dialog and names the record to update; the form's values go to the backend with its
 * id, after which the queries named for refresh are asked to load again.
 */
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Select } from '@/ui/fields/Select'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { type CfrReturn, recordSubmission, SUBMISSION_METHODS } from './cfrReturns'

interface CfrSubmissionDialogProps {
  cfr: CfrReturn | null
  onClose: () => void
}

export function CfrSubmissionDialog({ cfr, onClose }: CfrSubmissionDialogProps) {
  // The form exists only while there is a return, so each opening starts with fresh values and its
  // code never meets null.
  return (
    <FormDialog open={cfr !== null} onClose={onClose}>
      {cfr && <SubmissionForm cfr={cfr} />}
    </FormDialog>
  )
}

const schema = z.object({ method: z.string(), submittedTo: z.string(), reference: z.string() })
const REFRESH = ['fc_cfr_returns']

function SubmissionForm({ cfr }: { cfr: CfrReturn }) {
  // Method and recipient are filled in beforehand and can be changed; the reference gets no
  // starting value here.
  const form = useRecordForm({
    schema,
    record: { method: 'email', submittedTo: 'CFR Weekly Returns' },
    // The id comes from the return in the props and not from a field, so nothing typed can point
    // the submission at another return.
    save: ({ values }) => recordSubmission(cfr.id, values),
    success: 'Submission recorded',
    refresh: REFRESH,
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title="Mark return as submitted"
      subtitle="Captures method, recipient and optional acknowledgement reference."
    >
      <FormField control={control} name="method" label="Method">
        {(field) => <Select {...field} options={SUBMISSION_METHODS} />}
      </FormField>
      <FormField control={control} name="submittedTo" label="Submitted to">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="reference" label="Acknowledgement reference (optional)">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}
