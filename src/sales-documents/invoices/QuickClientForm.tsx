import type { PartialPlace } from '@/core/place'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { createQuickClient } from './invoices'

const schema = z.object({
  name: z.string().check(z.trim(), z.minLength(1, 'Name required')),
  email: z.string().check(z.trim()),
  phone: z.string().check(z.trim()),
  vatNumber: z.string().check(z.trim()),
})

interface QuickClientFormProps {
  /** What was searched for and isn't there; null while nobody wants a new client. */
  name: string | null
  place: PartialPlace
  onClose: () => void
  onCreated: (clientId: string) => void
}

/** Whoever isn't a client yet becomes one on the way. */
export function QuickClientForm({ name, place, onClose, onCreated }: QuickClientFormProps) {
  return (
    <FormDialog
      open={name !== null}
      onClose={onClose}
      onSaved={(id) => {
        onCreated(id)
        onClose()
      }}
    >
      {name !== null && <Fields name={name} place={place} />}
    </FormDialog>
  )
}

function Fields({ name, place }: { name: string; place: PartialPlace }) {
  const { control, ...form } = useRecordForm({
    schema,
    record: { name },
    save: ({ id, values }) => createQuickClient({ id, ...values }, place),
    success: (_, { values }) => ({ title: 'Client created', description: values.name }),
    failure: 'Failed to create client',
    refresh: ['fin_customers'],
  })
  return (
    <RecordForm form={form} title="Quick create client" saveLabel="Create client" savingLabel="Creating…">
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="email" label="Email">
        {(field) => <Input {...field} type="email" />}
      </FormField>
      <FormField control={control} name="phone" label="Phone">
        {(field) => <Input {...field} type="tel" />}
      </FormField>
      <FormField control={control} name="vatNumber" label="VAT number (optional)">
        {(field) => <Input {...field} />}
      </FormField>
    </RecordForm>
  )
}
