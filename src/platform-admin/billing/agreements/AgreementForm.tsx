import { useQuery } from '@tanstack/react-query'
import { activeCompanies } from '@/core/activeCompanies'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { agreementSchema, CYCLES, planOf, saveAgreement } from './agreements'

export function AgreementForm() {
  const { data: clients = [], error } = useQuery(activeCompanies)
  const form = useRecordForm({
    schema: agreementSchema,
    record: { plan_name: 'Standard', billing_cycle: 'monthly' },
    save: saveAgreement,
    success: 'Subscription created',
    refresh: ['client_agreements'],
  })
  const { control, watch } = form
  const client = watch('customer_id')
  const { data: plan } = useQuery({ ...planOf(client), enabled: client !== '' })
  return (
    <RecordForm form={form} title="New Subscription" saveLabel="Create Subscription">
      <FormField
        control={control}
        name="customer_id"
        label="Client"
        required
        hint={plan && `Has the plan ${plan}. What you agree here is billed apart from it.`}
      >
        {(field) => (
          <SearchSelect
            {...field}
            placeholder={error ? 'The clients could not be read' : 'Select client...'}
            options={clients.map(({ id, name }) => ({ value: id, label: name }))}
          />
        )}
      </FormField>
      <FormField control={control} name="plan_name" label="Plan Name" required>
        {(field) => <Input {...field} autoComplete="off" />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="billing_cycle" label="Billing Cycle">
          {(field) => <Select {...field} options={CYCLES} />}
        </FormField>
        <FormField control={control} name="amount" label="Amount (R)" required>
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
      </div>
    </RecordForm>
  )
}
