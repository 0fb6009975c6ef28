/*
 * Lists the contact persons of one client and lets a manager add, edit and delete them. The right
 * to manage clients gates it all: the query waits for it, and a refusal replaces the section. One
 * piece of state says what the dialog holds, and the same form serves a new contact and an
 * existing one. Saving and deleting both name the same query key, so the list is refreshed after
 * either.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { deleteRow, saveRow } from '@/core/writes'
import { useMayManage } from '@/frame/permissions/useMayManage'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormCheckbox, FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { EmptyState } from '@/ui/page/EmptyState'
import { Section } from '@/ui/page/Section'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { ClientPanelProps } from './clientCards'
import { type Contact, contactSchema, contactsOf } from './clientRecords'

/**
 * Shared by the form and the removal. It has to match the key under which the contacts are read,
 * or the table would keep showing old rows.
 */
const QUERIES = ['client_contacts']

const COLUMNS: DataColumn<Contact>[] = [
  { key: 'full_name', header: 'Name' },
  { key: 'role', header: 'Role', hideOnPhone: true, cell: ({ role }) => role || '—' },
  { key: 'email', header: 'Email', hideOnPhone: 'entirely', cell: ({ email }) => email || '—' },
  { key: 'phone', header: 'Phone', width: 150, hideOnPhone: true, cell: ({ phone }) => phone || '—' },
  {
    key: 'is_primary',
    header: 'Primary',
    width: 100,
    // False or null renders nothing in React, so the other rows stay blank here.
    cell: ({ is_primary }) => is_primary && <State>Primary</State>,
  },
]

export function Contacts({ clientId, tenantId }: ClientPanelProps) {
  const { mayManage, isAsking } = useMayManage('manage_customers', tenantId)
  // Nothing is asked until the right is confirmed. Until then data is undefined, which also keeps
  // the Add button disabled.
  const { data, error, refetch } = useQuery({ ...contactsOf(clientId), enabled: mayManage })
  // Null means that the dialog is closed, 'new' that it holds an empty form, and a contact that
  // this one is being edited.
  const [opened, open] = useState<Contact | 'new' | null>(null)
  const removal = useSave((id: string) => deleteRow('client_contacts', id), {
    success: 'Contact deleted',
    refresh: QUERIES,
  })

  // Waits for the answer before anything is sent; declining leaves the row alone. The name stands
  // in the question so that the user sees whom he is about to delete.
  async function remove({ id, full_name }: Contact) {
    const isAgreed = await confirm({
      title: 'Delete contact?',
      consequence: full_name,
      action: 'Delete',
      destructive: true,
    })
    if (isAgreed) removal.mutate(id)
  }

  // The refusal waits until the question of the right is settled. Without the second condition, a
  // manager would briefly read that the contacts are not for him.
  if (!mayManage && !isAsking) {
    return (
      <EmptyState
        title="The contacts are not shown to you"
        description="They are for managers, and for people with the right “Manage Customers”."
      />
    )
  }
  // A first contact starts out as primary: with an empty list the box is ticked, with two contacts
  // it is not. That is why Add waits for the list, as its length is unknown before. The form is
  // rendered just while something is opened, so it starts from that contact's values.
  return (
    <Section
      title="Contacts"
      action={
        <Button size="sm" variant="outline" disabled={!data} onClick={() => open('new')}>
          <Plus />
          Add
        </Button>
      }
    >
      <DataTable
        label="Contacts"
        name="contacts"
        rows={data}
        error={error}
        onRetry={refetch}
        columns={COLUMNS}
        file={false}
        onRowClick={open}
        rowMenu={(contact) => [
          { label: 'Edit', onSelect: () => open(contact) },
          { label: 'Delete', destructive: true, onSelect: () => void remove(contact) },
        ]}
        empty={{ title: 'No contacts.' }}
      />
      <FormDialog open={opened !== null} onClose={() => open(null)}>
        {opened && (
          <ContactForm
            owner={{ tenant_id: tenantId, client_id: clientId }}
            contact={opened === 'new' ? { is_primary: data?.length === 0 } : opened}
          />
        )}
      </FormDialog>
    </Section>
  )
}

interface ContactFormProps {
  owner: { tenant_id: string; client_id: string }
  /**
   * The missing id is what tells a new contact from a stored one; the form's title goes by it.
   */
  contact: Contact | { id?: undefined; is_primary: boolean }
}

/**
 * The owner's company and client are given to saveRow beside the form's values, since the form has
 * no fields for them. An edit passes the same owner, so the contact stays with this client.
 */
function ContactForm({ owner, contact }: ContactFormProps) {
  const { control, ...form } = useRecordForm({
    schema: contactSchema,
    record: contact,
    save: saveRow('client_contacts', owner),
    refresh: QUERIES,
  })
  return (
    <RecordForm form={form} title={contact.id ? 'Edit contact' : 'Add contact'}>
      <FormField control={control} name="full_name" label="Full name" required>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="role" label="Role">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="email" label="Email">
        {(field) => <Input {...field} type="email" />}
      </FormField>
      <FormField control={control} name="phone" label="Phone">
        {(field) => <Input {...field} type="tel" />}
      </FormField>
      <FormCheckbox control={control} name="is_primary" label="Primary contact" />
    </RecordForm>
  )
}
