import { FilePlus2 } from 'lucide-react'
import { useState } from 'react'
import { pathAt } from '@/core/portal/addressedPlace'
import { day, money } from '@/shared/officeText'
import { Button } from '@/ui/Button'
import { type DataColumn, type DataFilter, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import { IssueInvoiceForm } from './IssueInvoiceForm'
import { DOCUMENT_TYPES, type Invoice, invoices, markPaid, printInvoice } from './invoices'

const COLUMNS: DataColumn<Invoice>[] = [
  { key: 'client', header: 'Client', width: 104, searchable: true, cell: ({ client }) => client ?? '—' },
  {
    key: 'invoice_number',
    header: 'Number',
    width: 170,
    searchable: true,
    hideOnPhone: true,
  },
  {
    key: 'document_type',
    header: 'Type',
    width: 100,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ document_type }) => (
      <State>{DOCUMENT_TYPES.find(({ value }) => value === document_type)?.one ?? document_type}</State>
    ),
  },
  {
    key: 'issued_at',
    header: 'Issued',
    width: 112,
    hideOnPhone: 'entirely',
    cell: ({ issued_at }) => day(issued_at),
  },
  {
    key: 'due_date',
    header: 'Due',
    width: 112,
    hideOnPhone: 'entirely',
    cell: ({ due_date }) => day(due_date),
  },
  {
    key: 'subtotal',
    header: 'Subtotal',
    width: 98,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ subtotal }) => money(subtotal),
  },
  {
    key: 'discount_amount',
    header: 'Discount',
    width: 72,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ discount_amount }) => (discount_amount > 0 ? money(-discount_amount) : '—'),
  },
  {
    key: 'tax_amount',
    header: 'VAT',
    width: 88,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ tax_amount }) => money(tax_amount),
  },
  { key: 'amount', header: 'Total', width: 98, numeric: true, cell: ({ amount }) => money(amount) },
  {
    key: 'status',
    header: 'Status',
    width: 92,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State tone={status === 'overdue' ? 'destructive' : undefined}>{status}</State>,
  },
]

const FILTERS: DataFilter<Invoice>[] = [
  {
    key: 'document_type',
    label: 'Type',
    kind: 'choice',
    asButtons: 'All',
    options: DOCUMENT_TYPES,
  },
  {
    key: 'status',
    label: 'Status',
    kind: 'choice',
    options: ['issued', 'overdue', 'paid', 'cancelled'].map((value) => ({ value, label: value })),
  },
  { key: 'issued_at', label: 'Issued', kind: 'days' },
]

/** Pro formas and invoices for the plans that companies pay for. */
export function InvoiceList() {
  const [isIssuing, setIssuing] = useState(false)
  const printing = useSave(printInvoice, { failure: 'Failed to print' })
  const paying = useSave(markPaid, {
    success: (isNew) => (isNew ? 'Marked as paid' : 'This was paid already'),
    refresh: ['subscription_papers', 'open_failed_charges', 'company_subscriptions'],
  })
  return (
    <>
      <DataTable
        label="Invoices"
        name="invoices"
        source={invoices}
        columns={COLUMNS}
        filters={FILTERS}
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        searchPlaceholder="Search number or client…"
        rowMenu={(invoice) => [
          { label: 'Print A4', onSelect: () => printing.mutate(invoice) },
          Boolean(invoice.payment_link) && {
            label: 'Pay link',
            onSelect: () =>
              window.open(
                pathAt(invoice.payment_link!, { tenantId: invoice.tenant_id }),
                '_blank',
                'noopener,noreferrer',
              ),
          },
          // Of what was withdrawn nothing is owed.
          !['paid', 'cancelled'].includes(invoice.status) && {
            label: 'Mark Paid',
            onSelect: () => paying.mutate(invoice),
          },
        ]}
        actions={
          <Button size="sm" onClick={() => setIssuing(true)}>
            <FilePlus2 />
            Issue Invoice
          </Button>
        }
        empty={{ title: 'No invoices yet' }}
      />
      <FormDialog open={isIssuing} onClose={() => setIssuing(false)}>
        <IssueInvoiceForm />
      </FormDialog>
    </>
  )
}
