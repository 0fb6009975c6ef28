import type { Control } from 'react-hook-form'
import { ComplaintContactFields } from '@/backoffice/settings/ComplaintContactFields'
import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Textarea } from '@/ui/fields/Textarea'
import { FormSection } from '@/ui/page/Section'
import type { ClientDetails } from './clients'

/** The form of a new company, or of one that is there. */
export type DetailsControl = Control<ClientDetails>

interface ClientFieldsProps {
  control: DetailsControl
  isVatRegistered: boolean
}

export function ClientFields({ control, isVatRegistered }: ClientFieldsProps) {
  return (
    <>
      <FormSection title="Basic Information">
        <FormField control={control} name="name" label="Client Name" required className="sm:col-span-6">
          {(field) => <Input {...field} autoComplete="off" placeholder="Acme Corporation" />}
        </FormField>
        <FormField
          control={control}
          name="contact_email"
          label="Contact Email"
          required
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} type="email" autoComplete="off" />}
        </FormField>
        <FormField control={control} name="contact_phone" label="Contact Phone" className="sm:col-span-3">
          {(field) => <Input {...field} type="tel" autoComplete="off" placeholder="+27 12 345 6789" />}
        </FormField>
        <FormField control={control} name="address" label="Address" className="sm:col-span-6">
          {(field) => (
            <Textarea {...field} rows={2} placeholder="123 Main Street, City, Province, Postal Code" />
          )}
        </FormField>
      </FormSection>
      <FormSection title="Company Registration">
        <FormField
          control={control}
          name="registered_name"
          label="Registered Company Name"
          className="sm:col-span-6"
        >
          {(field) => <Input {...field} placeholder="Acme Holdings (Pty) Ltd" />}
        </FormField>
        <FormField control={control} name="trading_as" label="Trading As" className="sm:col-span-3">
          {(field) => <Input {...field} placeholder="Acme Burgers" />}
        </FormField>
        <FormField
          control={control}
          name="registration_number"
          label="Registration Number"
          className="sm:col-span-3"
        >
          {(field) => <Input {...field} placeholder="2024/123456/07" />}
        </FormField>
      </FormSection>
      <FormSection title="VAT Details">
        <FormSwitch
          control={control}
          name="is_vat_registered"
          label="VAT Registered"
          className="sm:col-span-6"
        />
        {isVatRegistered && (
          <FormField
            control={control}
            name="vat_number"
            label="VAT Number"
            required
            className="sm:col-span-3"
          >
            {(field) => <Input {...field} inputMode="numeric" placeholder="4123456789" />}
          </FormField>
        )}
      </FormSection>
      <ComplaintContactFields control={control} />
    </>
  )
}
