import type { Control, FieldValues } from 'react-hook-form'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { FormSection } from '@/ui/page/Section'

interface ComplaintContact {
  complaint_contact_name: string
  complaint_contact_email: string
  complaint_contact_phone: string
}

interface ComplaintContactProps<Fields extends FieldValues> {
  control: Control<Fields>
  note?: string
  /** Whose contact an empty field stands for. */
  inherits?: string
}

/** Whom customers turn to, as the law on personal information asks of companies and branches. */
export function ComplaintContactFields<Fields extends ComplaintContact>({
  control: ofForm,
  note,
  inherits,
}: ComplaintContactProps<Fields>) {
  const control = ofForm as unknown as Control<ComplaintContact>
  return (
    <FormSection title="Complaint Contact" note={note}>
      <FormField
        control={control}
        name="complaint_contact_name"
        label="Contact Name"
        className="sm:col-span-6"
      >
        {(field) => <Input {...field} autoComplete="off" placeholder={inherits ?? 'Thandi Mokoena'} />}
      </FormField>
      <FormField control={control} name="complaint_contact_email" label="Email" className="sm:col-span-3">
        {(field) => (
          <Input
            {...field}
            type="email"
            autoComplete="off"
            placeholder={inherits ?? 'complaints@example.co.za'}
          />
        )}
      </FormField>
      <FormField control={control} name="complaint_contact_phone" label="Phone" className="sm:col-span-3">
        {(field) => (
          <Input {...field} type="tel" autoComplete="off" placeholder={inherits ?? '+27 12 345 6789'} />
        )}
      </FormField>
    </FormSection>
  )
}
