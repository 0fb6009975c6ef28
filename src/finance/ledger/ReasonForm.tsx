import type { ReactNode } from 'react'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'

const schema = z.object({ reason: z.string().check(z.trim(), z.minLength(1, 'Say why')) })

interface ReasonFormProps {
  title: string
  /** What happens then. */
  consequence: ReactNode
  /** The button that does it. */
  action: string
  success: string
  refresh: readonly string[]
  save: (reason: string) => Promise<unknown>
}

/** Asks why something that was posted is taken back. */
export function ReasonForm({ title, consequence, action, success, refresh, save }: ReasonFormProps) {
  const form = useRecordForm({
    schema,
    record: {},
    save: ({ values }) => save(values.reason),
    success,
    refresh,
  })
  return (
    <RecordForm form={form} title={title} saveLabel={action}>
      <p>{consequence}</p>
      <FormField control={form.control} name="reason" label="Reason" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}
