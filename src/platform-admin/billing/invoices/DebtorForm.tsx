import { FormField, FormSwitch } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { Textarea } from '@/ui/fields/Textarea'
import { FormSection } from '@/ui/page/Section'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { ACCOUNT_TYPES, type Debtor, debtorSchema, PAYMENT_METHODS, saveDebtor } from './debtors'

const HALF = 'sm:col-span-3'
const WHOLE = 'sm:col-span-6'

export function DebtorForm({ debtor }: { debtor: Debtor }) {
  const form = useRecordForm({
    schema: debtorSchema,
    record: debtor,
    save: saveDebtor,
    success: 'Debtor profile saved',
    refresh: ['billed_companies', 'company_subscriptions'],
  })
  const { control, watch } = form
  const text = (
    name:
      | 'billing_contact_name'
      | 'vat_number'
      | 'bank_name'
      | 'bank_branch_code'
      | 'bank_account_number'
      | 'bank_account_holder',
    label: string,
  ) => (
    <FormField control={control} name={name} label={label} className={HALF}>
      {(field) => <Input {...field} autoComplete="off" />}
    </FormField>
  )
  return (
    <RecordForm form={form} title={`Debtor — ${debtor.client || debtor.debtor_code}`}>
      <FormSection title="Billing">
        <FormField control={control} name="billing_email" label="Billing Email" className={HALF}>
          {(field) => <Input {...field} type="email" autoComplete="off" />}
        </FormField>
        {text('billing_contact_name', 'Contact Name')}
        <FormField control={control} name="billing_phone" label="Phone" className={HALF}>
          {(field) => <Input {...field} type="tel" autoComplete="off" />}
        </FormField>
        {text('vat_number', 'VAT Number')}
        <FormField control={control} name="billing_address" label="Billing Address" className={WHOLE}>
          {(field) => <Textarea {...field} rows={2} />}
        </FormField>
        <FormField control={control} name="payment_method" label="Payment Method" className={WHOLE}>
          {(field) => <Select {...field} options={PAYMENT_METHODS} />}
        </FormField>
      </FormSection>
      {watch('payment_method') === 'debit_order' && (
        <FormSection title="Debit Order Bank Details">
          {text('bank_name', 'Bank Name')}
          {text('bank_branch_code', 'Branch Code')}
          {text('bank_account_number', 'Account Number')}
          {text('bank_account_holder', 'Account Holder')}
          <FormField control={control} name="bank_account_type" label="Account Type" className={HALF}>
            {(field) => <Select {...field} placeholder="Select" options={ACCOUNT_TYPES} />}
          </FormField>
          <FormField control={control} name="debit_order_day" label="Debit Day (1-31)" className={HALF}>
            {(field) => <NumberField {...field} decimals={0} min={1} max={31} />}
          </FormField>
          <FormSwitch control={control} name="debit_order_active" label="Active" className={WHOLE} />
        </FormSection>
      )}
      <FormSection title="Documents">
        <FormSwitch control={control} name="send_proforma" label="Send Proforma" className={HALF} />
        <FormSwitch control={control} name="send_tax_invoice" label="Send Tax Invoice" className={HALF} />
        <FormField control={control} name="notes" label="Notes" className={WHOLE}>
          {(field) => <Textarea {...field} rows={2} />}
        </FormField>
      </FormSection>
    </RecordForm>
  )
}
