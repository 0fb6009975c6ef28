import { usePortalContext } from '@/core/portal/PortalProvider'
import { type Row, saveRow } from '@/core/writes'
import { BUSINESS_TYPE_OPTIONS } from '@/shared/businessTypes'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Select } from '@/ui/fields/Select'
import { State } from '@/ui/figures/State'
import { confirm } from '@/ui/layers/confirm'
import { FormSection } from '@/ui/page/Section'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ClientFields, type DetailsControl } from './ClientFields'
import { clientSchema, LISTS_OF_CLIENTS } from './clients'

const save = saveRow('customers')

/** A company without one counts as a restaurant. */
const typeOf = ({ business_type }: { business_type: string | null }) => business_type || 'restaurant'

const mayChangeType = () =>
  confirm({
    title: 'Change business type?',
    consequence:
      'Changing the business type alters which modules are offered to this company. Existing features remain available; new module offerings will follow the selected type.',
    action: 'Change',
  })

export function ClientForm({ client }: { client: Row<'customers'> }) {
  const { isGlobalAdmin } = usePortalContext()
  const form = useRecordForm({
    schema: clientSchema,
    record: client,
    save,
    success: 'Client updated successfully',
    failure: 'Failed to update client',
    refresh: LISTS_OF_CLIENTS,
  })
  const values = form.watch()

  async function submit() {
    const isOther = typeOf(values) !== typeOf(client)
    // What is wrong is said first.
    if (isOther && clientSchema.safeParse(values).success && !(await mayChangeType())) return
    return form.submit()
  }

  return (
    <RecordForm
      form={{ ...form, submit }}
      title="Edit Client"
      subtitle={client.name}
      state={client.deleting_since && <State needs="soon">Half deleted</State>}
      readOnly={client.deleting_since !== null}
      saveLabel="Update Client"
      savingLabel="Updating..."
    >
      <ClientFields
        control={form.control as unknown as DetailsControl}
        isVatRegistered={values.is_vat_registered}
      />
      {isGlobalAdmin && (
        <FormSection title="Business Type (Global Admin)">
          <FormField
            control={form.control}
            name="business_type"
            label="Business Type"
            hint="Descriptive — used to decide which modules are offered to this company."
            className="sm:col-span-6"
          >
            {(field) => <Select {...field} value={typeOf(values)} options={BUSINESS_TYPE_OPTIONS} />}
          </FormField>
        </FormSection>
      )}
      <FormSection title="Status">
        <FormSwitch control={form.control} name="is_active" label="Active" className="sm:col-span-6" />
      </FormSection>
    </RecordForm>
  )
}
