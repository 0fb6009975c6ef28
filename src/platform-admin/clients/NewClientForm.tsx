/*
 * Joins the shared record form to the creation of a company: newClientSchema checks the input and
 * createClient sends it to the server.
 */
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ClientFields, type DetailsControl } from './ClientFields'
import { createClient, LISTS_OF_CLIENTS, newClientSchema } from './clients'

export function NewClientForm() {
  // The record is empty because nothing exists yet. The schema has length limits here, unlike
  // clientSchema.
  const form = useRecordForm({
    schema: newClientSchema,
    record: {},
    save: createClient,
    success: 'Customer created successfully',
    failure: 'Failed to create customer',
    refresh: LISTS_OF_CLIENTS,
  })
  // Watching is_vat_registered draws the fields again when it changes.
  return (
    <RecordForm
      form={form}
      title="Add New Client"
      subtitle="Create a new client with company registration, VAT and contact details."
      saveLabel="Create Client"
      savingLabel="Creating..."
    >
      <ClientFields
        control={form.control as unknown as DetailsControl}
        isVatRegistered={form.watch('is_vat_registered')}
      />
    </RecordForm>
  )
}
