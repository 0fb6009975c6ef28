import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { InvoiceCreateDialog } from '@/sales-documents/invoices/InvoiceCreateDialog'
import { copyOfInvoice, creditOfInvoice } from '@/sales-documents/invoices/invoices'
import type { DocumentLine } from '@/sales-documents/lines/documentLines'
import { DocumentRowActions } from '@/sales-documents/paper/DocumentRowActions'
import { buildTaxInvoiceDoc, printTaxInvoice } from '@/sales-documents/paper/printDocument'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/dataTable/DataTable'
import { State } from '@/ui/figures/State'
import {
  Dialog,
  DialogBody,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '@/ui/layers/Dialog'
import { Facts } from '@/ui/page/Facts'
import { FormDialog } from '@/ui/record/FormDialog'
import { useSave } from '@/ui/record/useSave'
import type { BookProps } from '../ledger/books'
import { CreditNoteForm } from './CreditNoteForm'
import type { CreditedInvoice } from './creditNotes'
import { AGE_LABELS, balanceOf, type Invoice, type InvoiceFilter, invoiceNotes, invoicesOf } from './debtors'
import { useClientCard } from './useClientCard'

const COLUMNS: DataColumn<Invoice>[] = [
  { key: 'invoice_number', header: 'Invoice #', searchable: true, sortable: false },
  {
    key: 'client',
    header: 'Customer',
    sortable: false,
    hideOnPhone: true,
    cell: ({ client }) => client?.name ?? '—',
  },
  {
    key: 'invoice_date',
    header: 'Date',
    width: 112,
    hideOnPhone: 'entirely',
    cell: ({ invoice_date }) => day(invoice_date),
  },
  {
    key: 'due_date',
    header: 'Due',
    width: 112,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ due_date }) => day(due_date),
  },
  {
    key: 'total_amount',
    header: 'Total',
    width: 112,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ total_amount }) => money(total_amount),
  },
  {
    key: 'amount_paid',
    header: 'Paid',
    width: 112,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ amount_paid }) => money(amount_paid),
  },
  {
    key: 'balance',
    header: 'Balance',
    width: 112,
    numeric: true,
    value: balanceOf,
    cell: (invoice) => money(balanceOf(invoice)),
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{status}</State>,
  },
]

interface InvoiceListProps extends BookProps {
  filter: InvoiceFilter
  onFilterChange: (filter: InvoiceFilter) => void
}

export function InvoiceList({ bookId, tenantId, filter, onFilterChange }: InvoiceListProps) {
  const [today] = useState(() => sastDateString())
  const [opened, open] = useState<Invoice | null>(null)
  /** What a new one begins with: nothing, or what an earlier one had. */
  const [begun, begin] = useState<{ clientId?: string; lines?: DocumentLine[] } | null>(null)
  const [credited, setCredited] = useState<CreditedInvoice | null>(null)
  const { mutate: copy } = useSave(
    async ({ id, customer_id }: Invoice) => ({
      clientId: customer_id ?? undefined,
      lines: await copyOfInvoice(id),
    }),
    { onSaved: begin },
  )
  const { mutate: credit } = useSave(
    async ({ id, customer_id }: Invoice) => ({
      customer_id,
      original_invoice_id: id,
      lines: await creditOfInvoice(id),
    }),
    { onSaved: setCredited },
  )
  const columns = useMemo(
    (): DataColumn<Invoice>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: '',
        width: 68,
        sortable: false,
        csv: false,
        cell: (invoice) => (
          <DocumentRowActions
            docType="tax_invoice"
            docId={invoice.id}
            docNumber={invoice.invoice_number}
            status={invoice.status}
            tenantId={tenantId}
            isTillSale={invoice.client_sale_id !== null}
            buyerEmail={invoice.client?.email}
            refresh={['sales_invoices']}
            onView={() => open(invoice)}
            // What was sold at a till is sold and given back there.
            onDuplicate={invoice.client_sale_id ? undefined : () => copy(invoice)}
            onCreditNote={
              invoice.client_sale_id || invoice.status === 'cancelled' ? undefined : () => credit(invoice)
            }
            onPrint={printTaxInvoice}
            buildA4Doc={buildTaxInvoiceDoc}
          />
        ),
      },
    ],
    [tenantId, copy, credit],
  )
  const narrowed = [
    filter.clientId && 'One client',
    filter.age && AGE_LABELS[filter.age],
    filter.asOf && filter.asOf < today && `as at ${day(filter.asOf)}`,
    filter.isOverdue && 'Overdue',
  ].filter(Boolean)
  return (
    <>
      <DataTable
        label="Sales Invoices"
        named
        name="invoices"
        source={useMemo(() => invoicesOf(bookId, filter, today), [bookId, filter, today])}
        columns={columns}
        // By their dates alone, those of one day would stand in no order.
        defaultSort={{ key: 'created_at', direction: 'desc' }}
        onRowClick={open}
        empty={{ title: 'No invoices match the current filters' }}
        toolbar={
          narrowed.length > 0 && (
            <>
              <span className="text-muted-foreground">{narrowed.join(', ')}</span>
              <Button size="sm" variant="outline" onClick={() => onFilterChange({})}>
                Clear filters
              </Button>
            </>
          )
        }
        actions={
          <Button size="sm" onClick={() => begin({})}>
            <Plus />
            New Invoice
          </Button>
        }
      />
      {begun && (
        <InvoiceCreateDialog
          bookId={bookId}
          seedCustomerId={begun.clientId}
          seedLines={begun.lines}
          onClose={() => begin(null)}
          onCreated={() => begin(null)}
        />
      )}
      <FormDialog open={credited !== null} onClose={() => setCredited(null)} className="sm:max-w-6xl">
        {credited && <CreditNoteForm bookId={bookId} invoice={credited} />}
      </FormDialog>
      <InvoiceDetails invoice={opened} onClose={() => open(null)} />
    </>
  )
}

function InvoiceDetails({ invoice, onClose }: { invoice: Invoice | null; onClose: () => void }) {
  const openCard = useClientCard()
  const clientId = invoice?.customer_id
  const { data: written } = useQuery({ ...invoiceNotes(invoice?.id ?? ''), enabled: invoice !== null })
  return (
    <Dialog open={invoice !== null} onOpenChange={(isOpen) => isOpen || onClose()}>
      <DialogContent aria-describedby={undefined}>
        <DialogHeader>
          <DialogTitle>Invoice {invoice?.invoice_number}</DialogTitle>
        </DialogHeader>
        <DialogBody>
          {invoice && (
            <Facts
              facts={[
                { label: 'Customer', value: invoice.client?.name ?? '—' },
                { label: 'Invoice date', value: day(invoice.invoice_date) },
                { label: 'Due date', value: day(invoice.due_date) },
                ...(invoice.delivery_date
                  ? [{ label: 'Delivery date', value: day(invoice.delivery_date) }]
                  : []),
                ...(invoice.delivery_address
                  ? [
                      {
                        label: 'Delivery address',
                        value: <span className="whitespace-pre-line">{invoice.delivery_address}</span>,
                      },
                    ]
                  : []),
                ...(written?.client_reference
                  ? [{ label: 'Reference', value: written.client_reference }]
                  : []),
                ...(written?.notes ? [{ label: 'Notes', value: written.notes }] : []),
                { label: 'Subtotal', value: money(invoice.subtotal) },
                { label: 'VAT', value: money(invoice.vat_amount) },
                { label: 'Total', value: money(invoice.total_amount) },
                { label: 'Paid', value: money(invoice.amount_paid) },
                { label: 'Balance', value: money(balanceOf(invoice)) },
                { label: 'Status', value: <State>{invoice.status}</State> },
                ...(invoice.void_reason ? [{ label: 'Cancelled', value: invoice.void_reason }] : []),
              ]}
            />
          )}
        </DialogBody>
        {openCard && clientId && (
          <DialogFooter>
            <Button
              variant="outline"
              onClick={() => {
                onClose()
                openCard(clientId)
              }}
            >
              Open client card
            </Button>
          </DialogFooter>
        )}
      </DialogContent>
    </Dialog>
  )
}
