import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { dateTime, day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { SupplierSelect } from '@/suppliers/SupplierSelect'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { NumberField } from '@/ui/fields/NumberField'
import { Select } from '@/ui/fields/Select'
import { confirm } from '@/ui/layers/confirm'
import { notify } from '@/ui/layers/toast'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { entryIdOf } from '../ledger/entries'
import { useOpenEntry } from '../ledger/ledgerLinks'
import {
  type CreditorPayment,
  creditorPaymentSchema,
  creditorPaymentsOf,
  methodLabel,
  PAYMENT_METHODS,
  samePayment,
  saveCreditorPayment,
} from './creditors'
import { useSupplierChoice } from './useSupplierChoice'

const COLUMNS: DataColumn<CreditorPayment>[] = [
  { key: 'payment_date', header: 'Date', width: 130, cell: ({ payment_date }) => day(payment_date) },
  {
    key: 'supplier',
    header: 'Supplier',
    searchable: 'fin_suppliers.name',
    sortable: false,
    cell: ({ supplier }) => supplier?.name ?? '—',
  },
  {
    key: 'method',
    header: 'Method',
    width: 110,
    sortable: false,
    hideOnPhone: true,
    cell: ({ method }) => methodLabel(method),
  },
  {
    key: 'reference',
    header: 'Reference',
    searchable: true,
    sortable: false,
    hideOnPhone: true,
    cell: ({ reference }) => reference || '—',
  },
  { key: 'amount', header: 'Amount', width: 130, numeric: true, cell: ({ amount }) => money(amount) },
]

export function CreditorPayments({
  bookId,
  tenantId,
  supplierId: ownerId,
}: BookProps & { supplierId?: string }) {
  const { supplierId, choice } = useSupplierChoice(tenantId, ownerId)
  const [isRecording, setRecording] = useState(false)
  const opening = useSave(entryIdOf, { onSaved: useOpenEntry() })
  return (
    <>
      <DataTable
        label="Creditor Payments"
        named
        name="payments"
        source={useMemo(() => creditorPaymentsOf(bookId, supplierId), [bookId, supplierId])}
        columns={COLUMNS}
        defaultSort={{ key: 'payment_date', direction: 'desc' }}
        onRowClick={(row) => opening.mutate(row)}
        actions={
          <Button size="sm" onClick={() => setRecording(true)}>
            <Plus />
            Record Payment
          </Button>
        }
        toolbar={choice}
        empty={{ title: 'No payments yet' }}
      />
      <FormDialog open={isRecording} onClose={() => setRecording(false)}>
        <PaymentForm bookId={bookId} tenantId={tenantId} supplierId={supplierId} />
      </FormDialog>
    </>
  )
}

/** Each payment settles invoices and leaves the bank, in the books at least. */
const isAnother = (
  { supplier, author, created_at, reference }: NonNullable<Awaited<ReturnType<typeof samePayment>>>,
  amount: string,
) =>
  confirm({
    title: `Record another payment of ${amount} to ${supplier?.name ?? 'this supplier'}?`,
    consequence: `${author?.full_name ?? 'Somebody'} has recorded one for the same day already, on ${dateTime(created_at)}${
      reference ? ` with the reference “${reference}”` : ''
    }. If it is the same, the supplier would be paid twice.`,
    action: 'Record another one',
    cancel: 'It is the same',
  })

function PaymentForm({ bookId, tenantId, supplierId }: BookProps & { supplierId?: string }) {
  const form = useRecordForm({
    schema: creditorPaymentSchema,
    record: { supplier_id: supplierId, method: 'EFT', payment_date: sastDateString() },
    save: saveCreditorPayment(bookId),
    success: 'Payment recorded',
    failure: 'Error',
    refresh: ['creditor_payments', 'purchase_invoices', 'journal_entries', 'accounts'],
  })
  const { control, watch, submit } = form
  async function ask() {
    const typed = creditorPaymentSchema.safeParse(watch())
    // The fields say what is missing.
    if (!typed.success) return submit()
    try {
      const same = await samePayment(bookId, typed.data)
      if (!same || (await isAnother(same, money(typed.data.amount)))) submit()
    } catch (error) {
      notify.error(error)
    }
  }
  return (
    <RecordForm form={{ ...form, submit: ask }} title="Record Payment to Supplier" saveLabel="Record Payment">
      <FormField control={control} name="supplier_id" label="Supplier" required>
        {(field) => <SupplierSelect {...field} tenantId={tenantId} />}
      </FormField>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="amount" label="Amount" required>
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
        <FormField control={control} name="method" label="Method">
          {(field) => <Select {...field} options={PAYMENT_METHODS} />}
        </FormField>
        <FormField control={control} name="payment_date" label="Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="reference" label="Reference">
          {(field) => <Input {...field} autoComplete="off" placeholder="Payment reference" />}
        </FormField>
      </div>
    </RecordForm>
  )
}
