import { useQuery } from '@tanstack/react-query'
import { saveRow } from '@/core/writes'
import { z } from '@/shared/zod'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Facts } from '@/ui/page/Facts'
import { LoadError } from '@/ui/page/LoadError'
import { Section } from '@/ui/page/Section'
import { Skeleton } from '@/ui/page/Skeleton'
import { FormPart } from '@/ui/record/FormPart'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { labelIn, SA_BANKS } from '../employees/choices'
import { emergencyContactsOf } from '../employees/emergencyRecord'
import { employeeName } from '../employees/employees'
import { type OwnRecord, ownAccountOf } from './ownRecord'

export function MyProfile({ record }: { record: OwnRecord }) {
  return (
    <div className="grid grid-cols-1 gap-4 lg:grid-cols-2">
      <Section title="Personal Details">
        <Facts
          className="border-t"
          facts={[
            { label: 'Full name', value: employeeName(record) },
            { label: 'Employee number', value: record.employee_number },
            { label: 'ID number', value: record.id_number || record.passport_number || '—' },
            { label: 'Email', value: record.email || '—' },
          ]}
        />
      </Section>
      <div className="grid content-start gap-3 lg:row-span-3">
        <FormPart>
          <ContactDetails record={record} />
        </FormPart>
      </div>
      <AccountAndContacts employeeId={record.id} />
    </div>
  )
}

const text = () => z.string().check(z.trim())

const contactSchema = z.object({
  phone_mobile: text(),
  phone_home: text(),
  address_line1: text(),
  address_line2: text(),
  city: text(),
  province: text(),
  postal_code: text(),
})

const FIELDS: { name: keyof (typeof contactSchema)['shape']; label: string; type?: 'tel'; fill: string }[] = [
  { name: 'phone_mobile', label: 'Mobile', type: 'tel', fill: 'tel' },
  { name: 'phone_home', label: 'Home', type: 'tel', fill: 'home tel' },
  { name: 'address_line1', label: 'Address line 1', fill: 'address-line1' },
  { name: 'address_line2', label: 'Address line 2', fill: 'address-line2' },
  { name: 'city', label: 'City', fill: 'address-level2' },
  { name: 'province', label: 'Province', fill: 'address-level1' },
  { name: 'postal_code', label: 'Postal code', fill: 'postal-code' },
]

function ContactDetails({ record }: { record: OwnRecord }) {
  const form = useRecordForm({
    schema: contactSchema,
    record,
    save: saveRow('hr_employees'),
    success: 'Profile updated',
    refresh: ['hr_employees'],
  })
  return (
    <RecordForm form={form} title="Contact Details (editable)" saveLabel="Save changes" savingLabel="Saving…">
      <div className="grid gap-4 sm:grid-cols-2">
        {FIELDS.map(({ name, label, type, fill }) => (
          <FormField key={name} control={form.control} name={name} label={label}>
            {(field) => <Input {...field} type={type} autoComplete={fill} />}
          </FormField>
        ))}
      </div>
    </RecordForm>
  )
}

function AccountAndContacts({ employeeId }: { employeeId: string }) {
  const { data: account, ...banking } = useQuery(ownAccountOf(employeeId))
  const { data: contacts, ...calling } = useQuery(emergencyContactsOf(employeeId))
  const error = banking.error ?? calling.error
  if (error) {
    return (
      <LoadError
        what="Your bank account and contacts"
        error={error}
        onRetry={() => Promise.all([banking.refetch(), calling.refetch()])}
      />
    )
  }
  if (account === undefined || !contacts) return <Skeleton className="h-48" />
  return (
    <>
      <Section title="Banking Details (read only)">
        {account ? (
          <Facts
            className="border-t"
            facts={[
              { label: 'Bank', value: labelIn(SA_BANKS, account.bank_name) },
              { label: 'Account holder', value: account.account_holder || '—' },
              { label: 'Account number', value: account.account_number_masked || '—' },
            ]}
          />
        ) : (
          <p className="text-muted-foreground">No banking details on file. Contact HR.</p>
        )}
      </Section>
      <Section title="Emergency Contacts">
        {contacts.length === 0 && <p className="text-muted-foreground">None recorded.</p>}
        <ul className="divide-y divide-hairline">
          {contacts.map(({ id, name, relationship, phone, email }) => (
            <li key={id} className="py-2">
              {name}
              {relationship && ` (${relationship})`}
              <p className="text-muted-foreground text-xs">{[phone || '—', email || '—'].join(' · ')}</p>
            </li>
          ))}
        </ul>
      </Section>
    </>
  )
}
