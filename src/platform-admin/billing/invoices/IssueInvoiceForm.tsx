import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { backendClient } from '@/core/backendClient'
import { readAllPages } from '@/core/readPages'
import { FormField } from '@/ui/fields/Form'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { Select } from '@/ui/fields/Select'
import { notify } from '@/ui/layers/toast'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { issueInvoice, issueSchema } from './invoices'

const TYPES = [
  { value: 'proforma', label: 'Pro Forma (renewal due)' },
  { value: 'tax_invoice', label: 'Tax Invoice (already paid)' },
] as const

const subscriptions = {
  queryKey: ['company_subscriptions', 'to-invoice'],
  queryFn: () =>
    readAllPages((from, to) =>
      backendClient
        .from('company_subscriptions')
        .select('id, tenant_id, client, billing_cycle')
        .order('created_at', { ascending: false })
        .order('id')
        .range(from, to),
    ),
}

/** Most are issued one after another, and of one kind. */
let lastType: 'proforma' | 'tax_invoice' = 'proforma'

export function IssueInvoiceForm() {
  const { data = [], error } = useQuery(subscriptions)
  const [record] = useState(() => ({ document_type: lastType }))
  const form = useRecordForm({
    schema: issueSchema,
    record,
    save: ({ values }) => issueInvoice(values),
    success: ({ invoice_number }) => `Invoice ${invoice_number} created`,
    onSaved({ mailed_to }, { values }) {
      lastType = values.document_type
      if (!mailed_to) notify.warning('It was not mailed: this company has no billing email.')
    },
    refresh: ['subscription_papers'],
  })
  const { control } = form
  return (
    <RecordForm form={form} title="Issue Invoice" saveLabel="Generate & Email" savingLabel="Generating...">
      <FormField control={control} name="tenant_subscription_id" label="Tenant Subscription" required>
        {(field) => (
          <SearchSelect
            {...field}
            placeholder={error ? 'The subscriptions could not be read' : 'Select subscription'}
            options={data.map(({ id, tenant_id, client, billing_cycle }) => ({
              value: id!,
              label: `${client || tenant_id?.slice(0, 8)} — ${billing_cycle}`,
            }))}
          />
        )}
      </FormField>
      <FormField
        control={control}
        name="document_type"
        label="Document Type"
        hint="Invoice number is auto-allocated as INV-{tenant}-000001 / PRO-{tenant}-000001 and emailed to the debtor billing email."
      >
        {(field) => <Select {...field} options={TYPES} />}
      </FormField>
    </RecordForm>
  )
}
