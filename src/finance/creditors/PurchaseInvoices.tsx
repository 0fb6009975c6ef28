import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { roundCents } from '@/shared/money'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { CreditorForm } from '@/suppliers/SupplierForm'
import { SupplierSelect } from '@/suppliers/SupplierSelect'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { Checkbox } from '@/ui/fields/Checkbox'
import { DateField } from '@/ui/fields/DateField'
import { FormField } from '@/ui/fields/Form'
import { Input } from '@/ui/fields/Input'
import { Label } from '@/ui/fields/Label'
import { NumberField } from '@/ui/fields/NumberField'
import { SearchSelect } from '@/ui/fields/SearchSelect'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { invoicedAccountsOf } from '../ledger/accounts'
import type { BookProps } from '../ledger/books'
import { entryIdOf } from '../ledger/entries'
import { useOpenEntry } from '../ledger/ledgerLinks'
import {
  balanceOf,
  deliveriesOf,
  type PurchaseInvoice,
  purchaseInvoiceSchema,
  purchaseInvoicesOf,
  savePurchaseInvoice,
} from './creditors'
import { useSupplierChoice } from './useSupplierChoice'

const DAY_MS = 86_400_000

const ageOf = ({ invoice_date }: PurchaseInvoice) =>
  Math.round((Date.parse(sastDateString()) - Date.parse(invoice_date)) / DAY_MS)

const COLUMNS: DataColumn<PurchaseInvoice>[] = [
  {
    key: 'invoice_number',
    header: 'Invoice #',
    width: 124,
    searchable: true,
    sortable: false,
    cell: ({ invoice_number }) => invoice_number || '—',
  },
  {
    key: 'supplier',
    header: 'Supplier',
    searchable: 'fin_suppliers.name',
    sortable: false,
    hideOnPhone: true,
    cell: ({ supplier }) => supplier?.name ?? '—',
  },
  {
    key: 'invoice_date',
    header: 'Date',
    width: 114,
    hideOnPhone: true,
    cell: ({ invoice_date }) => day(invoice_date),
  },
  ...(
    [
      ['total_cost', 'Total'],
      ['vat_amount', 'VAT'],
      ['amount_paid', 'Paid'],
    ] as const
  ).map(
    ([key, header]): DataColumn<PurchaseInvoice> => ({
      key,
      header,
      width: 116,
      numeric: true,
      sortable: false,
      hideOnPhone: 'entirely',
      cell: (invoice) => money(invoice[key]),
    }),
  ),
  {
    key: 'balance',
    header: 'Balance',
    width: 116,
    numeric: true,
    sortable: false,
    value: balanceOf,
    cell: (invoice) => (balanceOf(invoice) > 0 ? money(balanceOf(invoice)) : 'Paid'),
  },
  {
    key: 'age',
    header: 'Age',
    width: 60,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: (invoice) => (balanceOf(invoice) > 0 ? `${ageOf(invoice)}d` : ''),
  },
]

export function PurchaseInvoices({
  bookId,
  tenantId,
  supplierId: ownerId,
}: BookProps & { supplierId?: string }) {
  const { supplierId, choice } = useSupplierChoice(tenantId, ownerId)
  const [isCapturing, setCapturing] = useState(false)
  const opening = useSave(entryIdOf, { onSaved: useOpenEntry() })
  return (
    <>
      <DataTable
        label="Purchase Invoices"
        named
        name="invoices"
        source={useMemo(() => purchaseInvoicesOf(bookId, supplierId), [bookId, supplierId])}
        columns={COLUMNS}
        defaultSort={{ key: 'invoice_date', direction: 'desc' }}
        onRowClick={(row) => opening.mutate(row)}
        actions={
          <Button size="sm" onClick={() => setCapturing(true)}>
            <Plus />
            New Invoice
          </Button>
        }
        searchPlaceholder="Search suppliers, invoices..."
        toolbar={choice}
        empty={{ title: 'No invoices found' }}
      />
      <FormDialog open={isCapturing} onClose={() => setCapturing(false)}>
        <InvoiceForm bookId={bookId} tenantId={tenantId} supplierId={supplierId} />
      </FormDialog>
    </>
  )
}

function InvoiceForm({ bookId, tenantId, supplierId }: BookProps & { supplierId?: string }) {
  const form = useRecordForm({
    schema: purchaseInvoiceSchema,
    record: { supplier_id: supplierId, invoice_date: sastDateString(), shipping_cost: 0 },
    save: savePurchaseInvoice(bookId),
    success: 'Purchase invoice created',
    failure: 'Error',
    refresh: ['purchase_invoices', 'grv_headers', 'journal_entries', 'accounts'],
  })
  const { control, watch, setValue } = form
  const [supplier, total, vat, named] = watch(['supplier_id', 'total_cost', 'vat_amount', 'deliveries'])
  const { data: deliveries = [] } = useQuery({ ...deliveriesOf(bookId, supplier), enabled: supplier !== '' })
  const { data: accounts = [] } = useQuery(invoicedAccountsOf(bookId))
  const received = deliveries
    .filter(({ id }) => named.includes(id))
    .reduce((sum, { amount }) => sum + amount, 0)
  const other = roundCents((total ?? 0) - (vat ?? 0) - received)
  const [newSupplier, nameNewSupplier] = useState<string | null>(null)
  function choose(id: string) {
    setValue('supplier_id', id, { shouldDirty: true, shouldValidate: true })
    // Those of another supplier would go along unseen.
    setValue('deliveries', [])
  }

  return (
    <RecordForm form={form} title="Create Purchase Invoice" saveLabel="Create Invoice">
      <FormField control={control} name="supplier_id" label="Supplier" required>
        {(field) => (
          <SupplierSelect {...field} tenantId={tenantId} onValueChange={choose} onCreate={nameNewSupplier} />
        )}
      </FormField>
      <FormDialog
        open={newSupplier !== null}
        onClose={() => nameNewSupplier(null)}
        onSaved={(id) => {
          choose(id)
          nameNewSupplier(null)
        }}
      >
        <CreditorForm book={{ bookId, tenantId }} creditor={null} name={newSupplier ?? ''} />
      </FormDialog>
      <div className="grid gap-4 sm:grid-cols-2">
        <FormField control={control} name="invoice_number" label="Invoice #">
          {(field) => <Input {...field} autoComplete="off" />}
        </FormField>
        <FormField control={control} name="invoice_date" label="Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="total_cost" label="Total Cost" required>
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
        <FormField control={control} name="vat_amount" label="VAT">
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
        <FormField control={control} name="shipping_cost" label="Shipping">
          {(field) => <NumberField {...field} min={0} prefix="R" />}
        </FormField>
      </div>
      {deliveries.length > 0 && (
        <FormField control={control} name="deliveries" label="For these deliveries">
          {({ value, onValueChange }) => (
            <div className="grid max-h-40 grid-cols-1 overflow-auto">
              {deliveries.map(({ id, grv_number, reference, received_at, amount }) => (
                <Label key={id} className="flex items-center gap-2 py-2 font-normal">
                  <Checkbox
                    checked={value.includes(id)}
                    onCheckedChange={(on) =>
                      onValueChange(on ? [...value, id] : value.filter((each) => each !== id))
                    }
                  />
                  <span className="grow">{grv_number ?? 'Delivery'}</span>
                  <span className="text-muted-foreground">
                    {[reference, day(received_at), money(amount)].filter(Boolean).join(' · ')}
                  </span>
                </Label>
              ))}
            </div>
          )}
        </FormField>
      )}
      {total !== null && other !== 0 && (
        <FormField
          control={control}
          name="expense_account_id"
          label={`What were the other ${money(other)} spent on?`}
          required
        >
          {(field) => (
            <SearchSelect
              {...field}
              placeholder="Select an expense account"
              options={accounts.map(({ id, account_code, name }) => ({
                value: id,
                label: name,
                detail: account_code,
              }))}
            />
          )}
        </FormField>
      )}
    </RecordForm>
  )
}
