import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { deleteRow, saveRow } from '@/core/writes'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { confirm } from '@/ui/layers/confirm'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { type EmergencyContact, emergencyContactSchema, emergencyContactsOf } from './emergencyRecord'

const REFRESH = ['hr_emergency_contacts']

const COLUMNS: DataColumn<EmergencyContact>[] = [
  { key: 'name', header: 'Name' },
  { key: 'relationship', header: 'Relationship', hideOnPhone: true, cell: (row) => row.relationship || '—' },
  { key: 'phone', header: 'Phone', hideOnPhone: true, cell: ({ phone, email }) => phone || email || '—' },
]

/** Whom to call when something happens to an employee. Each is saved by itself. */
export function EmergencyContacts({ employeeId }: { employeeId: string }) {
  const { data, error, refetch } = useQuery(emergencyContactsOf(employeeId))
  const [opened, open] = useState<EmergencyContact | 'new' | null>(null)
  const removal = useSave((id: string) => deleteRow('hr_emergency_contacts', id), {
    success: 'Deleted',
    refresh: REFRESH,
  })

  async function remove({ id, name }: EmergencyContact) {
    const isAgreed = await confirm({
      title: 'Delete this emergency contact?',
      consequence: name,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removal.mutate(id)
  }

  return (
    <Section
      title="Emergency Contacts"
      action={
        <Button size="sm" variant="outline" onClick={() => open('new')}>
          <Plus />
          Add
        </Button>
      }
    >
      <DataTable
        label="Emergency Contacts"
        inAddress={false}
        bare
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        onRowClick={open}
        rowMenu={(contact) => [
          { label: 'Edit', onSelect: () => open(contact) },
          { label: 'Delete', destructive: true, onSelect: () => void remove(contact) },
        ]}
        empty={{ title: 'None recorded' }}
      />
      <FormDialog open={opened !== null} onClose={() => open(null)}>
        {opened && <ContactForm employeeId={employeeId} contact={opened === 'new' ? null : opened} />}
      </FormDialog>
    </Section>
  )
}

function ContactForm({ employeeId, contact }: { employeeId: string; contact: EmergencyContact | null }) {
  const { control, ...form } = useRecordForm({
    schema: emergencyContactSchema,
    record: contact ?? {},
    save: saveRow('hr_emergency_contacts', { employee_id: employeeId }),
    refresh: REFRESH,
  })
  return (
    <RecordForm form={form} title={contact ? 'Edit Emergency Contact' : 'Add Emergency Contact'}>
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="relationship" label="Relationship">
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <FormField control={control} name="phone" label="Phone">
        {(field) => <Input {...field} type="tel" autoComplete="off" />}
      </FormField>
      <FormField control={control} name="email" label="Email">
        {(field) => <Input {...field} type="email" autoComplete="off" />}
      </FormField>
    </RecordForm>
  )
}
