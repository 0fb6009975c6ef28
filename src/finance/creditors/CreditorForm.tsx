import { FormField } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { Textarea } from '@/ui/Textarea'
import type { BookProps } from '../ledger/books'
import { type Creditor, creditorSchema, saveCreditor } from './creditors'

const FIELDS = [
  ['first_name', 'First Name', true],
  ['last_name', 'Last Name', true],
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

export function CreditorForm({ book, creditor }: { book: BookProps; creditor: Creditor | null }) {
  const form = useRecordForm({
    schema: creditorSchema,
    record: creditor ?? { country: 'South Africa' },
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
        {FIELDS.map(([name, label, required, placeholder]) => (
          <FormField key={name} control={control} name={name} label={label} required={required}>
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
