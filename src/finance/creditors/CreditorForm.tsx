import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Textarea } from '@/ui/Textarea'
import type { BookProps } from '../ledger/books'
import { type Creditor, creditorSchema, newCreditorSchema, saveCreditor } from './creditors'

/** With what a new one needs. */
const FIELDS = [
  ['first_name', 'First Name', false],
  ['last_name', 'Last Name', false],
  ['name', 'Company / Trading Name', true, 'Creditor name'],
  ['email', 'Email', false],
  ['phone', 'Phone', false],
  ['vat_number', 'VAT Number', false, 'e.g. 4123456789'],
  ['address', 'Address Line 1', true],
  ['address_line2', 'Address Line 2', false],
  ['city', 'City', true],
  ['state', 'State / Province', false],
  ['country', 'Country', true],
  ['postal_code', 'Postal Code', true],
] as const

interface CreditorFormProps {
  book: BookProps
  /** Null for a new one, with the name that he was searched by. */
  creditor: Creditor | null
  name?: string
}

export function CreditorForm({ book, creditor, name }: CreditorFormProps) {
  const form = useRecordForm({
    schema: creditor ? creditorSchema : newCreditorSchema,
    record: creditor ?? { name, country: 'South Africa' },
    save: saveCreditor(book),
    success: creditor ? 'Creditor updated' : 'Creditor created',
    failure: 'Error',
    refresh: ['fin_suppliers', 'purchase_invoices'],
  })
  const { control } = form
  return (
    <RecordForm
      form={form}
      title={creditor ? 'Edit Creditor' : 'Add Creditor'}
      saveLabel={creditor ? 'Save Changes' : 'Create Creditor'}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        {FIELDS.map(([name, label, isNeeded, placeholder]) => (
          <FormField
            key={name}
            control={control}
            name={name}
            label={label}
            required={name === 'name' || (isNeeded && !creditor)}
          >
            {(field) => <Input {...field} autoComplete="off" placeholder={placeholder} />}
          </FormField>
        ))}
      </div>
      <FormField control={control} name="contact_info" label="Notes">
        {(field) => <Textarea {...field} rows={2} placeholder="Additional notes..." />}
      </FormField>
    </RecordForm>
  )
}
