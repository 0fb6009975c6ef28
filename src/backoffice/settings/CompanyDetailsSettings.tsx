import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { type Row, saveRow } from '@/core/writes'
import { useRenameCompany } from '@/frame/place/useRenameCompany'
import { z } from '@/shared/zod'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { FormSection } from '@/ui/page/Section'
import { RecordPage } from '@/ui/record/OpenedRecord'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ComplaintContactFields } from './ComplaintContactFields'
import { vatNumberRule } from './legalDetails'
import { readOwnCompany } from './ownCompany'

const TITLE = 'Company Details'

const EMAIL = 'Enter an e-mail address'

const schema = z
  .object({
    name: z.string().check(z.minLength(1, 'Enter a name')),
    trading_as: z.string(),
    contact_email: z.email(EMAIL),
    contact_phone: z.string(),
    address: z.string(),
    registered_name: z.string(),
    registration_number: z.string(),
    is_vat_registered: z.boolean(),
    vat_number: z.string(),
    paye_reference: z.string(),
    uif_reference: z.string(),
    complaint_contact_name: z.string(),
    complaint_contact_email: z.union([z.literal(''), z.email(EMAIL)]),
    complaint_contact_phone: z.string(),
  })
  .check(vatNumberRule)

const save = saveRow('customers')

export default function CompanyDetailsSettings() {
  const { tenantId } = usePortalContext().context
  const userId = useAuth().user?.id
  if (!tenantId || !userId) return null
  return (
    <RecordPage
      id={tenantId}
      name="company"
      title={TITLE}
      queryKey={['customers', userId]}
      read={(id) => readOwnCompany(id, userId)}
    >
      {(found) => found && <CompanyForm {...found} />}
    </RecordPage>
  )
}

function CompanyForm({ company, mayChange }: { company: Row<'customers'>; mayChange: boolean }) {
  const rename = useRenameCompany()
  const form = useRecordForm({
    schema,
    record: company,
    save,
    success: 'Company details updated successfully',
    onSaved: (_, { values }) => rename(values.name),
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={TITLE}
      subtitle={!mayChange && 'Only administrators of the whole company can change them'}
      readOnly={!mayChange}
      saveLabel="Save Changes"
    >
      <FormSection
        title="Company Information"
        note={mayChange && 'Update your company name, contact details and address'}
      >
        <FormField control={control} name="name" label="Company Name" required className="sm:col-span-3">
          {(field) => <Input {...field} autoComplete="organization" />}
        </FormField>
        <FormField control={control} name="trading_as" label="Trading As" className="sm:col-span-3">
          {(field) => <Input {...field} placeholder="e.g. My Brand" />}
        </FormField>
        <FormField
          control={control}
          name="contact_email"
          label="Contact Email"
          required
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} type="email" />}
        </FormField>
        <FormField control={control} name="contact_phone" label="Contact Phone" className="sm:col-span-3">
          {(field) => <Input {...field} type="tel" />}
        </FormField>
        <FormField control={control} name="address" label="Address" className="sm:col-span-6">
          {(field) => <Textarea {...field} rows={2} />}
        </FormField>
      </FormSection>
      <FormSection title="Company Registration" note="Legal registration and VAT details">
        <FormField
          control={control}
          name="registered_name"
          label="Registered Company Name"
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} placeholder="Karoo Kitchens (Pty) Ltd" />}
        </FormField>
        <FormField
          control={control}
          name="registration_number"
          label="Registration Number"
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} placeholder="2024/123456/07" />}
        </FormField>
        <FormSwitch
          control={control}
          name="is_vat_registered"
          label="VAT Registered"
          className="sm:col-span-6"
        />
        {form.watch('is_vat_registered') && (
          <FormField
            control={control}
            name="vat_number"
            label="VAT Number"
            required
            className="sm:col-span-3"
          >
            {(field) => <Input {...field} placeholder="4123456789" />}
          </FormField>
        )}
      </FormSection>
      <FormSection title="Payroll" note="As payslips and returns name the employer">
        <FormField control={control} name="paye_reference" label="PAYE Reference" className="sm:col-span-3">
          {(field) => <Input {...field} placeholder="7123456789" />}
        </FormField>
        <FormField control={control} name="uif_reference" label="UIF Reference" className="sm:col-span-3">
          {(field) => <Input {...field} placeholder="U123456789" />}
        </FormField>
      </FormSection>
      <ComplaintContactFields control={control} note="POPIA-required complaint handling contact" />
    </RecordForm>
  )
}
