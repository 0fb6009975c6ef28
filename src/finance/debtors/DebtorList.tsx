import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Textarea } from '@/ui/fields/Textarea'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import type { BookProps } from '../ledger/books'
import { clientSchema, clientsOf, createClient, type Debtor, USUAL_TERMS } from './debtors'
import { useClientCard } from './useClientCard'

const COLUMNS: DataColumn<Debtor>[] = [
  { key: 'name', header: 'Name', searchable: true },
  {
    key: 'email',
    header: 'Email',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ email }) => email || '—',
  },
  {
    key: 'phone',
    header: 'Phone',
    width: 150,
    searchable: 'phone',
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ phone }) => phone || '—',
  },
  {
    key: 'vat_number',
    header: 'VAT #',
    width: 130,
    searchable: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ vat_number }) => vat_number || '—',
  },
  {
    key: 'payment_terms_days',
    header: 'Terms',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    cell: ({ payment_terms_days }) => `${payment_terms_days ?? 0} days`,
  },
  {
    key: 'is_on_hold',
    header: 'Status',
    width: 100,
    sortable: false,
    cell: ({ is_on_hold }) => (is_on_hold ? <State needs="soon">On Hold</State> : <State>Active</State>),
  },
]

export function DebtorList({ bookId, tenantId }: BookProps) {
  const [isAdding, setAdding] = useState(false)
  const openCard = useClientCard()
  return (
    <>
      <DataTable
        label="Customers (Debtors)"
        named
        name="customers"
        source={useMemo(() => clientsOf({ bookId, tenantId }), [bookId, tenantId])}
        columns={COLUMNS}
        defaultSort={{ key: 'name', direction: 'asc' }}
        onRowClick={openCard && (({ id }: Debtor) => openCard(id))}
        empty={{
          title: 'No customers yet',
          action: { label: 'Add Customer', onClick: () => setAdding(true) },
        }}
        actions={
          <Button size="sm" onClick={() => setAdding(true)}>
            <Plus />
            Add Customer
          </Button>
        }
      />
      <FormDialog open={isAdding} onClose={() => setAdding(false)}>
        {isAdding && <AddDebtor bookId={bookId} />}
      </FormDialog>
    </>
  )
}

function AddDebtor({ bookId }: { bookId: string }) {
  const { control, ...form } = useRecordForm({
    schema: clientSchema,
    record: { payment_terms_days: USUAL_TERMS },
    save: createClient(bookId),
    success: 'Customer created',
    failure: 'Error',
    refresh: ['fin_customers', 'sales_invoices'],
  })
  return (
    <RecordForm form={form} title="Add Customer" saveLabel="Create">
      <FormField control={control} name="name" label="Name" required>
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="email" label="Email">
        {(field) => <Input {...field} type="email" />}
      </FormField>
      <FormField control={control} name="phone" label="Phone">
        {(field) => <Input {...field} type="tel" />}
      </FormField>
      <FormField control={control} name="address" label="Address">
        {(field) => <Textarea {...field} rows={2} />}
      </FormField>
      <FormField control={control} name="vat_number" label="VAT Number">
        {(field) => <Input {...field} />}
      </FormField>
      <FormField control={control} name="payment_terms_days" label="Payment Terms (days)">
        {(field) => <NumberField {...field} decimals={0} />}
      </FormField>
    </RecordForm>
  )
}
