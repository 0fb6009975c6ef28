import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePortalContext } from '@/core/portal/PortalProvider'
import { useAuth } from '@/core/session/AuthProvider'
import { ClientSelect } from '@/sales-documents/clients/ClientSelect'
import { FormDocumentLines } from '@/sales-documents/lines/DocumentLineEditor'
import { newDocumentLine } from '@/sales-documents/lines/documentLines'
import { DocumentRowActions } from '@/sales-documents/paper/DocumentRowActions'
import { day, money } from '@/shared/officeText'
import { sastDateString } from '@/shared/tradingDay'
import { Button } from '@/ui/Button'
import { type DataColumn, DataTable } from '@/ui/DataTable'
import { DateField } from '@/ui/DateField'
import { FormField, FormSwitch } from '@/ui/Form'
import { Input } from '@/ui/Input'
import { FormDialog } from '@/ui/record/FormDialog'
import { RecordForm } from '@/ui/record/RecordForm'
import { useRecordForm } from '@/ui/record/useRecordForm'
import { useSave } from '@/ui/record/useSave'
import { SearchSelect } from '@/ui/SearchSelect'
import { State } from '@/ui/State'
import type { BookProps } from '../ledger/books'
import {
  type CreditNote,
  createCreditNote,
  creditableInvoicesOf,
  creditNoteSchema,
  creditNotesOf,
  postCreditNote,
} from './creditNotes'

const STATES: Record<string, string> = { draft: 'Draft', posted: 'Posted', cancelled: 'Cancelled' }

const COLUMNS: DataColumn<CreditNote>[] = [
  {
    key: 'credit_note_number',
    header: 'Number',
    width: 130,
    searchable: true,
    sortable: false,
    cell: ({ credit_note_number }) => credit_note_number ?? '—',
  },
  {
    key: 'credit_date',
    header: 'Date',
    width: 120,
    hideOnPhone: 'entirely',
    cell: ({ credit_date }) => day(credit_date),
  },
  {
    key: 'client',
    header: 'Customer',
    sortable: false,
    hideOnPhone: true,
    cell: ({ client }) => client?.name ?? '—',
  },
  {
    key: 'invoice',
    header: 'Original Invoice',
    width: 140,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ invoice }) => invoice?.invoice_number ?? '—',
  },
  {
    key: 'vat_amount',
    header: 'VAT',
    width: 110,
    numeric: true,
    sortable: false,
    hideOnPhone: 'entirely',
    cell: ({ vat_amount }) => money(vat_amount),
  },
  {
    key: 'amount',
    header: 'Total',
    width: 120,
    numeric: true,
    sortable: false,
    cell: ({ amount }) => money(amount),
  },
  {
    key: 'status',
    header: 'Status',
    width: 100,
    sortable: false,
    hideOnPhone: true,
    cell: ({ status }) => <State>{STATES[status] ?? status}</State>,
  },
  {
    key: 'action',
    header: 'Action',
    width: 120,
    sortable: false,
    csv: false,
    cell: ({ id, status }) => status === 'draft' && <PostButton id={id} />,
  },
]

/** What was given back to clients of one book. */
export function CreditNotesPanel({ bookId, tenantId }: BookProps) {
  const [isCreating, setCreating] = useState(false)
  const columns = useMemo(
    (): DataColumn<CreditNote>[] => [
      ...COLUMNS,
      {
        key: 'actions',
        header: '',
        width: 68,
        sortable: false,
        csv: false,
        cell: (note) => (
          <DocumentRowActions
            docType="credit_note"
            docId={note.id}
            docNumber={note.credit_note_number}
            status={note.status}
            tenantId={tenantId}
            isTillSale={Boolean(note.invoice?.client_sale_id)}
            refresh={['credit_notes', 'sales_invoices']}
          />
        ),
      },
    ],
    [tenantId],
  )
  return (
    <>
      <DataTable
        label="Credit Notes"
        source={useMemo(() => creditNotesOf(bookId), [bookId])}
        columns={columns}
        defaultSort={{ key: 'credit_date', direction: 'desc' }}
        empty={{
          title: 'No credit notes yet — issue credit against an invoice.',
          action: { label: 'Create first credit note', onClick: () => setCreating(true) },
        }}
        toolbar={
          <Button size="sm" onClick={() => setCreating(true)}>
            <Plus />
            New Credit Note
          </Button>
        }
      />
      <FormDialog open={isCreating} onClose={() => setCreating(false)} className="sm:max-w-6xl">
        {isCreating && <CreditNoteForm bookId={bookId} />}
      </FormDialog>
    </>
  )
}

function PostButton({ id }: { id: string }) {
  const { mutate, isPending } = useSave(() => postCreditNote(id), {
    success: (number) => `Posted to ledger: ${number}`,
    failure: 'Posting failed',
    refresh: ['credit_notes', 'sales_invoices'],
  })
  return (
    <Button size="sm" variant="outline" disabled={isPending} onClick={() => mutate()}>
      {isPending ? 'Posting…' : 'Post to GL'}
    </Button>
  )
}

function CreditNoteForm({ bookId }: { bookId: string }) {
  const { context: place } = usePortalContext()
  const { user } = useAuth()
  const [record] = useState(() => ({ credit_date: sastDateString(), lines: [newDocumentLine()] }))
  const form = useRecordForm({
    schema: creditNoteSchema,
    record,
    save: createCreditNote({ bookId, place, userId: user?.id }),
    success: 'Credit note created',
    refresh: ['credit_notes'],
  })
  const { control } = form
  const clientId = form.watch('customer_id') ?? ''
  const { data: invoices = [] } = useQuery(creditableInvoicesOf(bookId, clientId))
  return (
    <RecordForm form={form} title="New Credit Note" saveLabel="Create Credit Note" savingLabel="Creating…">
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <FormField control={control} name="customer_id" label="Customer" required>
          {({ onValueChange, ...field }) => (
            <ClientSelect
              {...field}
              tenantId={place.tenantId ?? ''}
              onValueChange={(chosen) => {
                onValueChange(chosen)
                form.setValue('original_invoice_id', '')
              }}
            />
          )}
        </FormField>
        <FormField control={control} name="credit_date" label="Date" required>
          {(field) => <DateField {...field} />}
        </FormField>
        <FormField control={control} name="original_invoice_id" label="Original Invoice (optional)">
          {(field) => (
            <SearchSelect
              {...field}
              placeholder={clientId ? 'Select invoice' : 'Select a customer first'}
              options={[
                { value: '', label: 'None' },
                ...invoices.map(({ id, invoice_number, total_amount }) => ({
                  value: id,
                  label: `${invoice_number} — ${money(total_amount)}`,
                })),
              ]}
            />
          )}
        </FormField>
        <FormField control={control} name="notes" label="Notes">
          {(field) => <Input {...field} />}
        </FormField>
      </div>
      {/* Stock belongs to a branch. */}
      {place.branchId ? (
        <FormSwitch
          control={control}
          name="goods_came_back"
          label="Goods came back"
          hint={`They are in the stock of ${place.branchName} again once the credit note is posted.`}
        />
      ) : (
        <p className="text-muted-foreground">
          If goods came back, open the branch that has them and write the credit note there.
        </p>
      )}
      <FormDocumentLines
        control={control}
        name="lines"
        tenantId={place.tenantId ?? ''}
        branchId={place.branchId}
        allowSerials={form.watch('goods_came_back') && clientId !== ''}
        returnedBy={clientId}
        showTopAddButtons={false}
      />
    </RecordForm>
  )
}
